/*
 * Checks the padding and offset that keep a target clear of panels, including panels nearly as
 * wide as the map and a width that isn't a number.
 */
import { expect, it } from 'vitest';
import { cameraOffsetForInsets, fitPaddingForInsets } from './map-camera.ts';

// With 300 px on 390 px, 90 stay open; less the 40 kept free, half of 50 gives margins of 25. A
// 390 px panel counts as 350 only.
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

it('fits beside the panel of a phone, which comes from the other side', () => {
  expect(fitPaddingForInsets({ leadingInset: 300 }, 390)).toMatchObject({ left: 325, right: 25 });
  expect(cameraOffsetForInsets({ leadingInset: 300 })).toEqual([150, 0]);
});

// The bottom inset is simply added to the margin, 64 + 400, and leaves the sides alone.
it('fits above a panel that has made room', () => {
  expect(fitPaddingForInsets({ bottomInset: 400 }, 390)).toEqual({
    top: 64,
    bottom: 464,
    left: 64,
    right: 64,
  });
});
