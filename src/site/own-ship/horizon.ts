import { ROUNDED_EARTH_RADIUS_M, toRadians } from '../../lib/geodesy.ts';

const HORIZON_M = 15 * 1852;
const HORIZON_PITCH = 85;
const TILE_PX = 512;

/** The height from which the sea ends 15 nautical miles away. */
const EYE_HEIGHT_M = HORIZON_M ** 2 / (2 * ROUNDED_EARTH_RADIUS_M);

/** The zoom at which the map's camera stands at that height. */
export function horizonZoom(latitude: number, heightPx: number, fieldOfView: number): number {
  const focalPx = heightPx / (2 * Math.tan(toRadians(fieldOfView) / 2));
  const girth = 2 * Math.PI * ROUNDED_EARTH_RADIUS_M * Math.cos(toRadians(latitude));
  const down = Math.cos(toRadians(HORIZON_PITCH));
  return Math.log2((girth * focalPx * down) / (TILE_PX * EYE_HEIGHT_M));
}
