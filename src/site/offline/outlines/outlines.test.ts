/*
 * Checks the outline modules together: tolerance by zoom, simplified rings, path texts, draw order
 * and picking, the merging of states, and the drawings that result from a whole view. The outlines
 * are hand-made boxes with small whole coordinates, so the expected paths and hits can be worked
 * out by eye.
 */
import { expect, it } from 'vitest';
import type { Position } from '../../../lib/geodesy.ts';
import type { Polygon, Ring } from '../service/catalogue-values.ts';
import type { RegionOutline } from '../service/outline-format.ts';
import { CHOICES, choice, device, packOf } from '../trial-choices.fixture.ts';
import { drawingsOf } from './drawings-of.ts';
import { inDrawOrder, type OutlineDrawing, pickOutline } from './outline-drawing.ts';
import { outlinePaths, simplifiedRings, toleranceForZoom } from './outline-paths.ts';
import { mergeOutlines, type OutlineState } from './outline-state.ts';

/**
 * A closed ring of five points, the first repeated at the end. Five is above the count up to which
 * rings skip simplification, so boxes do go through it.
 */
const box = (west: number, south: number, east: number, north: number): Ring => [
  [west, south],
  [east, south],
  [east, north],
  [west, north],
  [west, south],
];
const outlineOf = (region: string, ...polygons: Polygon[]): RegionOutline => ({
  region,
  buildId: 'b1',
  polygons,
  bbox: [0, 0, 10, 10],
  cellCount: 2,
  cellsWithoutCoverage: ['c'],
  extent: null,
  tier: 'detail',
});
const drawn = (region: string, ...polygons: Polygon[]) =>
  ({ kind: 'drawn', outline: outlineOf(region, ...polygons) }) as const;

it.each([
  ...[
    [0, 0.1],
    [1, 0.03],
    [2, 0.01],
    [3, 0.01],
    [5, 0.003],
    [6, 0.001],
    [7, 0],
    [18, 0],
  ],
  [Number.NaN, 0.1],
])('simplifies no more than is unseen at zoom %f', (zoom, tolerance) => {
  // At zoom 2 a pixel is 360 / 2048, about 0.176 degrees, and a sixth of it 0.029. That is just
  // under 0.03, so the next finer step, 0.01, is taken. A zoom that is not a number counts as zoom
  // 0.
  expect(toleranceForZoom(zoom!)).toBe(tolerance);
});

it('leaves out what is too small to be seen, and thinks of each zoom once', () => {
  // Six points within 0.002 degrees: far below the tolerance of 0.1, which leaves fewer than the
  // four points a ring needs to be kept.
  const speck: Ring = [
    [5, 5],
    [5.001, 5],
    [5.002, 5.001],
    [5.001, 5.002],
    [5, 5.001],
    [5, 5],
  ];
  const outline = outlineOf('A', [box(0, 0, 4, 4)], [speck]);
  expect([0, 0.1].map((tolerance) => simplifiedRings(outline, tolerance).length)).toEqual([2, 1]);
  // Compares identity, not content: the second call has to return the array cached for this
  // outline and tolerance.
  expect(simplifiedRings(outline, 0.1)).toBe(simplifiedRings(outline, 0.1));
});

it('draws the edge of what is half behind the globe, and no ground', () => {
  // The shift of 0.04 is there to be rounded away: 4.04 becomes 4 in the path text.
  const at = ({ longitude: x, latitude: y }: Position) => ({ x: x + 0.04, y });
  const whole = { line: (ring: readonly Position[]) => [ring.map(at)] };
  // Splits the five points into two pieces of two and drops the middle one. The first piece is
  // then shorter than the ring, so both are stroked and nothing is filled.
  const half = {
    line: (ring: readonly Position[]) => [ring.slice(0, 2).map(at), ring.slice(3).map(at)],
  };
  const outline = outlineOf('A', [box(0, 0, 4, 4)]);
  const rim = 'M0,0L4,0L4,4L0,4L0,0';
  expect(outlinePaths(whole, 9, outline)).toEqual({ fill: `${rim}Z`, stroke: rim });
  expect(outlinePaths(half, 9, outline)).toEqual({ fill: '', stroke: 'M0,0L4,0M0,4L0,0' });
});

it('picks the topmost outline that may be picked, and nothing through a hole', () => {
  // One polygon of two rings, the second being a hole from 2 to 4. The point 1,1 is on the ground,
  // 3,3 is in the hole and 20,3 is outside.
  const drawing = (id: string, change: Partial<OutlineDrawing>): OutlineDrawing => ({
    outline: outlineOf(id, [box(0, 0, 8, 8), box(2, 2, 4, 4)]),
    held: false,
    focused: false,
    selected: false,
    pickable: true,
    pickId: id,
    ...change,
  });
  const order = inDrawOrder([
    drawing('selected', { selected: true }),
    drawing('focused', { focused: true }),
    drawing('fixed', { selected: true, focused: true, pickable: false }),
    drawing('plain', {}),
  ]);
  expect(order.map(({ pickId }) => pickId)).toEqual(['plain', 'focused', 'selected', 'fixed']);
  // The fixed drawing lies on top here but may not be picked, so the one below it answers.
  expect(pickOutline(order, 1, 1)?.pickId).toBe('selected');
  expect(pickOutline(order, 3, 3)).toBeNull();
  expect(pickOutline(order, 20, 3)).toBeNull();
});

it.each<[string, (OutlineState | null)[], object]>([
  ['no member', [], { kind: 'unpublished' }],
  ['one that is not answered', [drawn('A'), null], { kind: 'loading' }],
  [
    'one refused and one unpublished',
    [{ kind: 'unpublished' }, { kind: 'refused' }],
    { kind: 'refused' },
  ],
  [
    'two that are there',
    [drawn('A'), { kind: 'drawn', outline: { ...outlineOf('B'), bbox: null, tier: 'extent' } }],
    { outline: { region: 'bay', cellCount: 4, bbox: [0, 0, 10, 10], tier: 'extent' } },
  ],
])('makes one outline of %s', (_, states, merged) => {
  // For the two that are there, the cell counts add up to 4, the missing box leaves the other
  // unchanged, and a single extent tier makes the whole an extent.
  expect(mergeOutlines('bay', states)).toMatchObject(merged);
});

it('draws what can be picked, each member for itself', () => {
  const states = new Map<string, OutlineState>([
    ['ENC-bay', drawn('ENC-bay', [box(0, 0, 1, 1)])],
    ['ENC-cape', drawn('ENC-cape', [box(0, 0, 1, 1)])],
    ['ENC-isle', drawn('ENC-isle')],
  ]);
  const view = {
    choices: CHOICES,
    states,
    selection: new Set(['bay']),
    focusedId: 'cape',
    shown: ['bay', 'cape', 'isle'].map(choice),
    device: device({ packs: [packOf('ENC-cape')] }),
  };
  // Three regions are shown but two drawings come back, as the isle has no polygons. The cape has
  // its pack on the device, so it is held and can't be picked.
  expect(drawingsOf(view)).toMatchObject([
    { pickId: 'bay', selected: true, held: false, pickable: true },
    { pickId: 'cape', focused: true, held: true, pickable: false },
  ]);
});
