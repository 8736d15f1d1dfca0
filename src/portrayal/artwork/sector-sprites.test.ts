/*
 * Pins the generated sector pieces by exact ids, boxes and path text, so a change to radius,
 * overlap, margin or rounding fails here.
 */
import { expect, it } from 'vitest';
import { SECTOR_SPRITE_SVGS, sectorArcBounds, sectorLegSvg } from './sector-sprites.ts';

// Steps of 64, 8 and 1 give 5 + 7 + 7 = 19 extents; with five colour tokens and the leg that makes
// 96.
it('has a leg and every arc that whole degrees can be made of', () => {
  const ids = Object.keys(SECTOR_SPRITE_SVGS);
  expect(ids).toHaveLength(96);
  expect(ids.slice(0, 2)).toEqual(['SL:LEG', 'SL:ARC-LITRD-064']);
  expect(ids.at(-1)).toBe('SL:ARC-CHBRN-007');
});

// Extent 128 ends at 128.6 with the overlap, so it passes 90 and reaches x = 34.25; adding the
// margin and rounding up gives 36, hence w = 37.
it.each([
  { extent: 1, box: { x: -1, y: -36, w: 3, h: 8 } },
  { extent: 64, box: { x: -1, y: -36, w: 33, h: 25 } },
  { extent: 128, box: { x: -1, y: -36, w: 37, h: 59 } },
  { extent: 192, box: { x: -9, y: -36, w: 45, h: 72 } },
  { extent: 320, box: { x: -36, y: -36, w: 72, h: 72 } },
])('an arc of $extent degrees fits its box', ({ extent, box }) => {
  expect(sectorArcBounds(extent)).toEqual(box);
});

it('draws a band of colour on a wider band of ink', () => {
  expect(SECTOR_SPRITE_SVGS['SL:ARC-LITRD-064']).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" width="33" height="25" viewBox="0 0 33 25">' +
      '<path d="M 1.000 1.750 A 34.25 34.25 0 0 1 31.939 21.309 L 27.874 23.239 A 29.75 29.75 0 0 0 1.000 6.250 Z" fill="CHBLK"/>' +
      '<path d="M 1.000 2.750 A 33.25 33.25 0 0 1 31.036 21.738 L 28.778 22.810 A 30.75 30.75 0 0 0 1.000 5.250 Z" fill="LITRD"/>' +
      '</svg>',
  );
  expect(SECTOR_SPRITE_SVGS['SL:ARC-CHBRN-192']).toContain('A 32.5 32.5 0 1 1 ');
  expect(sectorLegSvg()).toContain('width="4" height="40"');
});
