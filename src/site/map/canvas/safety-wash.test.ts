import { featureFilter } from '@maplibre/maplibre-gl-style-spec';
import type { LayerSpecification } from 'maplibre-gl';
import { expect, it } from 'vitest';
import { buildChartStyle } from '../../../portrayal/style/build-chart-style.ts';
import { prepareLayerList } from './layer-list.ts';
import { insertSafetyWash, tintedBelowM } from './safety-wash.ts';

it.each([
  { enabled: true, basis: { meters: 3.2 }, below: 3.2 },
  { enabled: false, basis: { meters: 3.2 }, below: null },
  { enabled: true, basis: null, below: null },
  { enabled: true, basis: { meters: Number.NaN }, below: null },
])('tints below $below m for $enabled and $basis', ({ below, ...wash }) => {
  expect(tintedBelowM(wash)).toBe(below);
});

it.each([{}, { land: true }, { land: true, base: true }])(
  'tints what is shallower than the boat whatever its layers are called, %o',
  (sets) => {
    const layers = buildChartStyle('NIGHT', sets).layers.map((layer, index) => ({
      ...layer,
      id: `layer ${index}`,
    }));
    const washed = insertSafetyWash(prepareLayerList(layers), 3.2, 'NIGHT');
    const drawn = (properties: Record<string, unknown>, objectClass = 'DEPARE') =>
      washed.filter(
        (layer) =>
          layer.type === 'fill' &&
          layer['source-layer'] === objectClass &&
          featureFilter(layer.filter, 'filter').filter(
            { zoom: 13 },
            { type: 3, properties: { _cell_id: 'US5XX', ...properties } },
          ),
      );
    const isWash = ({ id }: LayerSpecification) => id.startsWith('zavo-safety-wash-');
    // On top of the depth colours, or they would cover it again.
    expect(drawn({}).at(-1)).toMatchObject({
      id: expect.stringMatching(/^zavo-safety-wash/),
      paint: { 'fill-color': '#FF6B4D', 'fill-opacity': 0.4 },
    });
    expect(drawn({ DRVAL1: 3.1 }).some(isWash)).toBe(true);
    expect(drawn({ DRVAL1: 3.2 }).some(isWash)).toBe(false);
    expect(drawn({ VALSOU: 1.8 }, 'OBSTRN').some(isWash)).toBe(true);
    expect(drawn({ VALSOU: 4.5 }, 'OBSTRN').some(isWash)).toBe(false);
    expect(drawn({ CATOBS: 6 }, 'OBSTRN').some(isWash)).toBe(true);
    // No good to anchor on, and safe to pass over.
    expect(drawn({ CATOBS: 7 }, 'OBSTRN').some(isWash)).toBe(false);
    expect(drawn({ CATWRK: 1 }, 'WRECKS').some(isWash)).toBe(false);
  },
);
