/*
 * Tests the bounds of a locked chart, both as a check on a position and as the polygon that greys
 * out the rest, for a box near Boston and one across the date line.
 */
import { expect, it } from 'vitest';
import { type LockedBounds, outsideBoundsPolygon } from '../../../portrayal/style/locked-bounds.ts';
import { isOutside } from './chart-lock.ts';

const BOSTON: LockedBounds = { sw: [-71.1, 42.3], ne: [-71, 42.4] };
/**
 * The east edge runs on past 180: longitude -179.9 is tried as 180.1 and lies inside, -179.7 as
 * 180.3 and lies outside.
 */
const FIJI: LockedBounds = { sw: [179.9, -17], ne: [180.2, -16.8] };

it.each([
  { bounds: BOSTON, at: { lng: -71, lat: 42.4 }, outside: false },
  { bounds: BOSTON, at: { lng: -70.99, lat: 42.35 }, outside: true },
  { bounds: BOSTON, at: { lng: -71.05, lat: 42.29 }, outside: true },
  { bounds: FIJI, at: { lng: 179.95, lat: -16.9 }, outside: false },
  { bounds: FIJI, at: { lng: -179.9, lat: -16.9 }, outside: false },
  { bounds: FIJI, at: { lng: -179.7, lat: -16.9 }, outside: true },
])('$at.lng, $at.lat is outside $bounds.sw to $bounds.ne: $outside', ({ bounds, at, outside }) => {
  expect(isOutside(bounds, at)).toBe(outside);
});

it('greys out the world around bounds on either side of the date line', () => {
  const westAndEast = ({ coordinates }: ReturnType<typeof outsideBoundsPolygon>) => [
    coordinates[0]![0]![0],
    coordinates[0]![1]![0],
  ];
  expect(westAndEast(outsideBoundsPolygon(BOSTON))).toEqual([-180, 180]);
  // The outer ring still spans one full turn, but shifted to end at the east edge: 180.2 - 360 =
  // -179.8.
  const [west, east] = westAndEast(outsideBoundsPolygon(FIJI));
  expect(west).toBeCloseTo(-179.8);
  expect(east).toBeCloseTo(180.2);
});
