import type {
  GeoJSONSourceSpecification,
  LayerSpecification,
  SourceSpecification,
} from 'maplibre-gl';
import { mergeLayerLists } from '../../../lib/map/layer-reconcile.ts';
import { buildChartSources } from '../../../portrayal/catalogue/tile-sources.ts';
import { metadataOf } from '../../../portrayal/language/feature-layer.ts';
import { applyBasemapBundle } from '../../../portrayal/style/basemap-bundle-style.ts';
import { buildChartStyle } from '../../../portrayal/style/build-chart-style.ts';
import type { TileAccess } from '../../tiles/mirl-tile-token.ts';
import { RESOLVED_TILE_BASE_URL } from '../../tiles/tile-base-url.ts';
import {
  type ChartConfiguration,
  DEFAULT_CONFIGURATION,
  settingsKey,
  withDefaults,
} from './chart-settings.ts';
import { prepareLayerList } from './layer-list.ts';
import { MISSING_SOURCE, MISSING_SOURCE_SPEC, missingVeil } from './missing-ground.ts';
import { insertSafetyWash } from './safety-wash.ts';
import { hatchUncharted, UNCHARTED_SOURCE } from './uncharted-hatch.ts';

/** What a chart is drawn from. */
export interface ChartSupply {
  region: string;
  access: TileAccess;
}

/** The layers that show a configuration, in their order. */
export function configuredLayers(
  configuration: ChartConfiguration,
  supply: ChartSupply,
): LayerSpecification[] {
  const early = preparedFor(configuration, supply)?.configured;
  // Layers prepared ahead serve the map's first style only, so they need not be held any longer.
  prepared = null;
  if (early) return early;
  const { region, access } = supply;
  const { layerFilter, tintBelowM, colourTable } = configuration;
  const layers = builtLayers(configuration, region, access.baseBundle);
  const kept = layerFilter ? layers.filter(layerFilter.include) : layers;
  const tinted = tintBelowM === null ? kept : insertSafetyWash(kept, tintBelowM, colourTable);
  return [...tinted, ...missingVeil(colourTable)];
}

/** The layers of a chart that is about to be drawn, with the configuration they were made for. */
let prepared: Prepared | null = null;

interface Prepared {
  key: string;
  union: LayerSpecification[];
  configured: LayerSpecification[];
}

const preparationKey = (configuration: ChartConfiguration, { region, access }: ChartSupply) =>
  [
    region,
    access.baseBundle !== undefined,
    // Whatever else the settings hold makes no difference to the layers.
    settingsKey(withDefaults(DEFAULT_CONFIGURATION, configuration)),
  ].join();

/** Does the long part of the work early, while the network answers. */
export function prepareChart(configuration: ChartConfiguration, region: string): void {
  const supply = { region, access: { buildTag: '', buildTags: {} } };
  const key = preparationKey(configuration, supply);
  if (prepared?.key === key) return;
  const union = residentUnion(configuration, supply);
  prepared = { key, union, configured: configuredLayers(configuration, supply) };
}

const preparedFor = (configuration: ChartConfiguration, supply: ChartSupply): Prepared | null =>
  prepared?.key === preparationKey(configuration, supply) ? prepared : null;

/** All layers that a chart may need while it is open, whatever the user chooses. */
export function residentUnion(
  configuration: ChartConfiguration,
  supply: ChartSupply,
): LayerSpecification[] {
  const early = preparedFor(configuration, supply)?.union;
  if (early) return early;
  const { region, access } = supply;
  const underlays = { land: true, relief: true, base: true };
  const plain = { land: false, relief: false, base: false };
  const whole = { ...configuration, mapMode: 'continuous', lockedBounds: null } as const;
  const lists = [plain, underlays].map((sets) =>
    builtLayers({ ...whole, ...sets }, region, access.baseBundle),
  );
  const { tintBelowM, colourTable } = configuration;
  const layers = withLabelsOfAllCells(mergeLayerLists(lists));
  const union = insertSafetyWash(layers, tintBelowM, colourTable);
  return [...union, ...missingVeil(colourTable)];
}

/** A chart of one band has a single layer for names that the whole chart draws purpose by purpose. */
function withLabelsOfAllCells(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const held = new Set(layers.map(({ id }) => id));
  return layers.flatMap((layer) => {
    const { 'zavo:labelOf': id } = metadataOf(layer);
    if (id === undefined || held.has(id)) return [layer];
    held.add(id);
    return [{ ...layer, id }, layer];
  });
}

/** What the layers of the whole union are drawn from. */
export function residentSources({
  region,
  access,
}: ChartSupply): Record<string, SourceSpecification> {
  const { buildTags, baseBundle } = access;
  const sets = { land: true, relief: true, base: true };
  const tiles = buildChartSources({ ...TILES, region, buildTags, ...sets });
  const { sources } = baseBundle
    ? applyBasemapBundle({ sources: tiles, layers: [] }, baseBundle)
    : { sources: tiles };
  const uncharted: GeoJSONSourceSpecification = {
    type: 'geojson',
    data: { type: 'FeatureCollection', features: [] },
  };
  return { ...sources, [UNCHARTED_SOURCE]: uncharted, [MISSING_SOURCE]: MISSING_SOURCE_SPEC };
}

const TILES = { mode: 'pmtiles', tileBaseUrl: RESOLVED_TILE_BASE_URL.replace(/\/+$/, '') } as const;

function builtLayers(
  configuration: ChartConfiguration,
  region: string,
  baseBundle: TileAccess['baseBundle'],
): LayerSpecification[] {
  const { mapMode, band, lockedBounds, land, relief, base } = configuration;
  const style = buildChartStyle(configuration.colourTable, {
    ...TILES,
    region,
    land,
    relief: relief && land,
    base,
    depthUnits: configuration.depthUnits,
    symbolScales: configuration.symbolScales,
    symbolSet: configuration.symbolFamily,
    ...(mapMode === 'chart' && { chartMode: { band, ...(lockedBounds && { lockedBounds }) } }),
  });
  const { layers } = baseBundle ? applyBasemapBundle(style, baseBundle) : style;
  return prepareLayerList(layers).map(hatchUncharted);
}
