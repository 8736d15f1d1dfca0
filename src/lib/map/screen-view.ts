import {
  destinationPoint,
  haversineMetres,
  longitudeNear,
  type Position,
  toDegrees,
  toRadians,
} from '../geodesy.ts';
import { globeOcclusionTest } from './globe-occlusion.ts';

export interface ScreenPoint {
  x: number;
  y: number;
}

export interface ProjectingMap {
  project(place: [longitude: number, latitude: number]): ScreenPoint;
  unproject(point: [x: number, y: number]): { lng: number; lat: number };
  getCenter(): { lng: number; lat: number };
  getZoom(): number;
  getBearing(): number;
  getPitch(): number;
  getVerticalFieldOfView(): number;
  getContainer(): { clientWidth: number; clientHeight: number };
  /** In pixels of the screen; the map changes it before it tells of its new size. */
  getCanvas?(): { width: number; height: number };
}

interface MapSize {
  width: number;
  height: number;
}

const sizes = new WeakMap<object, MapSize & { drawn: string }>();

/** How large a map is. To ask the page itself in each frame would have it laid out anew each time. */
export function mapSize(map: Pick<ProjectingMap, 'getContainer' | 'getCanvas'>): MapSize {
  const canvas = map.getCanvas?.();
  // A page that is made smaller has as many of these pixels as before, and is larger in its own.
  const drawn = `${canvas?.width} ${canvas?.height} ${globalThis.devicePixelRatio}`;
  const known = sizes.get(map);
  if (canvas && known?.drawn === drawn) return known;
  const { clientWidth: width, clientHeight: height } = map.getContainer();
  const size = { width, height, drawn };
  sizes.set(map, size);
  return size;
}

/** Where places and lines stand on the screen, as the map stands now; ask anew for each movement. */
export interface ScreenView {
  width: number;
  height: number;
  /** Null for what the map can't show. */
  point(position: Position): ScreenPoint | null;
  /** In pieces, without what lies behind the globe or behind the eye. */
  line(positions: readonly Position[]): ScreenPoint[][];
  /** Where a true direction leads on the screen, in degrees from up. */
  turn(position: Position, degreesTrue: number): number;
  /**
   * How many metres a pixel is there, along a true direction, or else along the less shortened of two. Null
   * when it can't be told.
   */
  metresPerPixel(position: Position, degreesTrue?: number): number | null;
  /** From corner to corner; null when it can't be told. */
  diagonalM(): number | null;
}

const TILE_PX = 512;
/** The part of the eye's distance from the middle of the map that is too near to be drawn. */
const TOO_NEAR = 0.1;
const PROBE_M = 10;

export function screenView(map: ProjectingMap): ScreenView {
  const isBehindGlobe = globeOcclusionTest(map);
  const aheadOfEye = depthMeasure(map);
  const { width, height } = mapSize(map);
  const middle = map.getCenter().lng;

  const project = ({ latitude, longitude }: Position): ScreenPoint | null => {
    // The renderer throws at a place that is none, and the whole chart would go with it.
    if (!Number.isFinite(latitude + longitude) || isBehindGlobe?.(longitude, latitude)) return null;
    const { x, y } = map.project([longitude, latitude]);
    return Number.isFinite(x + y) ? { x, y } : null;
  };
  /** The copy of the world that the map shows. */
  const shift = ({ longitude }: Position): number => longitudeNear(longitude, middle) - longitude;
  const point = (position: Position): ScreenPoint | null => {
    const longitude = position.longitude + shift(position);
    const shown = { latitude: position.latitude, longitude };
    return aheadOfEye(shown) > 0 ? project(shown) : null;
  };
  return {
    width,
    height,
    point,
    turn(position, degreesTrue) {
      if (map.getPitch() === 0 && !isBehindGlobe) return degreesTrue - map.getBearing();
      const here = point(position);
      const there = point(destinationPoint(position, degreesTrue, PROBE_M));
      return here && there ? toDegrees(Math.atan2(there.x - here.x, here.y - there.y)) : 0;
    },
    line(positions) {
      const turns = positions[0] ? shift(positions[0]) : 0;
      const pieces: ScreenPoint[][] = [[]];
      const add = (position: Position) => {
        const at = project(position);
        if (at) pieces.at(-1)?.push(at);
        else pieces.push([]);
      };
      let before: (Position & { depth: number }) | null = null;
      for (const { latitude, longitude } of positions) {
        const place = { latitude, longitude: longitude + turns };
        const here = { ...place, depth: aheadOfEye(place) };
        if (before && before.depth > 0 !== here.depth > 0) add(nearest(before, here));
        if (here.depth > 0) add(here);
        else pieces.push([]);
        before = here;
      }
      return pieces.filter((piece) => piece.length > 1);
    },
    metresPerPixel(position, degreesTrue) {
      const here = point(position);
      // A tilted map shortens what leads away from the eye, so the longer of two ways counts.
      const directions =
        degreesTrue === undefined ? [position.latitude >= 0 ? 180 : 0, 90] : [degreesTrue];
      const lengths = directions.map((direction) => {
        const there = point(destinationPoint(position, direction, PROBE_M));
        return here && there ? Math.hypot(here.x - there.x, here.y - there.y) : 0;
      });
      const pixels = Math.max(...lengths);
      return pixels > 0 ? PROBE_M / pixels : null;
    },
    diagonalM() {
      const [from, to] = [map.unproject([0, 0]), map.unproject([width, height])];
      const metres = haversineMetres(placeOf(from), placeOf(to));
      return metres > 0 ? metres : null;
    },
  };
}

/** Lines on the screen as a drawing has them. */
export const svgPath = (lines: readonly (readonly ScreenPoint[])[]): string =>
  lines
    .filter((line) => line.length > 0)
    .map((line) => `M${line.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join('L')}`)
    .join('');

const placeOf = ({ lng, lat }: { lng: number; lat: number }): Position => ({
  latitude: lat,
  longitude: lng,
});

/** Tells in pixels how far before the eye a place lies; not above 0 where nothing can be drawn. */
function depthMeasure(map: ProjectingMap): (position: Position) => number {
  const pitch = toRadians(map.getPitch());
  const halfHeight = mapSize(map).height / 2;
  const eyeToMiddle = halfHeight / Math.tan(toRadians(map.getVerticalFieldOfView()) / 2);
  const nearest = eyeToMiddle * (1 - TOO_NEAR);
  if (pitch === 0 || !(nearest > 0)) return () => 1;
  const worldPx = TILE_PX * 2 ** map.getZoom();
  const bearing = toRadians(map.getBearing());
  const middle = onMap(placeOf(map.getCenter()));
  return (position) => {
    const { east, north } = onMap(position);
    const forward =
      (east - middle.east) * Math.sin(bearing) + (north - middle.north) * Math.cos(bearing);
    return nearest + forward * worldPx * Math.sin(pitch);
  };
}

/** On the Mercator map of the world, which is 1 wide. */
const onMap = ({ latitude, longitude }: Position) => ({
  east: longitude / 360,
  north: Math.asinh(Math.tan(toRadians(latitude))) / (2 * Math.PI),
});

/** The point between two places that is as near as can be drawn. */
function nearest(one: Position & { depth: number }, other: Position & { depth: number }): Position {
  const part = one.depth / (one.depth - other.depth);
  return {
    latitude: one.latitude + (other.latitude - one.latitude) * part,
    longitude: one.longitude + (other.longitude - one.longitude) * part,
  };
}
