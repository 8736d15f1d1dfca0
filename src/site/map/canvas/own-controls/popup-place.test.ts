import { expect, it } from 'vitest';
import { popupPlace, popupRoom } from './popup-place.ts';

it.each([
  { x: 90, y: 100, anchor: 'top-left', down: 8, room: 776 },
  { x: 700, y: 600, anchor: 'bottom', down: -8, room: 576 },
  { x: 1400, y: 600, anchor: 'bottom-right', down: -8, room: 576 },
])('opens a popup at $x, $y by its $anchor', ({ x, y, anchor, down, room }) => {
  expect(popupPlace({ x, y }, 1440)).toEqual({ anchor, offset: [0, down] });
  expect(popupRoom(y, 900)).toBe(room);
});
