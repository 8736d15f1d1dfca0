import type { Position as Coordinates, Geometry } from 'geojson';
import type { Position } from '../../lib/geodesy.ts';
import {
  insideRings,
  largestRingArea,
  nearestRingEdge,
  polygonRings,
} from '../position/place/area-geometry.ts';

/** Where a charted shape lies as seen from a place. */
export interface GroundShape {
  /** To the nearest point of it; 0 inside, infinite for a shape without points. */
  distanceMetres: number;
  /** In square metres, of an area that holds the place; null for all else. */
  areaAround: number | null;
  isPoint: boolean;
}

/** What a hole of an area holds is outside: the chart shows something else there. */
export function groundShape(geometry: Geometry, from: Position): GroundShape {
  const rings = polygonRings(from, asArea(geometry));
  const isPoint = geometry.type === 'Point' || geometry.type === 'MultiPoint';
  return insideRings(rings)
    ? { distanceMetres: 0, areaAround: largestRingArea(rings), isPoint }
    : { distanceMetres: nearestRingEdge(rings)?.distanceM ?? Infinity, areaAround: null, isPoint };
}

/** A line is an area without width: there and back. */
function asArea(geometry: Geometry): Geometry {
  const lines = linesOf(geometry);
  if (!lines) return geometry;
  const coordinates = lines.map((line) => [...line, ...line.toReversed()]);
  return { type: 'Polygon', coordinates };
}

/** The lines of a shape, for a point a line of one position; null for areas. */
function linesOf(geometry: Geometry): readonly Coordinates[][] | null {
  switch (geometry.type) {
    case 'Point':
      return [[geometry.coordinates]];
    case 'MultiPoint':
      return geometry.coordinates.map((point) => [point]);
    case 'LineString':
      return [geometry.coordinates];
    case 'MultiLineString':
      return geometry.coordinates;
    default:
      return null;
  }
}
