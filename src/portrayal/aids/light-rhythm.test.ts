/*
 * Follows a charted light rhythm from its text to what is shown: the parsed sequence, the message
 * about it, the flash preview and the lamps on the map. The lamp tests run the style expressions
 * through `evaluate` with plain feature properties, so the properties and the expressions that
 * read them are checked as a pair. Sequences, SIGPER and periods are in seconds, preview phases in
 * milliseconds.
 */
import { describe, expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import { buildFlashPattern } from './flash-pattern.ts';
import {
  rhythmColourExpression,
  rhythmFeatureProperties,
  rhythmOpacityExpression,
} from './lamp-animation.ts';
import { colourAbbrevString, lampClassesOf } from './light-colours.ts';
import { discloseLightRhythm, rhythmDisclosureMessage } from './rhythm-disclosure.ts';
import { colourLightPhases, parseSignalSequence } from './signal-sequence.ts';

describe('a charted signal sequence', () => {
  // The durations may miss SIGPER slightly, and then SIGPER becomes the period: 2 + 3 = 5 is
  // accepted against 5.06 and lasts 5.06 s. The 3.06 row guards the rounding, as 3.06 - 3 comes
  // out just above 0.06 in floating point. With SIGPER null or 0 the sum is the period, and
  // nothing counts as checked.
  it.each([
    { sequence: '2+(3)', sigper: 5, period: 5, checked: true },
    { sequence: '2+(3)', sigper: 5.06, period: 5.06, checked: true },
    { sequence: '1+(2)', sigper: 3.06, period: 3.06, checked: true },
    { sequence: ' 2 + ( 3 ) ', sigper: null, period: 5, checked: false },
    { sequence: '02.5+(2.5)', sigper: 0, period: 5, checked: false },
  ])('"$sequence" with the period $sigper lasts $period s', (charted) => {
    const { sequence, sigper, period, checked } = charted;
    const rhythm = parseSignalSequence(sequence, sigper);
    expect(rhythm).toMatchObject({ periodSeconds: period, checkedAgainstSigper: checked });
    expect(rhythm).toMatchObject({ phases: [{ isOn: true }, { isOn: false }] });
  });

  // A difference of 0.07 s is already too much. The row of 25 phases is well formed in each part
  // and refused for its length alone; the lamp expressions step through a fixed number of phases
  // and could not show an unlimited one.
  it.each([
    { sequence: '2+(3)', sigper: 5.07, refusal: 'sigperMismatch' },
    { sequence: '  ', refusal: 'absent' },
    { sequence: undefined, refusal: 'absent' },
    { sequence: '(3', refusal: 'malformed' },
    { sequence: '1.+(2)', refusal: 'malformed' },
    { sequence: '1,5+(2)', refusal: 'malformed' },
    { sequence: '1++(2)', refusal: 'malformed' },
    { sequence: '0.5+(0)', refusal: 'nonPositiveDuration' },
    { sequence: Array(25).fill('1').join('+'), refusal: 'malformed' },
  ])('"$sequence" is refused as $refusal', ({ sequence, sigper = null, refusal }) => {
    expect(parseSignalSequence(sequence, sigper)).toEqual({ refusal });
  });

  // Only lit phases use up a colour: the dark second phase gets null, the third takes R, and the
  // fourth starts the list again with W.
  it('lends its lit phases the colours in turn', () => {
    const rhythm = colourLightPhases('1+(1)+1+1', null, ['W', 'R']);
    expect(rhythm).toMatchObject({
      phases: [{ colour: 'W' }, { colour: null }, { colour: 'R' }, { colour: 'W' }],
    });
  });
});

// A group such as "(2)" still tells of a rhythm when SIGPER is unreadable, so the missing timing
// is reported. The empty group "()" tells nothing, and there is no message.
it.each([
  { light: { SIGSEQ: '2+(3)', SIGPER: 5 }, kind: 'animated', says: null },
  { light: { SIGSEQ: '2+(3)', SIGPER: 6 }, kind: 'refused', says: /sequence and period disagree/ },
  { light: { SIGSEQ: '2+(3' }, kind: 'refused', says: /could not be read/ },
  { light: { SIGPER: 6 }, kind: 'timingNotCharted', says: /is not charted/ },
  { light: { SIGPER: 'x', SIGGRP: '(2)' }, kind: 'timingNotCharted', says: /is not charted/ },
  { light: { SIGPER: 'x', SIGGRP: '()' }, kind: 'noRhythmCharted', says: null },
])('discloses of $light: $kind', ({ light, kind, says }) => {
  const disclosure = discloseLightRhythm(light);
  expect(disclosure.kind).toBe(kind);
  const message = rhythmDisclosureMessage(disclosure);
  if (says) expect(message).toMatch(says);
  else expect(message).toBeNull();
});

// Amber (9) shares the yellow lamp. Blue (5) has no lamp class but keeps its place as null, so the
// result stays aligned with the codes. The letters instead leave out unknown codes, and give null
// rather than an empty string when none remain.
it('lights the lamps that a colour list names', () => {
  expect(lampClassesOf([1, 9, 5])).toEqual(['lampWhite', 'lampYellow', null]);
  expect(lampClassesOf([])).toEqual([null]);
  expect(colourAbbrevString([1, 3, 99])).toBe('WR');
  expect(colourAbbrevString([99])).toBeNull();
});

describe('the flash preview', () => {
  // The base that each case overrides. Its two colours let a test see which flash takes which.
  const aid: Parameters<typeof buildFlashPattern>[0] = {
    lightCharacter: 'Fl',
    sigseq: null,
    period: null,
    group: null,
    colourHexList: ['#fff', '#f00'],
    lightColourHex: '#fff',
    notation: 'Fl W',
  };

  /** Lit phases as they are, dark ones negative. */
  const timing = (fields: Partial<typeof aid>) =>
    buildFlashPattern({ ...aid, ...fields })?.phases.map(({ on, duration }) =>
      on ? duration : -duration,
    );

  // Flashes have fixed lengths and the last darkness takes the rest: Fl(2) in 10 s is 400 + 300 +
  // 400, which leaves 8900. In a composite group a longer gap of 800 parts the subgroups. Oc turns
  // this round, with fixed eclipses and the long light first. A group of 1e9 is shown as one flash
  // instead of being laid out phase by phase.
  it.each([
    { character: 'F', group: null, period: 5, phases: [5000] },
    { character: 'Fl', group: [2], period: 10, phases: [400, -300, 400, -8900] },
    { character: 'Fl', group: [2, 1], period: 15, phases: [400, -300, 400, -800, 400, -12700] },
    { character: 'Oc', group: [2], period: 8, phases: [6900, -400, 300, -400] },
    { character: 'Oc', group: [2, 1], period: 10, phases: [7700, -400, 300, -400, 800, -400] },
    { character: 'Iso', group: null, period: 4, phases: [2000, -2000] },
    { character: 'LFl', group: null, period: 10, phases: [2000, -8000] },
    { character: 'Q', group: null, period: 10, phases: [500, -500] },
    { character: 'Q', group: [3], period: 10, phases: [250, -250, 250, -250, 250, -8500] },
    { character: 'VQ', group: [2], period: 5, phases: [150, -150, 150, -4400] },
    { character: 'Mo', group: null, period: 6, phases: [300, -300, 900, -300, 300, -3600] },
    { character: 'Q+LFl', group: [6], period: 15, phases: [500, -14500] },
    { character: 'Al', group: null, period: 4, phases: [2000, 2000] },
    { character: 'Al.Oc', group: null, period: 4, phases: [1600, -400, 1600, -400] },
    { character: 'Al.Fl', group: [2], period: 5, phases: [400, -300, 400, -3900] },
    { character: 'Fl', group: [1e9], period: 5, phases: [400, -4600] },
  ])('makes up $character $group of $period s', ({ character, group, period, phases }) => {
    expect(timing({ lightCharacter: character, group, period })).toEqual(phases);
  });

  it('shows the charted timing where there is one, else says that it is invented', () => {
    const charted = buildFlashPattern({ ...aid, sigseq: '1+(1)+1+(2)', period: 5 });
    expect(charted).toMatchObject({ timing: 'charted', totalCycle: 5000, notation: 'Fl W' });
    // Dark phases carry no colour and skip none, so the second flash takes the second colour.
    expect(charted?.phases.map(({ color }) => color)).toEqual([
      '#fff',
      undefined,
      '#f00',
      undefined,
    ]);
    // An unreadable sequence falls back to a pattern made from the character. Without a character
    // there is no preview, even where the sequence can be read.
    expect(buildFlashPattern({ ...aid, sigseq: '1+(1' })).toMatchObject({ timing: 'invented' });
    expect(buildFlashPattern({ ...aid, sigseq: '1+(1)', lightCharacter: null })).toBeNull();
  });
});

describe('the lamps on the chart', () => {
  // The phases end at 3 s but SIGPER makes the period 3.05 s, which leaves a tail of 0.05 s after
  // the last phase.
  const rhythm = parseSignalSequence('0.5+(2.5)', 3.05);
  const lamp = 'refusal' in rhythm ? {} : rhythmFeatureProperties(rhythm, ['#ff0000']);
  const colour = { type: 'color', 'property-type': 'data-driven' } as const;

  it('carry their rhythm as flat properties', () => {
    // The dark phase has no `c2`. Without a rhythm `rn` is 0, on which the expressions choose
    // their steady output.
    expect(lamp).toEqual({ rp: 3.05, rn: 2, r1: 0.5, o1: 1, c1: '#ff0000', r2: 3, o2: 0 });
    expect(rhythmFeatureProperties(null, [])).toEqual({ rp: 0, rn: 0 });
  });

  // At 3.02 s both phases are over. The missing `r3` counts as 1e9 and the missing `o3` as 1, so
  // the tail is lit like the start of the next period. The last row lies 1 s past 3600 whole
  // periods and must be dark like second 1.
  it.each([
    { seconds: 0.4, opacity: 0.55 },
    { seconds: 0.6, opacity: 0 },
    { seconds: 3.02, opacity: 0.55 },
    { seconds: 3600 * 3.05 + 1, opacity: 0 },
  ])('shine at $seconds s with opacity $opacity', ({ seconds, opacity }) => {
    expect(evaluate(rhythmOpacityExpression(seconds, 0.55), lamp)).toBe(opacity);
    expect(evaluate(rhythmOpacityExpression(seconds, 0.55), { rp: 0, rn: 0 })).toBe(0.55);
  });

  it('take the colour of the phase, else their own', () => {
    // Each feature has a green `lampColour` of its own, so red proves that the colour of the phase
    // wins, and green that the fallback was used.
    const expression = rhythmColourExpression(0.1, ['get', 'lampColour']);
    const options = { property: { ...colour, transition: true, overridable: false } };
    const colourOf = (properties: Record<string, unknown>) =>
      String(evaluate(expression, { ...properties, lampColour: '#00ff00' }, options));
    expect(colourOf(lamp)).toBe('rgba(255,0,0,1)');
    expect(colourOf({ rp: 0, rn: 0 })).toBe('rgba(0,255,0,1)');
  });
});
