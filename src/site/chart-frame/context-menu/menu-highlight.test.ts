import { expect, it } from 'vitest';
import { menuCorrection, nextEnabledIndex } from './menu-highlight.ts';

const items = [{}, { disabled: true }, {}];

it.each([
  [0, 1, 2],
  [0, -1, 2],
  [-1, 1, 0],
] as const)('from item %s by %s comes item %s', (from, step, next) => {
  expect(nextEnabledIndex(items, from, step)).toBe(next);
});

it('finds nothing where nothing can be chosen', () => {
  expect(nextEnabledIndex([{ disabled: true }], -1, 1)).toBe(-1);
  expect(nextEnabledIndex([], -1, 1)).toBe(-1);
});

it.each([
  ['near the right edge', { x: 380, y: 100 }, { dx: -188, dy: 0 }, {}],
  ['over controls at the foot', { x: 20, y: 300 }, { dx: 0, dy: -88 }, { bottom: 80 }],
  ['in a window that is too low', { x: 20, y: 40 }, { dx: 0, dy: -32 }, { bottom: 390 }],
])('keeps a menu %s in the window', (_case, at, moved, reserve) => {
  const menu = { width: 200, height: 300 };
  expect(menuCorrection(at, menu, { width: 400, height: 600 }, reserve)).toEqual(moved);
});
