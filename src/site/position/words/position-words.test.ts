/*
 * Pins the exact wording that a position state, its quality and a gate notice lead to, for the
 * browser and for several kinds of instrument feed. The first group has no fix and compares the
 * row, the source line and the end of the body for one state and voice. The second group keeps one
 * fixed state and varies quality, staleness and gate, which shows the order in which they are
 * heard. The expected texts are mostly written out in full, so a change of wording has to be made
 * here too.
 */
import { describe, expect, it } from 'vitest';
import type { FixQuality } from '../../../instruments/position-fix/fix-quality.ts';
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import { toleranceNote } from './accuracy-words.ts';
import { browserVoice } from './browser-voice.ts';
import type { GateNotice } from './disbelieved-fix-words.ts';
import { automaticVoice, networkFeedVoice, nmea2000Voice, serialFeedVoice } from './feed-voices.ts';
import {
  positionNoticeBody,
  positionNoticeRow,
  positionSourceLine,
  positionSourceText,
} from './position-words.ts';
import { signalKVoice } from './signalk-voice.ts';
import { CHART_UNCHANGED, type SourceVoice, voicePanelText } from './source-voice.ts';

/**
 * Shared by the cases with a position. The functions under test read only its kind; the accuracy
 * they speak of comes from the separate quality argument.
 */
const FIXED: PositionState = {
  kind: 'fixed',
  sample: {
    latitude: 54,
    longitude: 10,
    accuracyM: 12,
    speedMps: null,
    courseDegreesTrue: null,
    at: 0,
  },
};
/**
 * A quality with a figure in metres, which the words print after ±.
 */
const stated = (tier: FixQuality['tier'], accuracyM: number): FixQuality => ({ tier, accuracyM });
/**
 * A quality without a figure. The basis, when given, is what the words can name instead, such as
 * 'HDOP 25.0'.
 */
const unstated = (tier: FixQuality['tier'], basis?: string): FixQuality => ({
  tier,
  accuracyM: null,
  basis,
});

describe('without a position', () => {
  const noSaid: PositionState = { kind: 'unavailable' };
  const estimated: PositionState = { kind: 'unavailable', said: 'estimated' };
  // Kept as a constant because the test below picks this case out by identity.
  const blocked: PositionState = { kind: 'waiting', cause: 'windowsFirewall' };

  // The pairs show which words win. The reason 'estimated' replaces all the words of signalKVoice,
  // but changes nothing for browserVoice. The reason 'none' changes only the source line: the row
  // stays that of the feed. The firewall comes before the feed's own words for waiting.
  it.each<{ state: PositionState; voice: SourceVoice; row: string | null; line: string }>([
    {
      state: noSaid,
      voice: browserVoice,
      row: 'NO POSITION FIX',
      line: 'POSITION · LOCATOR REPORTED NONE',
    },
    {
      state: noSaid,
      voice: networkFeedVoice,
      row: 'NO POSITION FROM THE FEED',
      line: 'POSITION · NOTHING ON THE FEED',
    },
    {
      state: { kind: 'unavailable', said: 'none' },
      voice: networkFeedVoice,
      row: 'NO POSITION FROM THE FEED',
      line: 'POSITION · INSTRUMENT REPORTED NONE',
    },
    {
      state: noSaid,
      voice: automaticVoice,
      row: 'NO POSITION FROM THE INSTRUMENTS',
      line: 'POSITION · NOTHING FROM THE INSTRUMENTS',
    },
    {
      state: estimated,
      voice: signalKVoice,
      row: 'NO POSITION · INSTRUMENT SAYS DEAD RECKONING',
      line: 'POSITION · STATED AS DEAD RECKONING',
    },
    {
      state: estimated,
      voice: browserVoice,
      row: 'NO POSITION FIX',
      line: 'POSITION · LOCATOR REPORTED NONE',
    },
    {
      state: blocked,
      voice: networkFeedVoice,
      row: 'NO POSITION · BLOCKED BY WINDOWS FIREWALL',
      line: 'POSITION · BLOCKED BY WINDOWS FIREWALL',
    },
    {
      state: { kind: 'timeout' },
      voice: nmea2000Voice,
      row: 'NO POSITION YET',
      line: 'POSITION · NO MESSAGE YET',
    },
    {
      state: { kind: 'acquiring' },
      voice: serialFeedVoice,
      row: null,
      line: 'POSITION · WAITING FOR A SENTENCE',
    },
    {
      state: { kind: 'unsupported' },
      voice: browserVoice,
      row: 'NO POSITION · NOT AVAILABLE IN THIS BROWSER',
      line: 'POSITION · NOT OFFERED BY THIS BROWSER',
    },
  ])('$voice.stater says "$line"', ({ state, voice, row, line }) => {
    // Without a fix neither quality, staleness nor gate is looked at, so null and false stand in
    // for them.
    expect(positionNoticeRow(state, null, false, 'metric', null, voice)).toBe(row);
    expect(positionSourceLine(state, null, 'metric', voice)).toBe(line);
    const body = positionNoticeBody(state, null, false, 'metric', null, voice);
    // The firewall text comes from the network words and not from a voice, so it is not held to
    // the closing sentence.
    if (state !== blocked) expect(body.endsWith(` ${CHART_UNCHANGED}`)).toBe(true);
  });

  it('the reason that a position widens is that of the source', () => {
    const body = (voice: SourceVoice) =>
      positionNoticeBody(noSaid, null, false, 'metric', null, voice);
    // The shared body for 'unavailable' gives the cause of browserVoice, so a feed with another
    // cause passes only with a body of its own.
    for (const voice of [browserVoice, networkFeedVoice, serialFeedVoice, nmea2000Voice])
      expect(body(voice)).toContain(voice.cause);
    // The automatic voice is the exception: its text for this state must leave its cause out.
    expect(body(automaticVoice)).not.toContain(automaticVoice.cause);
  });
});

describe('with a position', () => {
  // The figures agree with each other: 2000 m in 1.2 s is about 1667 m/s, or 3239.7 knots. heldMs
  // lies just under 1.5 s, so it is told as 1 second.
  const held: GateNotice = {
    kind: 'held',
    heldMs: 1499,
    ignored: { reason: 'jump', distanceM: 2000, seconds: 1.2, impliedKnots: 3239.7 },
  };

  // The values sit at the edges of rounding. 999.6 m stays in metres and becomes ±1000 M, while
  // 1500 m becomes ±1.5 KM. 1499 ms is told as 1 S and 1500 ms as 2 S. The same held fix is given
  // once more with stale set, and then the stale row wins.
  it.each<{
    quality: FixQuality | null;
    stale?: boolean;
    gate?: GateNotice;
    row: string | null;
  }>([
    { quality: stated('ordinary', 12), row: null },
    { quality: null, row: null },
    { quality: stated('degraded', 999.6), row: 'POSITION UNCERTAIN · ±1000 M' },
    { quality: stated('unusable', 1500), row: 'POSITION TOO WIDE TO SHOW · ±1.5 KM' },
    { quality: unstated('degraded', 'NO HDOP'), row: 'POSITION UNCERTAIN · NO STATED ACCURACY' },
    { quality: unstated('unusable', 'HDOP 25.0'), row: 'POSITION NOT SHOWN · HDOP 25.0' },
    { quality: unstated('unusable'), row: 'POSITION NOT SHOWN' },
    {
      quality: stated('ordinary', 5),
      gate: held,
      row: 'POSITION HELD · FIX IGNORED 1 S',
    },
    { quality: stated('ordinary', 5), gate: held, stale: true, row: 'POSITION NOT UPDATING' },
    {
      quality: stated('ordinary', 5),
      gate: { kind: 'ignored', ignored: held.ignored },
      row: 'IMPLAUSIBLE FIX IGNORED · 2.0 KM AWAY',
    },
    {
      quality: stated('ordinary', 5),
      gate: { kind: 'reacquired', afterMs: 1500 },
      row: 'POSITION LOST · RE-ACQUIRED AFTER 2 S',
    },
  ])('the notice is $row', ({ quality, stale = false, gate, row }) => {
    // A case without a gate passes undefined, which the default turns into null. The voice is left
    // out as well, so browserVoice speaks.
    expect(positionNoticeRow(FIXED, quality, stale, 'metric', gate)).toBe(row);
  });

  it('tells the whole story', () => {
    const body = (quality: FixQuality | null, gate?: GateNotice, voice?: SourceVoice) =>
      positionNoticeBody(FIXED, quality, false, 'metric', gate, voice);
    // An ordinary fix gets neither a cause nor the closing sentence about the chart.
    expect(body(stated('ordinary', 12))).toBe(
      "The browser states this position could be up to 12 metres out. That is the browser's own figure for itself — VEVErer does not check it against anything, so a quiet reading is not a checked one.",
    );
    // A degraded fix adds the tolerance, then the cause from the voice that was passed, then the
    // closing sentence.
    expect(body(stated('degraded', 40), undefined, networkFeedVoice)).toBe(
      `The feed states this position could be up to 40 metres out, so it is shown with that tolerance. ${networkFeedVoice.cause} ${CHART_UNCHANGED}`,
    );
    // With neither a figure nor a basis, the body has to say that nothing usable was reported and
    // why no circle is drawn.
    expect(body(unstated('unusable'), undefined, signalKVoice)).toBe(
      `The position is known; how far out it could be is not, and what the server does report is bad enough that no position is shown. It reports nothing this client can turn into a tier at all. There is no circle drawn either — a circle needs a radius, and there is none to draw. ${signalKVoice.cause} ${CHART_UNCHANGED}`,
    );
    // The quality is null here, yet the text is that of the held fix, because the gate is heard
    // before the quality. Both 1.2 s and 1499 ms come out as 1 second, and 3239.7 knots as 3240.
    expect(body(null, held)).toBe(
      `The latest position was 2000 metres from the last consistent position after 1 seconds — about 3240 knots, further than a boat could have gone, so VEVErer is not using it. The boat is shown where the last consistent position put it, 1 seconds ago, and anything recording or navigating is held there too — the boat has kept moving since. If this lasts 45 seconds, VEVErer takes the new position and says so. ${CHART_UNCHANGED}`,
    );
  });

  it('names its source and tolerance', () => {
    const reading = { state: FIXED, quality: stated('ordinary', 12) };
    // 12 m is 39.4 feet, shown as 39. The reading names no voice, and the compass note follows the
    // source line.
    expect(positionSourceText(reading, 'imperial')).toBe(
      'POSITION · STATES ±39 FT · COMPASS · NO HEADING ON THIS CLIENT',
    );
    // Without a figure the note says so first and then gives the basis unaltered.
    expect(toleranceNote(unstated('ordinary', 'HDOP 0.9 · 8 SV'), 'metric')).toBe(
      'NO STATED ACCURACY · HDOP 0.9 · 8 SV',
    );
    // voicePanelText takes a voice's own panel text first and the shared text otherwise; each
    // voice must end up with the phrase that fits its source.
    expect(voicePanelText(nmea2000Voice, 'motionSource')).toContain('magnetic north');
    expect(voicePanelText(browserVoice, 'motionSource')).toContain('as the browser supplies them');
  });
});
