import type { FillLayerSpecification, LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { resolveColourToken } from '../catalogue/colours.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import {
  clampSafetyContour,
  depthAreaFill,
  opaqueSplitOf,
  splitOpaqueDepthAreas,
} from './depth-area-fill.ts';

const areas = [
  { feature: {}, contour: 10, shade: 'DEPIT' },
  { feature: { DRVAL1: 0, DRVAL2: 0 }, contour: 10, shade: 'DEPVS' },
  { feature: { DRVAL1: -2, DRVAL2: 1 }, contour: 10, shade: 'DEPVS' },
  { feature: { drval1: 5, drval2: 10 }, contour: 10, shade: 'DEPMS' },
  { feature: { DRVAL1: '5', DRVAL2: '10' }, contour: 10, shade: 'DEPMS' },
  { feature: { DRVAL1: 10 }, contour: 10, shade: 'DEPMD' },
  { feature: { DRVAL1: 2 }, contour: 2, shade: 'DEPMD' },
  { feature: { DRVAL1: 18 }, contour: 30, shade: 'DEPMS' },
  { feature: { DRVAL1: 18.2 }, contour: 10, shade: 'DEPDW' },
];

it.each(areas)('shades $feature at the safety contour $contour in $shade', (area) => {
  const fill = depthAreaFill('DUSK', area.contour);
  expect(evaluate(fill, area.feature)).toBe(resolveColourToken(area.shade, 'DUSK'));
});

it.each([
  [5, 5],
  [1, 2],
  [25, 18.2],
  [Number.NaN, 10],
  [null, 10],
  ['5', 10],
])('takes the safety contour %s as %s m', (metres, clamped) => {
  expect(clampSafetyContour(metres)).toBe(clamped);
});

describe('the opaque split', () => {
  const layer: FillLayerSpecification = {
    id: 's52-DEPARE-fill-band3',
    type: 'fill',
    source: 'chart',
    filter: ['all', ['has', 'DRVAL1']],
    paint: { 'fill-color': depthAreaFill() },
    metadata: { 's52:objectClass': 'DEPARE' },
  };

  it('draws deep water first and then the bands, the shallowest last', () => {
    const layers = splitOpaqueDepthAreas([layer]);
    expect(layers.map(({ id }) => id)).toEqual([
      's52-DEPARE-fill-band3',
      'zavo-depmd-of-s52-DEPARE-fill-b3',
      'zavo-depms-of-s52-DEPARE-fill-b3',
      'zavo-depvs-of-s52-DEPARE-fill-b3',
      'zavo-depit-of-s52-DEPARE-fill-b3',
    ]);
    expect(layers.map(opaqueSplitOf)).toEqual([null, ...Array(4).fill(layer.id)]);
  });

  it('paints every depth area in the colour that the whole fill gave it', () => {
    const layers = splitOpaqueDepthAreas([{ ...layer, filter: undefined }]) as (typeof layer)[];
    for (const { feature } of areas) {
      const drawn = layers.filter(({ filter = true }) => evaluate(filter, feature));
      expect(drawn.length).toBeLessThanOrEqual(2);
      expect(drawn.at(-1)?.paint?.['fill-color']).toBe(evaluate(depthAreaFill(), feature));
    }
  });

  it('leaves every other layer as it is', () => {
    const others: LayerSpecification[] = [
      { ...layer, paint: { ...layer.paint, 'fill-opacity': 0.5 } },
      { ...layer, paint: { ...layer.paint, 'fill-pattern': 'AP:DIAMOND1' } },
      { ...layer, paint: { 'fill-color': '#ffffff' } },
      { ...layer, metadata: { 's52:objectClass': 'DRGARE' } },
      { id: 'ground', type: 'background' },
    ];
    expect(splitOpaqueDepthAreas(others)).toEqual(others);
  });
});
