/*
 * Describes how the course line looks in each colour table and builds its geometry along the great
 * circle. Both layers draw from the one source `course-line`, which is to hold the feature made by
 * `courseLineFeature`.
 */
import {
  haversineMetres,
  type Position,
  sampleGreatCircle,
  unwrapLongitudes,
} from '../../../lib/geodesy.ts';
import { resolveColourToken } from '../../portrayal/catalogue/colours.ts';
import type { Overlay } from './map-overlays.ts';

const LINE = {
  type: 'line',
  source: 'course-line',
  layout: { 'line-cap': 'round', 'line-join': 'round' },
} as const;

/** The line that the boat means to follow. Dashed: the line ahead of her may have the same colour. */
export const COURSE_LINE: Overlay = {
  id: 'course-line',
  // The casing comes first and so lies underneath: 6 wide against 2.5, it shows 1.75 on either
  // side and through the gaps between the dashes.
  layers: (table) => [
    {
      ...LINE,
      id: 'course-line-casing',
      paint: {
        'line-color': resolveColourToken('UIBCK', table),
        'line-width': 6,
        'line-opacity': 0.6,
      },
    },
    {
      ...LINE,
      id: 'course-line',
      paint: {
        'line-color': resolveColourToken('PLRTE', table),
        'line-width': 2.5,
        'line-dasharray': [4, 2.5],
      },
    },
  ],
};

const SEGMENT_M = 20_000;
/**
 * Reached at 5,120 km. A course of 100 km gets 5 segments; one of 10,000 km would need 500 and
 * gets 256 of about 39 km.
 */
const MOST_SEGMENTS = 256;

export function courseLineFeature(from: Position, to: Position): GeoJSON.Feature {
  const segments = Math.ceil(haversineMetres(from, to) / SEGMENT_M);
  const points = sampleGreatCircle(from, to, Math.min(MOST_SEGMENTS, segments));
  // Longitudes must run on past 180 degrees: a step from 179 to -179 would be drawn the long way
  // round the world.
  const coordinates = unwrapLongitudes(points).map(({ longitude, latitude }) => [
    longitude,
    latitude,
  ]);
  return { type: 'Feature', properties: {}, geometry: { type: 'LineString', coordinates } };
}
