import { member } from '../members.ts';
import type { TilePlace } from '../tile-place.ts';

/**
 * On the globe the renderer has the graphics card reckon where each point lies, from the middle of the
 * earth on. Some cards' sine and cosine are so coarse that the whole picture then lies up to 25 pixels
 * beside the places that the map tells, which is a third of a mile at zoom 11. It knows a better way, by
 * the distance from a point near by, and takes it for another projection only; here it takes it for the
 * globe too.
 */

/** A frame of the renderer, as far as it tells the card about a tile. */
interface ProjectingFrame {
  projectedCamera: unknown;
  getProjectionDataForTile(tile: { canonical: TilePlace }, ...rest: unknown[]): ProjectionData;
}

interface ProjectionData extends NearbyPoint {
  /** From 0, flat, to 1, round. */
  projectionTransition: number;
}

interface NearbyPoint {
  mainMatrix: ArrayLike<number>;
  clippingPlane: Plane;
  /** Sine and cosine of its longitude, the tangent of half its latitude from the south pole, and 1. */
  tileOrigin: Plane;
  /** In tile units. */
  tileOriginPosition: readonly [number, number];
}

type Plane = readonly [number, number, number, number];

/** The view of the globe, with the earth's radius as unit. */
interface GlobeCamera {
  modelViewProjectionMatrix: ArrayLike<number>;
  clippingPlane: Plane;
  center: { lng: number; lat: number };
}

const exact = new WeakSet<object>();

/** Has a map draw each of its frames so; false for a renderer that draws in another way. */
export function drawGlobeExactly(map: object): boolean {
  const painter = member(map, 'painter');
  const begin = member(painter, FIRST_OF_FRAME);
  if (typeof painter !== 'object' || !painter || typeof begin !== 'function') return false;
  if (exact.has(painter)) return true;
  exact.add(painter);
  return Reflect.set(painter, FIRST_OF_FRAME, (frame: object) => {
    begin.call(painter, frame);
    projectFromNearby(frame);
  });
}

const FIRST_OF_FRAME = 'maybeDrawDepth';

function projectFromNearby(frame: object): void {
  if (!isProjectingFrame(frame)) return;
  const camera = globeCameraOf(frame.projectedCamera);
  if (!camera) return;
  const { getProjectionDataForTile } = frame;
  const nearby = new Map<TilePlace, NearbyPoint>();
  frame.getProjectionDataForTile = (tile, ...rest) => {
    const data = getProjectionDataForTile.call(frame, tile, ...rest);
    const isReckonedFromAfar = data.projectionTransition > 0 && data.tileOrigin?.[3] === 0;
    if (!isReckonedFromAfar) return data;
    const { canonical } = tile;
    const point = nearby.get(canonical) ?? nearestPoint(camera, canonical);
    nearby.set(canonical, point);
    return Object.assign(data, point);
  };
}

const TILE_UNITS = 8192;

/** The point of a tile that is nearest to the middle of the map, and the view of the globe from there. */
export function nearestPoint(
  { modelViewProjectionMatrix: view, clippingPlane: plane, center }: GlobeCamera,
  { z, x, y }: TilePlace,
): NearbyPoint {
  const tiles = 2 ** z;
  const east = (center.lng / 360 + 0.5) * tiles - x;
  const south =
    (0.5 - Math.asinh(Math.tan((center.lat * Math.PI) / 180)) / (2 * Math.PI)) * tiles - y;
  // The nearer way round the earth.
  const turned = east - tiles * Math.round((east - 0.5) / tiles);
  const position = [turned, south].map((share) =>
    Math.round(Math.min(Math.max(share, 0), 1) * TILE_UNITS),
  ) as [number, number];
  const longitude = ((x + position[0] / TILE_UNITS) / tiles) * 2 * Math.PI - Math.PI;
  const northing = Math.PI - ((y + position[1] / TILE_UNITS) / tiles) * 2 * Math.PI;
  const [sine, cosine, round] = [Math.sin(longitude), Math.cos(longitude), 1 / Math.cosh(northing)];
  const point = [sine * round, Math.tanh(northing), cosine * round] as const;

  const matrix = Float32Array.from(view);
  for (let row = 0; row < 4; row += 1) {
    matrix[12 + row] =
      view[row]! * point[0] +
      view[4 + row]! * point[1] +
      view[8 + row]! * point[2] +
      view[12 + row]!;
  }
  // 1 on the ground below the eye, 0 at the horizon: what is seen from near by would be lost else.
  const below = 1 + plane[3];
  const here = plane[3] + plane[0] * point[0] + plane[1] * point[1] + plane[2] * point[2];
  return {
    mainMatrix: matrix,
    clippingPlane: [plane[0] / below, plane[1] / below, plane[2] / below, here / below],
    tileOrigin: [sine, cosine, Math.exp(northing), 1],
    tileOriginPosition: position,
  };
}

const isProjectingFrame = (frame: object): frame is ProjectingFrame =>
  'projectedCamera' in frame &&
  typeof Reflect.get(frame, 'getProjectionDataForTile') === 'function';

function globeCameraOf(camera: unknown): GlobeCamera | null {
  const { verticalPerspective: globe } = (camera ?? {}) as { verticalPerspective?: GlobeCamera };
  const isKnown =
    globe?.modelViewProjectionMatrix?.length === 16 &&
    globe.clippingPlane?.length === 4 &&
    typeof globe.center?.lat === 'number';
  return isKnown ? globe : null;
}
