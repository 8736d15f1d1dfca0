/*
 * Pins the small pure calculations behind the chart's controls to worked values: coordinates in
 * words, scale lengths, ladder positions, flash legends, popup placement and the padding for
 * fitting the map beside panels. Each case feeds plain numbers in and compares the whole result,
 * so no map and no DOM take part. Many of the cases sit at an edge, such as a rounding carry, a
 * zero length or a width that is not a number.
 */
import { expect, it } from 'vitest';
import { fitPaddingForInsets } from './map-camera.ts';
import { ladderPosition, ladderSpan, ladderZoom } from './own-controls/BandZoomLadder.tsx';
import { formatDms } from './own-controls/format-dms.ts';
import { legendItems } from './own-controls/LightFlash.tsx';
import { popupPlace, popupRoom } from './own-controls/popup-place.ts';
import { pickScaleLength, scaleSegments } from './own-controls/scale-length.ts';

// The third value would round to 60.0 seconds, so the carry has to run through minutes into
// degrees. Zero counts as positive and gets E.
it.each([
  [42.36, true, '42°21′36.0″N'],
  [-71.05, false, '71°03′00.0″W'],
  [-0.9999999, true, '1°00′00.0″S'],
  [0, false, '0°00′00.0″E'],
])('writes %d as %s', (value, isLatitude, text) => {
  expect(formatDms(value, isLatitude)).toBe(text);
});

it.each([
  { meters: 1500, units: 'imperial', label: '2,000 ft', segments: 4 },
  { meters: 3000, units: 'imperial', label: '1 mi', segments: 4 },
  { meters: 999, units: 'metric', label: '500 m', segments: 5 },
  { meters: 1000, units: 'metric', label: '1 km', segments: 5 },
  { meters: 2500, units: 'metric', label: '2 km', segments: 4 },
  { meters: 0, units: 'metric', label: '', segments: 5 },
] as const)('scales $meters m in $units by $label', ({ meters, units, label, segments }) => {
  // The length picked is the longest label that still fits: 999 m falls back to 500 m, and 0 m
  // gives an empty label.
  const length = pickScaleLength(meters, units);
  expect([length.label, scaleSegments(length)]).toEqual([label, segments]);
  expect(length.meters).toBeLessThanOrEqual(meters);
});

it('stands for all zooms, or for those of one band', () => {
  const whole = ladderSpan('continuous', 'Harbor');
  const coastal = ladderSpan('chart', 'Coastal');
  // Continuous mode ignores the band and spans 4 to 18, so 11 lies at 7/14. Zooms below a span
  // stick to 0.
  expect([ladderPosition(11, whole), ladderPosition(3, whole), ladderPosition(8, coastal)]).toEqual(
    [0.5, 0, 0],
  );
  // Positions beyond either end are clamped to the span before they become zooms.
  expect([ladderZoom(-1, coastal), ladderZoom(0.5, whole), ladderZoom(2, coastal)]).toEqual([
    9, 11, 12,
  ]);
});

it('counts flashes of one kind that follow each other', () => {
  const on = { on: true, duration: 400, color: '#ffffff' };
  const words = (...phases: Parameters<typeof legendItems>[0]) =>
    legendItems(phases).map((item) => item.words);
  expect(words(on, on, { on: false, duration: 2900 })).toEqual(['2× 0.4s', '2.9s']);
  // Even a short dark phase between two equal flashes keeps them apart.
  expect(words(on, { on: false, duration: 50 }, on)).toEqual(['0.4s', '0.05s', '0.4s']);
});

it.each([
  { x: 90, y: 100, anchor: 'top-left', down: 8, room: 776 },
  { x: 700, y: 600, anchor: 'bottom', down: -8, room: 576 },
  { x: 1400, y: 600, anchor: 'bottom-right', down: -8, room: 576 },
])('opens a popup at $x, $y by its $anchor', ({ x, y, anchor, down, room }) => {
  // On a screen 900 high, the larger side counts, less 24: 900 - 100 - 24 = 776 below, 600 - 24 =
  // 576 above.
  expect(popupPlace({ x, y }, 1440)).toEqual({ anchor, offset: [0, down] });
  expect(popupRoom(y, 900)).toBe(room);
});

// The margins shrink once the panel leaves little: 390 - 25 - 325 still keeps 40 px for the map,
// as does 390 - 0 - 350.
it.each([
  { inset: undefined, width: 800, left: 64, right: 64 },
  { inset: 300, width: 800, left: 64, right: 364 },
  { inset: 300, width: 390, left: 25, right: 325 },
  { inset: 390, width: 390, left: 0, right: 350 },
  { inset: 300, width: Number.NaN, left: 64, right: 64 },
])('fits beside a panel of $inset px on $width px', ({ inset, width, left, right }) => {
  expect(fitPaddingForInsets({ trailingInset: inset }, width)).toEqual({
    top: 64,
    bottom: 64,
    left,
    right,
  });
});

it('fits above a panel that has made room', () => {
  expect(fitPaddingForInsets({ bottomInset: 400 }, 390)).toEqual({
    top: 64,
    bottom: 464,
    left: 64,
    right: 64,
  });
});
