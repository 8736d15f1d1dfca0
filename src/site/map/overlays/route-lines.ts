import { type Position, unwrapLongitudes } from '../../../lib/geodesy.ts';
import { resolveColourToken } from '../../../portrayal/catalogue/colours.ts';
import type { Overlay } from './map-overlays.ts';

const LINE = {
  type: 'line',
  source: 'routes',
  layout: { 'line-cap': 'round', 'line-join': 'round' },
} as const;

/** The user's routes, as straight lines from mark to mark. */
export const ROUTE_LINES: Overlay = {
  id: 'routes',
  layers: (table) => [
    {
      ...LINE,
      id: 'routes-casing',
      paint: { 'line-color': resolveColourToken('UIBCK', table), 'line-width': 4 },
    },
    {
      ...LINE,
      id: 'routes',
      paint: { 'line-color': ['get', 'colour'], 'line-width': 1.5 },
    },
  ],
};

/** Null for a route that has no leg to draw. Its colour is that of its pins. */
export function routeLineFeature(
  marks: readonly Position[],
  colour: string,
): GeoJSON.Feature | null {
  if (marks.length < 2) return null;
  const coordinates = unwrapLongitudes(marks).map(({ longitude, latitude }) => [
    longitude,
    latitude,
  ]);
  return { type: 'Feature', properties: { colour }, geometry: { type: 'LineString', coordinates } };
}
