import type { Position } from '../../../lib/geodesy.ts';
import type { ScreenPoint, ScreenView } from '../../../lib/map/screen-view.ts';
import { simplify } from '../../../lib/simplify.ts';
import type { Polygon } from '../service/catalogue-values.ts';

/** In degrees, the coarsest first. */
const SIMPLIFY_TOLERANCES = [0.1, 0.03, 0.01, 0.003, 0.001, 0] as const;
const TILE_PX = 512;
/** A bend of less than a sixth of a pixel isn't seen. */
const UNSEEN_PART = 6;
const LEAST_POINTS = 4;

export const degreesPerPixel = (zoom: number): number => 360 / (TILE_PX * 2 ** zoom);

export function toleranceForZoom(zoom: number): number {
  const unseen = degreesPerPixel(Number.isFinite(zoom) ? zoom : 0) / UNSEEN_PART;
  return SIMPLIFY_TOLERANCES.find((tolerance) => tolerance <= unseen) ?? 0;
}

type Ring = readonly Position[];

/** The simplified rings, by the record that has the polygons, and by tolerance. */
const simplified = new WeakMap<object, Map<number, readonly Ring[]>>();

/** The rings as they are drawn from afar; those that shrink to nothing are left out. */
export function simplifiedRings(
  owner: { polygons: readonly Polygon[] },
  tolerance: number,
): readonly Ring[] {
  const known = simplified.get(owner) ?? new Map<number, readonly Ring[]>();
  simplified.set(owner, known);
  const rings =
    known.get(tolerance) ??
    owner.polygons
      .flat()
      .map((ring) =>
        tolerance > 0 && ring.length > LEAST_POINTS ? simplify(ring, tolerance, 1) : ring,
      )
      .filter((ring) => ring.length >= LEAST_POINTS)
      .map((ring) => ring.map(([longitude = 0, latitude = 0]) => ({ latitude, longitude })));
  known.set(tolerance, rings);
  return rings;
}

/** Path texts in pixels: the edge follows what can be seen, and only a ring seen whole is filled. */
export function outlinePaths(
  view: Pick<ScreenView, 'line'>,
  zoom: number,
  owner: { polygons: readonly Polygon[] },
): { fill: string; stroke: string } {
  let fill = '';
  let stroke = '';
  for (const ring of simplifiedRings(owner, toleranceForZoom(zoom))) {
    const pieces = view.line(ring);
    for (const piece of pieces) stroke += pathOf(piece);
    const [whole] = pieces;
    if (whole && whole.length === ring.length) fill += `${pathOf(whole)}Z`;
  }
  return { fill, stroke };
}

const tenth = (pixels: number): number => Math.round(pixels * 10) / 10;

const pathOf = (piece: readonly ScreenPoint[]): string =>
  `M${piece.map(({ x, y }) => `${tenth(x)},${tenth(y)}`).join('L')}`;
