import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { readTileJsonNotice } from '../../site/tiles/tile-notice.ts';
import { BASEMAP_BUNDLE_CREDIT } from './basemap-bundle.ts';
import { basemapLayersInUse, chartDataCredits } from './tile-credits.ts';
import { BASE_CREDIT, DEFAULT_TILE_BASE_URL, LAND_CREDIT, RELIEF_CREDIT } from './tile-sets.ts';
import { buildChartSources, type ChartSourceOptions } from './tile-sources.ts';

describe('buildChartSources', () => {
  it('draws from the default region alone, without a query, when nothing is asked', () => {
    expect(buildChartSources()).toEqual({
      NOAA_ENC: {
        type: 'vector',
        tiles: [`${DEFAULT_TILE_BASE_URL}/v1/tiles/NOAA_ENC/{z}/{x}/{y}.mvt`],
        minzoom: 0,
        maxzoom: 14,
      },
    });
  });

  it('adds the other sets in drawing order as sources that the renderer accepts', () => {
    const sources = buildChartSources({ land: true, base: true, relief: true });
    expect(Object.keys(sources)).toEqual(['NOAA_ENC', 'ZAVO_LAND', 'ZAVO_BASE', 'ZAVO_RELIEF']);
    expect(validateStyleMin({ version: 8, sources, layers: [] })).toEqual([]);
    expect(sources.ZAVO_BASE).toMatchObject({
      maxzoom: 11,
      sparse: true,
      attribution: BASE_CREDIT,
    });
    expect(sources.ZAVO_RELIEF).toMatchObject({
      type: 'raster-dem',
      tiles: [`${DEFAULT_TILE_BASE_URL}/v1/tiles/ZAVO_RELIEF/{z}/{x}/{y}.png`],
      minzoom: 9,
      maxzoom: 13,
      encoding: 'terrarium',
      tileSize: 512,
    });
    expect(Object.keys(buildChartSources({ relief: true }))).toEqual(['NOAA_ENC', 'ZAVO_RELIEF']);
  });

  it.each<[string, ChartSourceOptions, string]>([
    ['trimmed', { buildTag: ' b7 ' }, '?v=b7'],
    ['encoded', { buildTag: 'a b&c' }, '?v=a%20b%26c'],
    ['left out when blank', { buildTag: '  ' }, ''],
    ['taken from the table first', { buildTag: 'old', buildTags: { NOAA_ENC: 'new' } }, '?v=new'],
    ['left out when the table says none', { buildTag: 'old', buildTags: { NOAA_ENC: '' } }, ''],
    ['its own when the table is silent', { buildTag: 'b', buildTags: { ZAVO_LAND: 'l' } }, '?v=b'],
  ])('has the build tag %s', (_, options, query) => {
    const tiles = `https://t.example/v1/tiles/NOAA_ENC/{z}/{x}/{y}.mvt${query}`;
    const sources = buildChartSources({ ...options, tileBaseUrl: 'https://t.example//' });
    expect(sources.NOAA_ENC).toMatchObject({ tiles: [tiles] });
  });

  it("never pins another set to the region's build", () => {
    const sources = buildChartSources({ buildTag: 'b', land: true, base: true, relief: true });
    const { NOAA_ENC, ...others } = sources;
    expect(JSON.stringify(NOAA_ENC)).toContain('?v=b');
    expect(JSON.stringify(others)).not.toContain('?v=');
  });

  it('names only the hosted region in mapbox mode', () => {
    const options = { mode: 'mapbox', region: 'UKHO_ENC', land: true, buildTag: 'b' } as const;
    expect(buildChartSources(options)).toEqual({
      UKHO_ENC: { type: 'vector', url: 'mapbox://zavo.ukho_enc' },
    });
  });
});

describe('chartDataCredits', () => {
  const none = { base: false, land: false, relief: false };
  it.each([
    [none, null],
    [{ ...none, base: true, land: true }, BASE_CREDIT],
    [
      { ...none, base: true, baseEmbedded: true, land: true },
      `${BASEMAP_BUNDLE_CREDIT} · ${LAND_CREDIT}`,
    ],
    [{ ...none, land: true, relief: true }, `${LAND_CREDIT} · ${RELIEF_CREDIT}`],
  ])('credits %o', (layers, credits) => {
    expect(chartDataCredits(layers)).toBe(credits);
  });

  it('owes nothing for relief while the land under it is off, nor for a refused world', () => {
    const switches = { landOn: false, reliefOn: true, reliefOffered: true };
    const layers = basemapLayersInUse({ ...switches, baseOn: true, baseOffered: false });
    expect(chartDataCredits(layers)).toBeNull();
  });
});

describe('readTileJsonNotice', () => {
  it.each([
    [
      { attribution: '  ', disclaimer: ' Not official. ', build_tag: '' },
      { disclaimer: ' Not official. ', buildTag: '' },
    ],
    [{ attribution: 'NOAA', disclaimer: 3, build_tag: 7 }, { attribution: 'NOAA' }],
    [null, {}],
    ['NOAA', {}],
    [[{ attribution: 'NOAA' }], {}],
  ])('reads %o', (json, notice) => {
    expect(readTileJsonNotice(json)).toEqual(notice);
  });
});
