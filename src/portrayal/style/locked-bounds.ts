import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { Polygon, Position } from 'geojson';

/** The box to which a chart can be locked. */
export interface LockedBounds {
  sw: [longitude: number, latitude: number];
  ne: [longitude: number, latitude: number];
}

export function withinBoundsFilter({ sw, ne }: LockedBounds): ExpressionSpecification {
  const [west, south] = sw;
  const [east, north] = ne;
  const ring: Position[] = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  return ['within', { type: 'Polygon', coordinates: [ring] }];
}

/** The world without the box. */
export function outsideBoundsPolygon({ sw, ne }: LockedBounds): Polygon {
  const [west, south] = sw;
  const [east, north] = ne;
  // A box may reach across the date line; the world around it must reach as far.
  const worldWest = Math.min(Math.max(-180, east - 360), west);
  const worldEast = worldWest + 360;
  const world: Position[] = [
    [worldWest, -85],
    [worldEast, -85],
    [worldEast, 85],
    [worldWest, 85],
    [worldWest, -85],
  ];
  const hole: Position[] = [
    [west, south],
    [west, north],
    [east, north],
    [east, south],
    [west, south],
  ];
  return { type: 'Polygon', coordinates: [world, hole] };
}
