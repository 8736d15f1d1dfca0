import { expect, it } from 'vitest';
import { placeTideLabels, type TideLabel } from './tide-labels.ts';

const PLOT = { x: 10, y: 10, width: 328, height: 208 };
/** 45 wide and 21 high. */
const label = (kind: TideLabel['kind'], x: number, y: number): TideLabel => ({
  kind,
  x,
  y,
  value: 'H 2.92 m',
  time: '10:54',
});
const topsOf = (labels: TideLabel[], plot = PLOT) =>
  placeTideLabels(labels, plot).map((box) => box && [box.x, box.y]);

it('stands above a high and below a low, inside the plot', () => {
  expect(topsOf([label('high', 100, 60), label('low', 334, 170)])).toEqual([
    [77.5, 33],
    [291, 176],
  ]);
});

it('gives way to its neighbours, and to the edge', () => {
  const [first, second, third] = topsOf([
    label('high', 100, 80),
    label('high', 110, 80),
    label('high', 120, 80),
  ]);
  expect([first?.[1], second?.[1], third?.[1]]).toEqual([53, 29, 86]);
  expect(topsOf([label('high', 100, 20)])).toEqual([[77.5, 26]]);
});

it('stays away where it does not fit', () => {
  expect(topsOf([label('high', 20, 80)], { ...PLOT, width: 48 })).toEqual([null]);
});
