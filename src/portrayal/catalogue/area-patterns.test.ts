/*
 * Checks the pattern definitions together with the image ids and pixel sizes derived from them.
 */
import { expect, it } from 'vitest';
import {
  areaPatternImageId,
  areaPatternName,
  areaPatternPixelSize,
  isAreaPatternImageId,
} from './area-pattern-images.ts';
import { AREA_PATTERNS } from './area-patterns.ts';

// For VEGATN03 the larger ink side gives 399 / 32 × 16 / 14 = 14.25, doubled to 28.5 by the pixel
// ratio. The LC: id is null because only the AP: prefix is stripped before the lookup.
it.each([
  ['AP:VEGATN03', 28.5],
  ['VEGATN03', 28.5],
  ['AP:DIAMOND1', 287.533334],
  ['AP:PRTSUR01', 14.357142],
  ['AP:AIRARE02', 41.596154],
  ['AP:DQUALC01', 106.933334],
  ['AP:SNDWAV01', 78.6],
  // Drawn, but without a nominal size of its own.
  ['AP:CBLARE01', null],
  ['LC:VEGATN03', null],
])('sizes the image %s at %s px', (id, size) => {
  expect(areaPatternPixelSize(id)).toBe(size);
});

// A repeated name would collapse in the map and lower the size.
it('has 24 patterns in order, each with its own definition', () => {
  expect(AREA_PATTERNS.size).toBe(24);
  expect([...AREA_PATTERNS.keys()]).toEqual([...AREA_PATTERNS.keys()].sort());
  expect(AREA_PATTERNS.get('FSHHAV02')).toEqual({
    name: 'FSHHAV02',
    description: 'pattern of symbols for a fish haven',
    colorToken: 'ECHGRD',
    inkUnits: { w: 790, h: 320 },
    viewBox: 32,
    tileNominalPx: 26.333333,
    distanceUnits: { min: 100, max: 200 },
    filltype: 'S',
  });
});

// The prefix is case-sensitive, and ids without it pass through unchanged.
it('tells pattern images from other images by their prefix', () => {
  const id = areaPatternImageId('MARSHES1');
  expect(isAreaPatternImageId(id)).toBe(true);
  expect(areaPatternName(id)).toBe('MARSHES1');
  expect(isAreaPatternImageId('ap:MARSHES1')).toBe(false);
  expect(areaPatternName('LC:CBLSUB06')).toBe('LC:CBLSUB06');
});
