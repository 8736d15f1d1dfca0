import { horizonPlane } from './renderer-questions.ts';

const RADIANS = Math.PI / 180;

/**
 * Tells which positions lie behind the globe as the map stands now; null when it hides none. To be
 * asked for once for each movement of the map.
 */
export function globeOcclusionTest(
  map: object,
): ((longitude: number, latitude: number) => boolean) | null {
  const plane = horizonPlane(map);
  if (!plane) return null;
  const [a, b, c, d] = plane;
  return (longitude, latitude) => {
    const [east, north] = [longitude * RADIANS, latitude * RADIANS];
    const round = Math.cos(north);
    const side = a * round * Math.sin(east) + b * Math.sin(north) + c * round * Math.cos(east) + d;
    return side < 0;
  };
}
