/*
 * Turns a chart configuration into MapLibre layers in two forms: the exact list that shows one
 * configuration, and a larger union that an open chart can hold while the user changes settings.
 * Both go through builtLayers, which builds the style, applies the basemap bundle if there is one
 * and prepares the list. The union can be made ahead by prepareChart; it then waits in one module
 * variable until the next residentUnion call, which takes or discards it.
 */
import type { LayerSpecification } from 'maplibre-gl';
import { mergeLayerLists } from '../../../lib/map/layer-reconcile.ts';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';
import { buildChartSources } from '../../portrayal/catalogue/tile-sources.ts';
import { applyBasemapBundle } from '../../portrayal/style/basemap-bundle-style.ts';
import { buildChartStyle } from '../../portrayal/style/build-chart-style.ts';
import type { ChartBand } from '../../portrayal/style/chart-bands.ts';
import type { ChartStyle, SymbolFamily } from '../../portrayal/style/chart-style.ts';
import type { LockedBounds } from '../../portrayal/style/locked-bounds.ts';
import type { TileAccess } from '../../tiles/mirl-tile-token.ts';
import { RESOLVED_TILE_BASE_URL } from '../../tiles/tile-base-url.ts';
import { prepareLayerList } from './layer-list.ts';
import { insertSafetyWash, type WashState, washKey } from './safety-wash.ts';

export type MapMode = 'continuous' | 'chart';

/** Sizes in percent. */
export interface CanvasSymbolScales {
  landLabels: number;
  waterLabels: number;
  depthNumbers: number;
  chartIcons: number;
}

/** Keeps the layers that a user wants to see; equal keys keep the same ones. */
export interface ChartLayerFilter {
  /**
   * Stands for include in configurationKey, since JSON cannot hold a function: a filter that keeps
   * other layers needs another key. No filter at all counts as 'all'.
   */
  key: string;
  include(layer: LayerSpecification): boolean;
}

/** Everything that decides which layers the chart has, and how they look. */
export interface ChartConfiguration {
  mapMode: MapMode;
  band: ChartBand;
  lockedBounds: LockedBounds | null;
  colourTable: ColourTableName;
  depthUnits: 'meters' | 'feet';
  symbolScales: CanvasSymbolScales;
  symbolFamily: SymbolFamily;
  layerFilter: ChartLayerFilter | null;
  land: boolean;
  relief: boolean;
  base: boolean;
  wash: WashState;
}

/** The same for configurations that look the same. */
export function configurationKey(configuration: ChartConfiguration): string {
  const { symbolScales: scales, land, relief, base } = configuration;
  return JSON.stringify({
    mapMode: configuration.mapMode,
    band: configuration.band,
    lockedBbox: configuration.lockedBounds,
    colorTable: configuration.colourTable,
    depthUnits: configuration.depthUnits,
    symbolScales: [
      scales.landLabels,
      scales.waterLabels,
      scales.depthNumbers,
      scales.chartIcons,
    ].join(),
    symbolFamily: configuration.symbolFamily,
    layerFilterKey: configuration.layerFilter?.key ?? 'all',
    landKey: [land, relief, base].join(':'),
    washKey: washKey(configuration.wash),
  });
}

/** What a chart is drawn from. */
export interface ChartSupply {
  region: string;
  access: TileAccess;
}

/** The layers that show a configuration, in their order. */
export function configuredLayers(
  configuration: ChartConfiguration,
  { region, access }: ChartSupply,
): LayerSpecification[] {
  const { layerFilter, wash, colourTable } = configuration;
  const layers = builtLayers(configuration, region, access.baseBundle);
  // The function is passed on without its object, so include must not use this. The wash is
  // inserted afterwards and does not go through the filter.
  const kept = layerFilter ? layers.filter(layerFilter.include) : layers;
  return wash.metres === null
    ? kept
    : insertSafetyWash(kept, wash.metres, colourTable, wash.visible);
}

/** The layers of a chart that is about to be drawn, with the configuration they were made for. */
let prepared: { key: string; layers: LayerSpecification[] } | null = null;

/**
 * Only the presence of a bundle counts, not its content. prepareChart has none, so its key holds
 * false and a supply with a bundle never matches it. Build tags are left out because builtLayers
 * does not receive them.
 */
const preparationKey = (configuration: ChartConfiguration, { region, access }: ChartSupply) =>
  [region, access.baseBundle !== undefined, configurationKey(configuration)].join();

/** Does the long part of the work early, while the network answers. */
export function prepareChart(configuration: ChartConfiguration, region: string): void {
  const supply = { region, access: { buildTag: '', buildTags: {} } };
  const key = preparationKey(configuration, supply);
  // A second call with an equal key keeps the layers already made. Otherwise residentUnion clears
  // the variable while it runs, and the assignment then fills it with the result.
  if (prepared?.key !== key) prepared = { key, layers: residentUnion(configuration, supply) };
}

/** All layers that a chart may need while it is open, whatever the user chooses. */
export function residentUnion(
  configuration: ChartConfiguration,
  supply: ChartSupply,
): LayerSpecification[] {
  // Has to be read before the variable is cleared. Clearing happens on a mismatch too, so prepared
  // layers are handed out at most once and two charts do not share the array.
  const early = prepared?.key === preparationKey(configuration, supply) ? prepared.layers : null;
  prepared = null;
  if (early) return early;
  const { region, access } = supply;
  const underlays = { land: true, relief: true, base: true };
  const plain = { land: false, relief: false, base: false };
  // Two underlay sets times two map modes give four lists to merge. The layer filter is not
  // applied, so layers that the user has filtered out are in the union as well.
  const variants = [plain, underlays].flatMap((sets) =>
    (['continuous', 'chart'] as const).map((mapMode): ChartConfiguration => {
      return { ...configuration, ...sets, mapMode, band: 'Harbor', lockedBounds: null };
    }),
  );
  const lists = variants.map((variant) => builtLayers(variant, region, access.baseBundle));
  const { metres, visible } = configuration.wash;
  // configuredLayers leaves the wash out when metres is null; the union uses a depth of 0 instead,
  // so the wash is there before a depth is set.
  return insertSafetyWash(mergeLayerLists(lists), metres ?? 0, configuration.colourTable, visible);
}

/** The tile sets of the whole union. */
export function residentSources({ region, access }: ChartSupply): ChartStyle['sources'] {
  const { buildTags, baseBundle } = access;
  const sets = { land: true, relief: true, base: true };
  const sources = buildChartSources({ ...TILES, region, buildTags, ...sets });
  // The bundle is applied to an empty layer list because only the sources of the result are
  // wanted.
  return baseBundle ? applyBasemapBundle({ sources, layers: [] }, baseBundle).sources : sources;
}

/**
 * Trailing slashes go, however many: a base that ends in two loses both.
 */
const TILES = { mode: 'pmtiles', tileBaseUrl: RESOLVED_TILE_BASE_URL.replace(/\/+$/, '') } as const;

function builtLayers(
  configuration: ChartConfiguration,
  region: string,
  baseBundle: TileAccess['baseBundle'],
): LayerSpecification[] {
  const { mapMode, band, lockedBounds, land, relief, base } = configuration;
  // Relief needs land: with relief true and land false, none is built. The band and the locked
  // bounds reach the style only in chart mode.
  const style = buildChartStyle(configuration.colourTable, {
    ...TILES,
    region,
    land,
    relief: relief && land,
    base,
    dangerDepthPlacers: true,
    depthUnits: configuration.depthUnits,
    symbolScales: configuration.symbolScales,
    symbolSet: configuration.symbolFamily,
    ...(mapMode === 'chart' && { chartMode: { band, ...(lockedBounds && { lockedBounds }) } }),
  });
  // The bundle is applied first, so that the list with its changes goes through the same
  // preparation.
  return prepareLayerList((baseBundle ? applyBasemapBundle(style, baseBundle) : style).layers);
}
