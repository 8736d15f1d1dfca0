import {
  haversineMetres,
  type Position,
  sampleGreatCircle,
  unwrapLongitudes,
} from '../../../lib/geodesy.ts';
import { resolveColourToken } from '../../portrayal/catalogue/colours.ts';
import type { Overlay } from './map-overlays.ts';

/** The line that the boat means to follow. */
export const COURSE_LINE: Overlay = {
  id: 'course-line',
  layers: (table) =>
    [
      { part: 'casing', colour: 'UIBCK', width: 6, opacity: 0.6 },
      { part: 'line', colour: 'PLRTE', width: 2.5, opacity: 1 },
    ].map(({ part, colour, width, opacity }) => ({
      id: `course-line-${part}`,
      type: 'line',
      source: 'course-line',
      layout: { 'line-cap': 'round', 'line-join': 'round' },
      paint: {
        'line-color': resolveColourToken(colour, table),
        'line-width': width,
        'line-opacity': opacity,
      },
    })),
};

const SEGMENT_M = 20_000;
const MOST_SEGMENTS = 256;

export function courseLineFeature(from: Position, to: Position): GeoJSON.Feature {
  const segments = Math.ceil(haversineMetres(from, to) / SEGMENT_M);
  const points = sampleGreatCircle(from, to, Math.min(MOST_SEGMENTS, segments));
  const coordinates = unwrapLongitudes(points).map(({ longitude, latitude }) => [
    longitude,
    latitude,
  ]);
  return { type: 'Feature', properties: {}, geometry: { type: 'LineString', coordinates } };
}
