import { toRadians } from '../../lib/geodesy.ts';
import type { SearchResult } from '../backend/transports/search-answer.ts';

/** At zoom 0 on the equator. */
const WORLD_SCALE = 559_082_264.028;
const ZOOMS = { least: 4, most: 18, object: 14, place: 12 } as const;
/** Closer than the scale at which a chart begins to show it, so that it is surely there. */
const BEYOND_SCAMIN = 0.5;

/** The zoom at which a found place is shown as its chart shows it. */
export function zoomOfResult({ lat, kind, scale, scamin }: SearchResult): number {
  if (scamin !== null && scamin > 0) return held(zoomOfScale(scamin, lat) + BEYOND_SCAMIN);
  return scale !== null && scale > 0 ? held(zoomOfScale(scale, lat)) : ZOOMS[kind];
}

const zoomOfScale = (scale: number, lat: number): number =>
  Math.log2((WORLD_SCALE * Math.cos(toRadians(Math.min(85, Math.abs(lat))))) / scale);

const held = (zoom: number): number => Math.min(ZOOMS.most, Math.max(ZOOMS.least, zoom));

export const isPoint = ({ bbox: [west, south, east, north] }: SearchResult): boolean =>
  west === east && south === north;
