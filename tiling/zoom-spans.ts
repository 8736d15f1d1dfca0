import {
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
} from '../src/portrayal/style/navigational-purposes.ts';
import { boxOf } from './boxes.ts';
import { type ChartFeature, DEEPEST, type ZoomSpan } from './feature-files.ts';
import { purposeOf } from './purposes.ts';
import { worldPoint } from './world-point.ts';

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
const GROUND_PURPOSES: ReadonlySet<NavigationalPurpose> = new Set(['1', '2', '3']);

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
  const spans = features.map((feature) => {
    const { from, to } = spanOf(feature);
    const { zooms = { from: 0, to: DEEPEST } } = feature;
    const inScale = Math.min(maxZoom, firstZoomInScale(feature));
    return { from: Math.max(from, zooms.from, inScale), to: Math.min(to, zooms.to) };
  });
  thinSoundings(features, spans, maxZoom);
  return spans;
}

/** The equator in a tile of zoom 0: metres on the ground for each metre on the screen. */
const SCALE_OF_ZOOM_0 = 40_075_017 / (512 * 0.00028);

/**
 * A chart says of a feature from which scale on it is worth its room on the screen. Tiles come in whole
 * zooms: rather a part of one too early than a mark that is missing.
 */
export function firstZoomInScale(feature: ChartFeature): number {
  const smallest = Number(feature.properties.SCAMIN ?? 0);
  if (!(smallest > 0)) return 0;
  return Math.max(0, Math.floor(Math.log2(scaleAtZoom0(feature) / smallest)));
}

/** The limit of scale that lets a feature show from a zoom on. */
export const scaleLimitFor = (feature: ChartFeature, zoom: number): number =>
  Math.floor(scaleAtZoom0(feature) / 2 ** zoom);

function scaleAtZoom0({ geometry }: ChartFeature): number {
  const [, south, , north] = boxOf(geometry.coordinates);
  return SCALE_OF_ZOOM_0 * Math.cos((((south + north) / 2) * Math.PI) / 180);
}

function spanOf(feature: ChartFeature): ZoomSpan {
  const { class: name, properties } = feature;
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
  const purpose = purposeOf(feature);
  const open =
    ALWAYS.has(name) ||
    (GROUND_CLASSES.has(name) && GROUND_PURPOSES.has(purpose ?? '1')) ||
    properties._terminal_fill === true ||
    properties._terminal_shore === true;
  return { from: open ? 0 : PURPOSE_MINZOOM[purpose ?? '1'], to: DEEPEST };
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
    .flatMap((feature, i) => {
      const { class: name, geometry, properties } = feature;
      if (name !== 'SOUNDG' || geometry.type !== 'Point') return [];
      return {
        at: worldPoint(geometry.coordinates),
        depth: Number(properties.depth ?? properties.DEPTH ?? properties.VALSOU ?? 0),
        chart: `${purposeOf(feature)} ${properties._dominated_by_min}`,
        span: spans[i]!,
      };
    })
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
