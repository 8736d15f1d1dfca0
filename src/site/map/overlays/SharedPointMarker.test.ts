import { expect, it } from 'vitest';
import { chipShift } from './SharedPointMarker.tsx';

it.each([
  ['in the middle it is centred on its pin', 200, -50],
  ['near the right edge it is pulled left', 395, -103],
  ['near the left edge it is pushed right', 5, 3],
])('the chip: %s', (_case, x, shift) => {
  expect(chipShift(x, 100, 400)).toBe(shift);
});
