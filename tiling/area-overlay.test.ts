import { expect, it } from 'vitest';
import { type Area, overlayAreas, type Ring, soundRings } from './area-overlay.ts';

const box = (west: number, south: number, east: number, north: number): Ring => [
  ...[west, south, east, south],
  ...[east, north, west, north],
];
const hole = (...sides: [number, number, number, number]) => turned(box(...sides));
const turned = (ring: Ring): Ring =>
  Array.from({ length: ring.length / 2 }, (_, i) => [
    ring[ring.length - 2 * i - 2]!,
    ring[ring.length - 2 * i - 1]!,
  ]).flat();

function sizeOf(ring: Ring): number {
  let twice = 0;
  for (let i = 0, last = ring.length - 2; i < ring.length; last = i, i += 2) {
    twice += ring[last]! * ring[i + 1]! - ring[i]! * ring[last + 1]!;
  }
  return twice / 2;
}
/** Sizes of the rims and, below 0, of the holes, the largest first. */
const sizesOf = (rings: readonly Ring[]) => rings.map(sizeOf).sort((a, b) => b - a);
const allSizes = (areas: readonly Area[]) => sizesOf(areas.flat());

it.each<{ what: string; rings: Ring[]; sizes: number[] }>([
  {
    what: 'a hole clear of the rim stays',
    rings: [box(0, 0, 9, 9), hole(3, 3, 6, 6)],
    sizes: [81, -9],
  },
  {
    what: 'a hole on the rim becomes a notch',
    rings: [box(0, 0, 9, 9), hole(0, 3, 6, 6)],
    sizes: [63],
  },
  {
    what: 'a hole from side to side leaves two',
    rings: [box(0, 0, 9, 9), hole(0, 3, 9, 6)],
    sizes: [27, 27],
  },
  {
    what: 'a hole as large as the rim leaves nothing',
    rings: [box(0, 0, 9, 9), hole(0, 0, 9, 9)],
    sizes: [],
  },
  {
    what: 'holes side by side become one',
    rings: [box(0, 0, 9, 9), hole(2, 2, 4, 4), hole(4, 2, 6, 4)],
    sizes: [81, -8],
  },
  {
    what: 'a loop comes apart where it crosses itself',
    rings: [[0, 0, 8, 8, 8, 0, 0, 8]],
    sizes: [16, 16],
  },
  {
    what: 'a spike without width goes',
    rings: [[0, 0, 4, 0, 9, 0, 4, 0, 4, 4, 0, 4]],
    sizes: [16],
  },
  {
    what: 'a crossing between grid points moves to one',
    rings: [[0, 0, 7, 4, 7, 0, 0, 5]],
    sizes: [10, 6],
  },
])('makes rings sound: $what', ({ rings, sizes }) => {
  const sound = soundRings(rings);
  expect(sizesOf(sound)).toEqual(sizes);
  expect(soundRings(sound)).toBe(sound);
});

it('parts an area by another one, along a rim that they share too', () => {
  const lake = [box(0, 0, 10, 10), hole(4, 4, 6, 6)];
  const chart = [box(5, 0, 20, 10)];
  const { within, beyond } = overlayAreas(lake, chart);
  expect([allSizes(within), allSizes(beyond)]).toEqual([[48], [48]]);
  expect(allSizes(overlayAreas(lake, [box(-5, -5, 20, 20)]).within)).toEqual([100, -4]);
  expect(allSizes(overlayAreas(lake, [box(20, 0, 30, 10)]).beyond)).toEqual([100, -4]);
  // A chart inside the area leaves a hole, beside the one that was there.
  const inner = overlayAreas(lake, [box(1, 1, 3, 3)]);
  expect([allSizes(inner.within), allSizes(inner.beyond)]).toEqual([[4], [100, -4, -4]]);
});
