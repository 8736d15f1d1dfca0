import { describe, expect, it } from 'vitest';
import {
  destinationPoint,
  distanceAndBearing,
  haversineMetres,
  normalizeDegrees,
  sampleGreatCircle,
  unwrapLongitudes,
} from './geodesy.ts';

const at = (latitude: number, longitude: number) => ({ latitude, longitude });

describe('distance and bearing', () => {
  it.each([
    ['a degree of latitude', [0, 0, 1, 0], 111_195.08, 0],
    ['a degree on the equator', [0, 0, 0, 1], 111_195.08, 90],
    ['across the date line', [0, 179.5, 0, -179.5], 111_195.08, 90],
    ['over the pole', [89, 0, 89, 180], 222_390.16, 0],
    // Published example: Baghdad to Osaka.
    ['a long way', [35, 45, 35, 135], 7_871_000, 60.163],
  ] as const)('%s', (_case, points, metres, bearing) => {
    const [lat1, lon1, lat2, lon2] = points;
    const solved = distanceAndBearing(lat1, lon1, lat2, lon2);
    expect(solved.distanceMeters / metres).toBeCloseTo(1, 3);
    expect(solved.initialBearingDegreesTrue).toBeCloseTo(bearing, 2);
  });

  it('keeps directions below a full turn', () => {
    expect(normalizeDegrees(-1e-14)).toBe(0);
    expect(normalizeDegrees(720.5)).toBeCloseTo(0.5, 9);
  });
});

describe('a destination', () => {
  it.each([
    [at(53.32, -1.73), 96, 124_800],
    [at(10, 179.9), 90, 50_000],
    [at(89.9, 20), 10, 30_000],
    [at(-60, -179.99), 250, 400_000],
  ])('lies where distance and bearing lead back to it, from %o', (start, bearing, distance) => {
    const end = destinationPoint(start, bearing, distance);
    const back = distanceAndBearing(start.latitude, start.longitude, end.latitude, end.longitude);
    expect(back.distanceMeters).toBeCloseTo(distance, 2);
    expect(back.initialBearingDegreesTrue).toBeCloseTo(bearing, 5);
    expect(Math.abs(end.longitude)).toBeLessThanOrEqual(180);
  });
});

it('samples a great circle evenly, in one piece across the date line', () => {
  const [from, to] = [at(40, 170), at(50, -150)];
  const points = sampleGreatCircle(from, to, 64);
  expect([points.length, points[0], points.at(-1)]).toEqual([65, from, to]);
  expect(haversineMetres(points[32]!, from)).toBeCloseTo(haversineMetres(points[32]!, to), 3);
  const longitudes = unwrapLongitudes(points).map(({ longitude }) => longitude);
  expect(longitudes.at(-1)).toBeCloseTo(210, 9);
  expect(longitudes.every((value, index) => index === 0 || value > longitudes[index - 1]!)).toBe(
    true,
  );
});
