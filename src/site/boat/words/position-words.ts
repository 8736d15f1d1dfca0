/*
 * Chooses the words for a position: a short notice, a line about its source and the explanation
 * behind the notice. Without a fix, all three look first to the instrument or the firewall, then
 * to the voice, and last to NO_POSITION_WORDS. With a fix, notice and explanation test staleness,
 * then the gate, then the quality tier, so that both speak of the same condition. The source line
 * looks at the quality alone.
 */
import { UDP_FIREWALL_WORDS } from '../../sync/network-words.ts';
import { type DistanceUnits, formatDistanceWords } from '../../units.ts';
import type { FixQuality } from '../../veverer/position/fix-quality.ts';
import type { QualityTier } from '../../veverer/position/fix-sample.ts';
import type { PositionState } from '../../veverer/position/position-state.ts';
import { distanceCaps, tooWideRow, uncertainRow } from './accuracy-words.ts';
import { browserVoice } from './browser-voice.ts';
import { type GateNotice, gateNoticeBody, gateRow } from './disbelieved-fix-words.ts';
import { NO_POSITION_WORDS } from './silent-gps-words.ts';
import { type NoPositionWords, type SourceVoice, unchanged } from './source-voice.ts';

export const POSITION_NOT_UPDATING = 'POSITION NOT UPDATING';
export const COMPASS_NOTE = 'COMPASS · NO HEADING ON THIS CLIENT';

/** Whether coordinates, speed and course are shown at all. */
export const showsPosition = (tier: QualityTier, held = false): boolean =>
  !held && tier !== 'unusable';

/**
 * True for 'unusable' as well as 'degraded', so it also covers a tier whose coordinates
 * showsPosition hides.
 */
export const marksUncertain = (tier: QualityTier): boolean => tier !== 'ordinary';

/** The short notice over the chart; null when there is nothing to notice. */
export function positionNoticeRow(
  state: PositionState,
  quality: FixQuality | null,
  stale: boolean,
  units: DistanceUnits,
  gate: GateNotice | null = null,
  voice: SourceVoice = browserVoice,
): string | null {
  if (state.kind !== 'fixed') {
    // The ?? chain moves on when words are null or undefined, so a voice may supply words for some
    // kinds and leave the rest to the shared ones.
    const own = outrankingWords(state, voice)?.row ?? voice.rows?.[state.kind];
    return own ?? NO_POSITION_WORDS.rows[state.kind] ?? null;
  }
  // Staleness goes first: once positions stop arriving, the gate and the tier describe a fix that
  // is no longer current.
  if (stale) return POSITION_NOT_UPDATING;
  if (gate) return gateRow(gate, units);
  if (quality?.tier === 'unusable') return tooWideRow(quality, units);
  // An ordinary fix, or one without a quality, gives null and so no notice.
  return quality?.tier === 'degraded' ? uncertainRow(quality, units) : null;
}

/** Where the position comes from and how good it says it is. */
export function positionSourceLine(
  state: PositionState,
  quality: FixQuality | null,
  units: DistanceUnits,
  voice: SourceVoice = browserVoice,
): string {
  if (state.kind !== 'fixed') {
    const own = outrankingWords(state, voice)?.sourceLine ?? voice.sourceLines?.[state.kind];
    return own ?? NO_POSITION_WORDS.sourceLines[state.kind];
  }
  // A fix that has no quality yet borrows the acquiring line, so nothing is claimed about its
  // accuracy.
  if (!quality) return NO_POSITION_WORDS.sourceLines.acquiring;
  return quality.accuracyM === null
    ? 'POSITION · NO STATED ACCURACY'
    : `POSITION · STATES ±${distanceCaps(quality.accuracyM, units)}`;
}

/** The full explanation that a press on the notice opens. */
export function positionNoticeBody(
  state: PositionState,
  quality: FixQuality | null,
  stale: boolean,
  units: DistanceUnits,
  gate: GateNotice | null = null,
  voice: SourceVoice = browserVoice,
): string {
  if (state.kind !== 'fixed') {
    const own = outrankingWords(state, voice)?.body ?? voice.bodies?.[state.kind];
    return own ?? NO_POSITION_WORDS.bodies[state.kind];
  }
  // Keep these tests in the order of positionNoticeRow, or a press on the notice opens the
  // explanation of a different condition.
  if (stale)
    return unchanged(
      'Positions have stopped arriving. The last one is still shown and it is no longer current. This usually clears on its own.',
    );
  if (gate) return gateNoticeBody(gate, units);
  if (!quality) return unchanged('Waiting for a position.');
  // Null must leave here, because the sentence below formats the metres as a distance.
  if (quality.accuracyM === null) return unstatedAccuracyBody(quality, voice);
  const stated = `${voice.stater} states this position could be up to ${formatDistanceWords(quality.accuracyM, units)} out`;
  // There is no default case: under strict null checks a new tier without words fails to compile,
  // since the function has to return a string.
  switch (quality.tier) {
    case 'ordinary':
      return `${stated}. That is ${voice.statesItself} — VEVErer does not check it against anything, so a quiet reading is not a checked one.`;
    case 'degraded':
      return unchanged(`${stated}, so it is shown with that tolerance.`, voice.cause);
    case 'unusable':
      return unchanged(
        `${stated} — wide enough to cover a whole harbour approach and the shores either side of it. There is no position shown rather than digits that could point anywhere inside that circle.`,
        voice.cause,
      );
  }
}

/**
 * The tier picks the text although there is no distance to quote. The basis, where present, is
 * given as reported and is not converted to metres.
 */
export function unstatedAccuracyBody(
  { tier, basis }: FixQuality,
  { stater, cause }: SourceVoice = browserVoice,
): string {
  const reported = basis
    ? `What it does report is ${basis} — a measure of how much the arrangement of what it is using amplifies its own error, and a count. Neither is a distance, and ZAVO will not turn them into one: doing that needs a figure for this particular receiver's error that nobody has measured.`
    : 'It reports nothing this client can turn into a tier at all.';
  switch (tier) {
    case 'ordinary':
      return unchanged(
        `The position is known; how far out it could be is not. ${stater} does not state a figure for its own error, so none is shown — a dash, rather than a number worked out from something that is not one.`,
        reported,
      );
    case 'degraded':
      return unchanged(
        `The position is known; how far out it could be is not. ${stater} does not state a figure for its own error.`,
        reported,
        'Those numbers are poor enough that the position is shown as uncertain.',
        cause,
      );
    case 'unusable':
      // The stater stands in mid-sentence here, hence lowerFirst; in the other two cases it opens
      // a sentence.
      return unchanged(
        `The position is known; how far out it could be is not, and what ${lowerFirst(stater)} does report is bad enough that no position is shown.`,
        reported,
        'There is no circle drawn either — a circle needs a radius, and there is none to draw.',
        cause,
      );
  }
}

/**
 * 'The receiver' becomes 'the receiver'; the rest of the text keeps its capitals, and empty text
 * stays empty.
 */
export const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);

export const positionSourceText = (
  reading: { state: PositionState; quality: FixQuality | null; voice?: SourceVoice },
  units: DistanceUnits,
): string =>
  `${positionSourceLine(reading.state, reading.quality, units, reading.voice)} · ${COMPASS_NOTE}`;

/** What the instrument itself or the firewall explains goes before a voice's own words. */
const outrankingWords = (state: PositionState, voice: SourceVoice): NoPositionWords | null =>
  notAFixWordsFor(state, voice) ?? firewallWordsFor(state);

/**
 * Another kind, nothing said, or a voice without words for what was said all end in null. The ||
 * matters: a plain false would stop the ?? in outrankingWords before it reached the firewall.
 */
export const notAFixWordsFor = (state: PositionState, voice: SourceVoice): NoPositionWords | null =>
  (state.kind === 'unavailable' && state.said && voice.notAFix?.[state.said]) || null;

/**
 * This needs 'waiting' and notAFixWordsFor needs 'unavailable', so the two never compete for one
 * state.
 */
export const firewallWordsFor = (state: PositionState): NoPositionWords | null =>
  state.kind === 'waiting' && state.cause === 'windowsFirewall' ? firewallPositionWords() : null;

/** Windows alone tells that its firewall blocks a feed. */
export const firewallPositionWords = () => UDP_FIREWALL_WORDS.windows.position;
