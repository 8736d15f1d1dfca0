import {
  type LayerSpecification,
  type StyleSpecification,
  validateStyleMin,
} from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { layerFaults } from '../layers/layers.fixture.ts';
import { applyBasemapBundle } from './basemap-bundle-style.ts';
import { buildBootStyle, buildChartStyle } from './build-chart-style.ts';
import type { ChartStyleOptions } from './chart-style.ts';

const EVERYTHING: ChartStyleOptions = {
  land: true,
  relief: true,
  base: true,
};
const HARBOR: ChartStyleOptions = {
  ...EVERYTHING,
  chartMode: { band: 'Harbor', lockedBounds: { sw: [-71.1, 42.3], ne: [-71, 42.4] } },
};
const SCALED: ChartStyleOptions = {
  ...EVERYTHING,
  depthUnits: 'feet',
  symbolScales: { depthNumbers: 150, landLabels: 70, waterLabels: 120, chartIcons: 200 },
};

const idsOf = (style: StyleSpecification) => style.layers.map(({ id }) => id);

/** Stands for a layer before another; both have to be there. */
function isBelow(ids: readonly string[], lower: string, upper: string): boolean {
  expect(ids).toEqual(expect.arrayContaining([lower, upper]));
  return ids.indexOf(lower) < ids.indexOf(upper);
}

it('speaks the language of the renderer in every table, family and mode', () => {
  const tables = ['DAY', 'DUSK', 'NIGHT', 'EINK_COLOR', 'EINK_MONO', 'EINK_NIGHT'] as const;
  const families: ChartStyleOptions[] = [
    {},
    EVERYTHING,
    { ...EVERYTHING, symbolSet: 'zavo' },
    { ...EVERYTHING, symbolSet: 's101' },
    { ...EVERYTHING, symbolSet: 'raster' },
  ];
  const variants: [ColourTableName, ChartStyleOptions][] = [
    ...tables.flatMap((table) =>
      families.map((options): [ColourTableName, ChartStyleOptions] => [table, options]),
    ),
    ['DAY', HARBOR],
    ['DAY', SCALED],
    ['NIGHT', { ...EVERYTHING, bandFan: 'legacy', labels: 'placename' }],
  ];
  /** Most layers are alike in many styles: each kind is checked once. */
  const kinds = new Map<string, LayerSpecification>();
  for (const [table, options] of variants) {
    const style = buildChartStyle(table, options);
    expect(validateStyleMin({ ...style, layers: [] })).toEqual([]);
    expect(new Set(idsOf(style)).size).toBe(style.layers.length);
    expect(style.metadata['zavo:layer-count']).toBe(style.layers.length);
    for (const layer of style.layers) {
      kinds.set(JSON.stringify({ ...layer, id: '', metadata: {} }), layer);
    }
  }
  const checked = [...kinds.values()].map((layer, i) => ({ ...layer, id: `${layer.id} ${i}` }));
  expect(layerFaults(checked)).toEqual([]);
});

describe('the document', () => {
  it('says what it is', () => {
    const style = buildChartStyle();
    expect(style.name).toBe('ZAVO S-52 DAY_BRIGHT');
    expect(style.sprite).toMatch(/\/v1\/sprites\/s52-day$/);
    expect(Object.keys(style.sources)).toEqual(['NOAA_ENC']);
    expect(style.metadata).toMatchObject({
      'zavo:symbol-set': 's52',
      'zavo:render-mode': 'continuous',
      'zavo:land': false,
    });
    const harbor = buildChartStyle('NIGHT', { ...HARBOR, symbolSet: 's101' });
    expect(harbor.name).toBe('ZAVO S-101 NIGHT — chart:Harbor');
    expect(harbor).not.toHaveProperty('sprite');
    expect(harbor.metadata['zavo:render-mode']).toBe('chart:Harbor');
  });

  it('names no source that a single address cannot give', () => {
    const { sources, layers } = buildChartStyle('DAY', { ...EVERYTHING, mode: 'mapbox' });
    expect(Object.keys(sources)).toEqual(['NOAA_ENC']);
    const used = layers.flatMap((layer) => ('source' in layer ? layer.source : []));
    expect([...new Set(used)]).toEqual(['NOAA_ENC']);
  });

  it('starts with a plain ground', () => {
    const style = buildBootStyle({
      glyphs: 'https://tiles.test/{fontstack}/{range}.pbf',
      colorTable: 'NIGHT',
    });
    expect(validateStyleMin(style)).toEqual([]);
    expect(idsOf(style)).toEqual(['zavo-boot-background']);
  });
});

describe('what lies over what', () => {
  it('stacks charted areas by scale under the land tiles, and water over them again', () => {
    const ids = idsOf(buildChartStyle('DAY', EVERYTHING));
    expect(ids[0]).toBe('zavo-background');
    for (const [lower, upper] of [
      ['zavobase-nocoverage', 's52-coverage-ground'],
      ['s52-coverage-ground', 'zavobase-jurisdiction'],
      ['zavobase-jurisdiction', 's52-SEAARE-fill-band1'],
      ['s52-DEPARE-fill-band3', 's52-LNDARE-fill-band3'],
      ['s52-LNDARE-fill-band3', 's52-LAKARE-fill-band3'],
      ['s52-LAKARE-fill-band3', 's52-DEPARE-fill-band4'],
      ['s52-LAKARE-fill-band6', 'zerevore-base'],
      ['zerevore-base', 's52-DEPARE-fill-band1-overpair'],
      ['s52-COALNE-line-band6-overpair-terminal', 'zerevore-cover'],
      ['zerevore-road', 'zavobase-inland-water'],
      ['zavobase-inland-water', 's52-DEPCNT-line-band1'],
      ['s52-BOYLAT-symbol-band1', 's52-BOYLAT-symbol-band5'],
      ['s52-LIGHTS-sector-leg-2', 's52-BOYLAT-symbol-band1'],
      ['s52-SOUNDG-label', 's52-BOYLAT-symbol-band1'],
      ['s52-BOYLAT-symbol-band6', 's52-LIGHTS-symbol-band1'],
      ['s52-PILPNT-symbol-band6', 's52-BCNLAT-symbol-band1'],
      ['s52-LIGHTS-symbol-band6', 's52-BOYLAT-label'],
      ['s52-SEAARE-label-cell1-notdom', 's52-SOUNDG-label'],
      ['s52-SOUNDG-label', 's52-LIGHTS-label'],
      // What lies higher is placed first.
      ['zavo-foul-depth-OBSTRN', 's52-SOUNDG-label'],
      ['zavo-dredged-depth', 'zavo-dredge-note-label'],
      ['s52-LIGHTS-label', 'zavo-room-OBSTRN'],
      ['zavo-room-OBSTRN', 's52-WRECKS-label'],
      ['s52-WRECKS-label', 'zavo-room-BOYLAT'],
      ['zavo-room-BOYLAT', 's52-CBLOHD-label'],
    ] as const) {
      expect([lower, upper, isBelow(ids, lower, upper)]).toEqual([lower, upper, true]);
    }
    expect(ids.at(-1)).toBe('zerevore-city-major');
    expect(ids).not.toContain('s52-LNDARE-fill-band3-overpair');
    expect(ids).toContain('s52-LNDARE-fill-band4-overpair');
  });

  it('paints nothing again without the world under the land', () => {
    const ids = idsOf(buildChartStyle('DAY', { land: true }));
    expect(isBelow(ids, 's52-LAKARE-fill-band6', 'zerevore-base')).toBe(true);
    expect(ids.filter((id) => id.includes('-overpair'))).toEqual([]);
  });

  it('lifts the names of great waters and of land close by', () => {
    const ids = idsOf(buildChartStyle());
    expect(isBelow(ids, 's52-SOUNDG-label', 's52-SEAARE-label-cell3-notdom-major')).toBe(true);
    expect(isBelow(ids, 's52-LNDARE-label-cell3-notdom-major', 's52-BOYLAT-label')).toBe(true);
    const placeNames = idsOf(buildChartStyle('DAY', { labels: 'placename' }));
    expect(placeNames.filter((id) => /-cell\d|-major$/.test(id))).toEqual([]);
  });
});

it('takes the world from the archive on board, once or twice', () => {
  const style = buildChartStyle('DAY', EVERYTHING);
  const bundle = { tiles: 'basemap://world/{z}/{x}/{y}' };
  const once = structuredClone(applyBasemapBundle(style, bundle));
  const world = once.layers.filter((layer) => 'source' in layer && layer.source === 'ZAVO_BASE');
  expect(world.map(({ id }) => id)).toEqual([
    'zavobase-earth',
    'zavobase-water',
    'zavobase-boundary',
    'zavobase-country-boundary',
  ]);
  expect(once.sources.ZAVO_BASE).toMatchObject({ tiles: [bundle.tiles], maxzoom: 6 });
  expect(idsOf(once)).toContain('zavobase-ocean');
  expect(applyBasemapBundle(style, bundle)).toEqual(once);
});
