import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';

const isGeometry = (...types: string[]): ExpressionSpecification => [
  'in',
  ['geometry-type'],
  ['literal', types],
];

const AREAS = ['Polygon', 'MultiPolygon'];
const LINES = ['LineString', 'MultiLineString'];

/** The features that a layer of each type draws. */
export const GEOMETRY_FILTERS = {
  fill: isGeometry(...AREAS),
  line: isGeometry(...LINES),
  circle: isGeometry('Point', 'MultiPoint'),
  symbol: isGeometry('Point', 'MultiPoint'),
} as const;

/** The limits of areas: their edges, or lines in the place of those that run on into the next chart. */
export const LIMITS_FILTER: ExpressionSpecification = [
  'all',
  isGeometry(...AREAS, ...LINES),
  ['!', ['has', '_limits_apart']],
];
