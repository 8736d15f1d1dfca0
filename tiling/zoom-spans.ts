import type { ChartFeature } from './feature-files.ts';

/** The zooms whose tiles hold a feature, both included. */
export interface ZoomSpan {
  from: number;
  to: number;
}

const DEEPEST = 24;

/** From which zoom the charts of a navigational purpose are drawn; the digit stands in the cell's name. */
const PURPOSE_FROM: Record<string, number> = { 2: 5, 3: 7, 4: 9, 5: 11, 6: 11, 7: 11 };

/** Area fills of the coarser purposes are the ground under everything and show at every zoom. */
const GROUND_CLASSES = new Set([
  'LNDARE',
  'DEPARE',
  'UNSARE',
  'LAKARE',
  'DRGARE',
  'SEAARE',
  'RIVERS',
]);
const GROUND_PURPOSES = new Set(['1', '2', '3']);

/** Lights shine, and coverage counts, whatever the purpose. */
const ALWAYS = new Set(['LIGHTS', 'M_COVR']);

const LAND_FROM: Record<string, number> = { land_town: 6, land_road: 10 };
const LAND_DETAIL_FROM = 11;
const DETAILED_WATER_FROM = 9;

/**
 * What no client draws at a zoom stays out of its tiles. Soundings are thinned besides: of those that
 * fall together on the screen the shoalest stays, and one that shows stays when the user zooms in.
 */
export function zoomSpans(features: readonly ChartFeature[], maxZoom: number): ZoomSpan[] {
  const spans = features.map(spanOf);
  thinSoundings(features, spans, maxZoom);
  return spans;
}

function spanOf({ class: name, properties }: ChartFeature): ZoomSpan {
  if (name.startsWith('land_')) {
    const own = LAND_FROM[name];
    if (own !== undefined) return { from: own, to: DEEPEST };
    const lowest = Math.floor(Number(properties.min_z ?? 0)) || 0;
    return { from: Math.max(LAND_DETAIL_FROM, lowest), to: DEEPEST };
  }
  if (name === 'inland_water') {
    return properties.kind === undefined
      ? { from: 0, to: DETAILED_WATER_FROM - 1 }
      : { from: DETAILED_WATER_FROM, to: DEEPEST };
  }
  const purpose = purposeOf(properties);
  const open =
    ALWAYS.has(name) ||
    (GROUND_CLASSES.has(name) && GROUND_PURPOSES.has(purpose)) ||
    properties._terminal_fill === true ||
    properties._terminal_shore === true;
  return { from: open ? 0 : (PURPOSE_FROM[purpose] ?? 0), to: DEEPEST };
}

function purposeOf(properties: ChartFeature['properties']): string {
  return typeof properties._cell_id === 'string' ? properties._cell_id.charAt(2) : '';
}

/** Four pixels of the screen: two figures this near can never both be read. */
const SOUNDINGS_A_TILE_SIDE = 128;

function thinSoundings(
  features: readonly ChartFeature[],
  spans: readonly ZoomSpan[],
  maxZoom: number,
): void {
  const taken = new Set<string>();
  const soundings = features
    .map(({ class: name, geometry, properties }, i) => ({ name, geometry, properties, i }))
    .filter(({ name, geometry }) => name === 'SOUNDG' && geometry.type === 'Point')
    .map(({ geometry, properties, i }) => ({
      at: worldPoint(geometry.coordinates as number[]),
      depth: Number(properties.depth ?? properties.DEPTH ?? properties.VALSOU ?? 0),
      chart: `${purposeOf(properties)} ${properties._dominated_by_min} ${properties._dominated}`,
      span: spans[i]!,
    }))
    .sort((a, b) => a.depth - b.depth);
  for (const { at, chart, span } of soundings) {
    const cellAt = (zoom: number) => {
      const cells = SOUNDINGS_A_TILE_SIDE * 2 ** zoom;
      return `${zoom} ${Math.floor(at[0] * cells)} ${Math.floor(at[1] * cells)} ${chart}`;
    };
    while (span.from < maxZoom && taken.has(cellAt(span.from))) span.from += 1;
    for (let zoom = span.from; zoom < maxZoom; zoom++) taken.add(cellAt(zoom));
  }
}

/** Position in the square world of web maps, 0 to 1 eastwards and southwards. */
export function worldPoint(position: readonly number[]): [number, number] {
  const [lon = 0, lat = 0] = position;
  const sin = Math.sin((lat * Math.PI) / 180);
  const y = 0.5 - Math.log((1 + sin) / (1 - sin)) / (4 * Math.PI);
  return [lon / 360 + 0.5, Math.min(1, Math.max(0, y))];
}
