import type { StyleSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { DEFAULT_TILE_BASE_URL } from '../catalogue/tile-sets.ts';
import { buildChartSources } from '../catalogue/tile-sources.ts';
import { assembleLayers } from './assemble-layers.ts';
import type { ChartStyle, ChartStyleOptions, SymbolFamily } from './chart-style.ts';
import { applyEinkStyle } from './eink-pass.ts';
import { applyHouseSymbolSet } from './house-family.ts';
import { applyRasterSymbolSet } from './raster-family.ts';
import { applyS101SymbolSet } from './s101-family.ts';
import { applySymbolScales } from './symbol-scales.ts';

const STYLE_TABLE_NAMES: Readonly<Record<ColourTableName, string>> = {
  DAY: 'DAY_BRIGHT',
  DUSK: 'DUSK',
  NIGHT: 'NIGHT',
  EINK_COLOR: 'EINK_COLOR',
  EINK_MONO: 'EINK_MONO',
  EINK_NIGHT: 'EINK_NIGHT',
};

const STYLE_FAMILY_NAMES: Readonly<Record<SymbolFamily, string>> = {
  s52: 'S-52',
  s101: 'S-101',
  zavo: 'House',
  raster: 'Paper',
};

/** Reworks a finished style; one with nothing to do returns the style as it is. */
type StylePass = (
  style: ChartStyle,
  table: ColourTableName,
  options: ChartStyleOptions,
) => ChartStyle;

const STYLE_PASSES: readonly StylePass[] = [
  (style, table, { symbolSet }) => {
    if (symbolSet === 's101') return applyS101SymbolSet(style);
    if (symbolSet === 'zavo') return applyHouseSymbolSet(style, table);
    return symbolSet === 'raster' ? applyRasterSymbolSet(style) : style;
  },
  (style, table, { safetyContour }) => applyEinkStyle(style, table, { safetyContour }),
  (style, _, { symbolScales, soundingsRule }) => ({
    ...style,
    layers: applySymbolScales(style.layers, symbolScales, soundingsRule),
  }),
];

/** The complete chart in one colour table. The same options always give the same layer ids. */
export function buildChartStyle(
  table: ColourTableName = 'DAY',
  options: ChartStyleOptions = {},
): ChartStyle {
  // Tiles that come by a single address hold the charts alone.
  const drawn =
    options.mode === 'mapbox' ? { ...options, land: false, relief: false, base: false } : options;
  const style = STYLE_PASSES.reduce(
    (reworked, pass) => pass(reworked, table, drawn),
    chartDocument(table, drawn),
  );
  style.metadata['zavo:layer-count'] = style.layers.length;
  return style;
}

function chartDocument(table: ColourTableName, options: ChartStyleOptions): ChartStyle {
  const { tileBaseUrl = DEFAULT_TILE_BASE_URL, symbolSet = 's52', chartMode } = options;
  const layers = assembleLayers(table, options);
  const title = `ZAVO ${STYLE_FAMILY_NAMES[symbolSet]} ${STYLE_TABLE_NAMES[table]}`;
  return {
    version: 8,
    name: chartMode ? `${title} — chart:${chartMode.band}` : title,
    metadata: {
      'zavo:s52-edition': '4.0',
      'zavo:symbol-set': symbolSet,
      'zavo:color-table': table,
      'zavo:generated-at': new Date().toISOString(),
      'zavo:layer-count': layers.length,
      'zavo:land': options.land === true,
      'zavo:relief': options.relief === true,
      'zavo:base': options.base === true,
      'zavo:render-mode': chartMode ? `chart:${chartMode.band}` : 'continuous',
      'zavo:description':
        'IHO S-52 portrayal rules for Electronic Navigational Charts (ENCs). Generated from the ZAVO atlas engine.',
    },
    sources: buildChartSources(options),
    ...(symbolSet !== 's101' && {
      sprite: `${tileBaseUrl}/v1/sprites/${symbolSet}-${table.toLowerCase()}`,
    }),
    glyphs: `${tileBaseUrl}/v1/glyphs/{fontstack}/{range}.pbf`,
    layers,
  };
}

/** For the time until the first chart style is built. */
export function buildBootStyle({
  glyphs,
  colorTable,
  resolveColor = resolveColourToken,
}: {
  glyphs: string;
  colorTable: ColourTableName;
  resolveColor?: (token: string, table: ColourTableName) => string;
}): StyleSpecification {
  return {
    version: 8,
    glyphs,
    sources: {},
    layers: [
      {
        id: 'zavo-boot-background',
        type: 'background',
        paint: { 'background-color': resolveColor('NODTA', colorTable) },
      },
    ],
  };
}
