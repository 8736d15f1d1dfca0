import { isRecord } from '../../../lib/unknown-values.ts';
import { RESOLVED_TILE_BASE_URL } from '../../tiles/tile-base-url.ts';

/** Tiles that the chart service gives to everybody, without a token. */
const publicSet = (set: string): string =>
  `${RESOLVED_TILE_BASE_URL.replace(/\/$/, '')}/v1/public/${set}`;

export const publicTiles = (set: string): string => `${publicSet(set)}/{z}/{x}/{y}.mvt`;

/** Whose data is on the screen, as it becomes known. */
export interface MapCredits {
  charts?: string;
  basemap?: string;
}

/** The office whose charts the service publishes, unless a set says that it holds others. */
const OFFICE = 'NOAA ENC';

/** Whose charts a public set holds, as a page credits them. */
export async function chartsCredit(set: string, signal: AbortSignal): Promise<string> {
  try {
    const answer = await fetch(`${publicSet(set)}/tiles.json`, { signal });
    const notice: unknown = answer.ok ? await answer.json() : null;
    const told = isRecord(notice) ? notice.attribution : null;
    return typeof told === 'string' && told !== '' ? told : OFFICE;
  } catch {
    return OFFICE;
  }
}

const USUAL_BASEMAP = '© CARTO, © OpenStreetMap';

/** Who made the map underneath, as its style's sources tell it. */
export function basemapCredit(sources: Readonly<Record<string, unknown>>): string {
  const told = Object.values(sources)
    .map((source) => (isRecord(source) ? source.attribution : null))
    .filter((text): text is string => typeof text === 'string' && text !== '');
  const isUsual = told.length === 0 || told.some((text) => text.includes('CARTO'));
  return isUsual ? USUAL_BASEMAP : [...new Set(told)].join(', ');
}
