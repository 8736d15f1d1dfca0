/*
 * Checks the land and world layers by evaluating their filters and properties for sample features,
 * mostly without drawing a map. One set of land layers, built with relief, serves most of the
 * tests, while those about palettes or inland water build their own. The expected numbers follow
 * from the constants and zoom stops of the builders, so a change there has to be carried over
 * here.
 */
import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { expect, it } from 'vitest';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { LAND_PALETTES } from './land-palettes.ts';
import { draws, propertyOf } from './layers.fixture.ts';
import {
  buildInlandWaterLayers,
  buildLandLayers,
  buildWorldBaseLayers,
  isLandOverlayLayer,
} from './world-land.ts';

/**
 * Relief is on so that the hillshade layer, left out by default, is checked too.
 */
const land = buildLandLayers({ relief: true });
const layerOf = (id: string) => {
  const layer = land.find((candidate) => candidate.id === id);
  if (!layer) throw new Error(`no layer ${id}`);
  return layer;
};

it('takes the colours of the day for a table that it does not know', () => {
  // The cast gets a name past the type checker that the palettes have no entry for.
  const palette = 'RED' as ColourTableName;
  expect(buildWorldBaseLayers({ palette })).toEqual(buildWorldBaseLayers());
  expect(buildInlandWaterLayers({ palette })).toEqual(buildInlandWaterLayers());
  expect(buildLandLayers({ palette })).toEqual(buildLandLayers());
});

it.each(Object.keys(LAND_PALETTES) as ColourTableName[])(
  'shows no edge of a chart on land: %s',
  (palette) => {
    // Lower case makes two spellings of one hex colour equal.
    const colourOf = (layers: LayerSpecification[], id: string) =>
      String(
        propertyOf(
          layers.find((layer) => layer.id === id),
          'fill-color',
        ),
      ).toLowerCase();
    expect(colourOf(buildWorldBaseLayers({ palette }), 'zavobase-jurisdiction')).toBe(
      colourOf(buildLandLayers({ palette }), 'zerevore-base'),
    );
  },
);

it('draws only roads and towns of the land above zoom 11', () => {
  // A layer without minzoom counts as starting at 0, so it would show up in this list.
  const seen = land.filter(({ minzoom = 0 }) => minzoom <= 10).map(({ id }) => id);
  expect(seen).toEqual([
    'zerevore-road',
    'zerevore-city-major',
    'zerevore-town-port',
    'zerevore-town',
  ]);
});

// Cities and ports ignore min_z: the port with min_z 14 is still named at zoom 12. The last town
// has no prank, which counts as 0, and its min_z of 13 keeps it out of the plain town layer.
it.each([
  { town: { prank: 12, min_z: 10 }, drawnBy: ['zerevore-city-major'] },
  { town: { prank: 12, enc_dup: true }, drawnBy: ['zerevore-city-major'] },
  { town: { prank: 5, enc_dup: true, min_z: 14 }, drawnBy: ['zerevore-town-port'] },
  { town: { prank: 5, min_z: 10 }, drawnBy: ['zerevore-town'] },
  { town: { min_z: 13 }, drawnBy: [] },
])('the town $town is named by $drawnBy at zoom 12', ({ town, drawnBy }) => {
  // The hillshade layer has no source-layer, hence the check before reading it.
  const towns = land.filter(
    (layer) => 'source-layer' in layer && /town/.test(`${layer['source-layer']}`),
  );
  expect(towns.filter((layer) => draws(layer, town)).map(({ id }) => id)).toEqual(drawnBy);
});

it('names summits of 40 m and more, with their height below', () => {
  const summit = layerOf('zerevore-summit');
  expect(draws(summit, { peak_m: 39 })).toBe(false);
  expect(draws(summit, { peak_m: 40 })).toBe(true);
  expect(String(propertyOf(summit, 'text-field', { name: 'Bald Hill', peak_m: 40 }))).toBe(
    'Bald Hill\n40 m',
  );
});

it('sizes and spaces cities by their rank, and sets names beside their place', () => {
  const city = layerOf('zerevore-city-major');
  // At zoom 13 rank 14 gives 13 + 0.5 × 14 = 20; at zoom 9 a missing rank counts as 10 and gives
  // 10 + 0.4 × 10 = 14.
  expect(propertyOf(city, 'text-size', { prank: 14 }, 13)).toBe(20);
  expect(propertyOf(city, 'text-size', {}, 9)).toBe(14);
  expect(String(propertyOf(city, 'text-field', { name: 'Port Alder', upcase: true }))).toBe(
    'PORT ALDER',
  );
  expect(propertyOf(city, 'text-offset', { anchor: 'bottom' })).toEqual([0, -0.75]);
  expect(propertyOf(city, 'text-anchor', {})).toBe('top');
});

it('fades the coast out over 40 pixels on each side', () => {
  const rings = land.filter(({ id }) => id.startsWith('zerevore-fade-'));
  const paints = rings.map((ring) =>
    ['line-width', 'line-gap-width', 'line-opacity'].map((name) => propertyOf(ring, name)),
  );
  expect(paints).toHaveLength(16);
  // Rings are 2.5 pixels wide on each side. The middle of the first lies 1.25 pixels from the
  // coast, so its opacity is 0.16 × (1 − 1.25 / 40) = 0.155.
  expect(paints[0]).toEqual([5, undefined, expect.closeTo(0.155)]);
  expect(paints[1]).toEqual([2.5, 5, expect.closeTo(0.145)]);
  expect(paints[15]).toEqual([2.5, 75, expect.closeTo(0.005)]);
});

it('hands inland water over from coarse to detailed shapes at zoom 9', () => {
  // Only fills are compared, because the shore lines and labels have source layers and zooms of
  // their own.
  const seen = (feature: Record<string, unknown>, zoom: number) =>
    buildInlandWaterLayers()
      .filter((layer) => layer.type === 'fill' && draws(layer, feature, zoom))
      .map(({ id }) => id);
  expect(seen({}, 8)).toEqual(['zavobase-inland-water', 'zavobase-inland-hatch']);
  expect(seen({}, 9)).toEqual([]);
  expect(seen({ kind: 'lake' }, 8)).toEqual([]);
  expect(seen({ kind: 'lake' }, 9)).toEqual([
    'zavobase-inland-water-detail',
    'zavobase-inland-hatch-detail',
  ]);
});

it('knows what lies on the ground of the land', () => {
  const overlays = [...buildWorldBaseLayers(), ...land].filter(isLandOverlayLayer);
  // The first land layer is the ground itself and no overlay; the layers of the world base must
  // not appear at all.
  expect(overlays).toEqual(land.slice(1));
});
