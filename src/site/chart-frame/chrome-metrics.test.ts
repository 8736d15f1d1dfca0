import { describe, expect, it } from 'vitest';
import {
  chromeCssVariables,
  chromeMetrics,
  chromeRegime,
  NOTHING_MEASURED,
  settleMeasures,
} from './chrome-metrics.ts';

it.each([
  [600, 600, 'regular'],
  [600, 599, 'compact'],
  [0, 0, 'compact'],
  [Number.NaN, 900, 'compact'],
])('%s × %s px is %s', (width, height, regime) => {
  expect(chromeRegime(width, height)).toBe(regime);
});

describe('the rail', () => {
  const measured = {
    ...NOTHING_MEASURED,
    width: 1000,
    height: 1000,
    row: 44,
    top: 150,
    bottom: 90,
    footer: 40,
  };

  it.each([
    ['between the top and the bottom of the frame', {}, 744],
    ['on an upright phone, below the boat while a person is over board', { width: 400 }, 378],
    ['on a phone on its side, from the buttons to the small print', { height: 400 }, 288],
    ['never less than a button needs', { width: 400, height: 300 }, 120],
  ])('has the height %s', (_, changes, railBand) => {
    expect(chromeMetrics({ ...measured, ...changes }, true).railBand).toBe(railBand);
  });

  it('has no limit in the styles before both ends are measured', () => {
    const top = chromeMetrics({ ...NOTHING_MEASURED, height: 800, top: 150 }, false);
    expect(chromeCssVariables(top)).toEqual({ '--mirl-chrome-top-height': '150px' });
  });
});

it.each([
  ['two columns of five buttons fit exactly', { row: 252 }, false],
  ['a sixth button', { row: 304 }, true],
])('beside a panel of a small phone: %s', (_, changes, isCrowded) => {
  const phone = { ...NOTHING_MEASURED, width: 360, height: 640, controls: 252, controlsFoot: 116 };
  expect(chromeMetrics({ ...phone, ...changes }, false).isCrowded).toBe(isCrowded);
});

it('leaves the controls where they are while an open panel squeezes the small print', () => {
  const whole = { ...NOTHING_MEASURED, width: 667, footerWidth: 667, footer: 60 };
  const settled = settleMeasures(NOTHING_MEASURED, whole);
  const squeezed = settleMeasures(settled, { ...settled, footerWidth: 247, footer: 110 });
  expect(chromeMetrics(squeezed, false)).toMatchObject({ footerHeight: 110, controlsFoot: 60 });
});

it('keeps its measures while a change is too small to be seen', () => {
  const kept = { ...NOTHING_MEASURED, top: 100 };
  expect(settleMeasures(kept, { ...kept, top: 100.4 })).toBe(kept);
  expect(settleMeasures(kept, { ...kept, top: 100.5 }).top).toBe(100.5);
});
