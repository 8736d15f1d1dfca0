import type { LayerSpecification } from 'maplibre-gl';
import { mergeLayerLists } from '../../../lib/map/layer-reconcile.ts';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';
import { applyBasemapBundle } from '../../portrayal/style/basemap-bundle-style.ts';
import { buildChartStyle } from '../../portrayal/style/build-chart-style.ts';
import type { ChartBand } from '../../portrayal/style/chart-bands.ts';
import type {
  ChartStyle,
  ChartStyleOptions,
  SymbolFamily,
} from '../../portrayal/style/chart-style.ts';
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
  supply: ChartSupply,
): LayerSpecification[] {
  const { layerFilter, wash, colourTable } = configuration;
  const layers = prepareLayerList(buildStyle(configuration, supply).layers);
  const kept = layerFilter ? layers.filter(layerFilter.include) : layers;
  return wash.metres === null
    ? kept
    : insertSafetyWash(kept, wash.metres, colourTable, wash.visible);
}

/** All layers and sources that a chart may need while it is open, whatever the user chooses. */
export function residentUnion(
  configuration: ChartConfiguration,
  supply: ChartSupply,
): { layers: LayerSpecification[]; sources: ChartStyle['sources'] } {
  const underlays = { land: true, relief: true, base: true };
  const plain = { land: false, relief: false, base: false };
  const variants = [plain, underlays].flatMap((sets) =>
    (['continuous', 'chart'] as const).map((mapMode) =>
      buildStyle(
        { ...configuration, ...sets, mapMode, band: 'Harbor', lockedBounds: null },
        supply,
      ),
    ),
  );
  const { metres, visible } = configuration.wash;
  const union = mergeLayerLists(variants.map(({ layers }) => prepareLayerList(layers)));
  return {
    layers: insertSafetyWash(union, metres ?? 0, configuration.colourTable, visible),
    sources: variants.at(-1)?.sources ?? {},
  };
}

function buildStyle(
  configuration: ChartConfiguration,
  { region, access }: ChartSupply,
): ChartStyle {
  const { mapMode, band, lockedBounds, land, relief, base, symbolScales } = configuration;
  const options: ChartStyleOptions = {
    dangerDepthPlacers: true,
    mode: 'pmtiles',
    region,
    tileBaseUrl: RESOLVED_TILE_BASE_URL.replace(/\/+$/, ''),
    buildTags: access.buildTags,
    land,
    relief: relief && land,
    base,
    depthUnits: configuration.depthUnits,
    symbolScales,
    symbolSet: configuration.symbolFamily,
    ...(mapMode === 'chart' && {
      chartMode: { band, ...(lockedBounds && { lockedBounds }) },
    }),
  };
  const style = buildChartStyle(configuration.colourTable, options);
  return access.baseBundle ? applyBasemapBundle(style, access.baseBundle) : style;
}
