import { expect, it } from 'vitest';
import {
  bearingText,
  draggedBearing,
  keyedBearing,
  TAPE_TICKS,
  tapeOffset,
  wheeledBearing,
} from './heading-tape.ts';

it('puts the tick of the bearing under the mark', () => {
  const north = TAPE_TICKS.find(({ degree }) => degree === 360);
  expect(north).toMatchObject({ label: 'N' });
  // On 350° north lies ten degrees to the right.
  expect((north?.x ?? 0) + tapeOffset(350)).toBe(60);
  expect(tapeOffset(-10)).toBe(tapeOffset(350));
  expect(TAPE_TICKS.filter(({ label }) => label).map(({ label }) => label)).toContain('030');
});

it.each([
  [45, '045°'],
  [359.6, '000°'],
  [-10, '350°'],
])('reads %s as %s', (bearing, text) => {
  expect(bearingText(bearing)).toBe(text);
});

it('turns with the finger, the keys and a sideways wheel, and with nothing else', () => {
  expect(draggedBearing(5, 60)).toBe(355);
  expect(keyedBearing(355, 'ArrowRight', true)).toBe(5);
  expect(keyedBearing(355, 'ArrowUp', false)).toBeNull();
  expect(wheeledBearing(0, { deltaX: -50, deltaY: 10 })).toBe(355);
  expect(wheeledBearing(0, { deltaX: 10, deltaY: 50 })).toBeNull();
});
