import type { QueryRenderedFeaturesOptions, Map as RendererMap } from 'maplibre-gl';
import { expect, it } from 'vitest';
import { buildChartStyle } from '../../portrayal/style/build-chart-style.ts';
import { clearanceTest } from './covered-clearance.ts';

/** A map with the chart's own layers, on which some of them have written something at 100, 100. */
function chartWith(...written: string[]): RendererMap {
  const layers = new Map(buildChartStyle('DAY').layers.map((layer) => [layer.id, layer]));
  const map = {
    getLayersOrder: () => [...layers.keys()],
    getLayer: (id: string) => layers.get(id),
    queryRenderedFeatures: (
      [[west, north], [east, south]]: [[number, number], [number, number]],
      options: QueryRenderedFeaturesOptions,
    ) => {
      const isThere = west <= 100 && east >= 100 && north <= 100 && south >= 100;
      return written.filter((id) => isThere && [...(options.layers ?? [])].includes(id));
    },
  };
  return map as unknown as RendererMap;
}

it.each([
  { written: 'zavo-bridge-note-label', covers: true },
  { written: 'zavo-bridge-note-label-afar', covers: true },
  { written: 's52-CBLOHD-label', covers: true },
  { written: 's52-SOUNDG-label', covers: false },
])('$written under a marina: $covers', ({ written, covers }) => {
  const isCovered = clearanceTest(chartWith(written));
  expect([isCovered({ x: 110, y: 95 }), isCovered({ x: 130, y: 100 })]).toEqual([covers, false]);
});
