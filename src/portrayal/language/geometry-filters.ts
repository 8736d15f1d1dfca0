import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';

const isGeometry = (...types: string[]): ExpressionSpecification => [
  'in',
  ['geometry-type'],
  ['literal', types],
];

/** The features that a layer of each type draws. */
export const GEOMETRY_FILTERS = {
  fill: isGeometry('Polygon', 'MultiPolygon'),
  line: isGeometry('LineString', 'MultiLineString'),
  circle: isGeometry('Point', 'MultiPoint'),
  symbol: isGeometry('Point', 'MultiPoint'),
} as const;
