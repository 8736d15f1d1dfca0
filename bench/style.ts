import { SPRITE_SVGS, spriteSvg } from '../src/portrayal/artwork/sprites.ts';
import { buildChartStyle } from '../src/portrayal/style/build-chart-style.ts';
import type { ChartStyleOptions } from '../src/portrayal/style/chart-style.ts';
import { type Figure, medianMs } from './measure.ts';

const EVERYTHING: ChartStyleOptions = {
  land: true,
  relief: true,
  base: true,
};
const HARBOR: ChartStyleOptions = { chartMode: { band: 'Harbor' } };

/** What the canvas builds before it shows a chart. */
const AT_START: readonly ChartStyleOptions[] = [
  EVERYTHING,
  {},
  EVERYTHING,
  HARBOR,
  { ...EVERYTHING, ...HARBOR },
];

export default async function measureStyle(): Promise<Figure[]> {
  const { layers, ...document } = buildChartStyle('DAY', EVERYTHING);
  const aliveAt = (zoom: number) =>
    layers.filter(({ minzoom = 0, maxzoom = 24 }) => zoom >= minzoom && zoom < maxzoom).length;
  return [
    {
      name: 'Build one chart style',
      value: await medianMs(() => buildChartStyle('DAY', EVERYTHING), 25),
      unit: 'ms',
    },
    {
      name: 'Build the five styles of a start',
      value: await medianMs(() => AT_START.map((options) => buildChartStyle('DAY', options)), 25),
      unit: 'ms',
    },
    {
      name: 'One chart style as JSON',
      value: JSON.stringify({ ...document, layers }).length / 1024,
      unit: 'KiB',
    },
    { name: 'Layers of a chart style', value: layers.length, unit: 'layers' },
    ...[6, 10, 13, 16].map((zoom) => ({
      name: `Layers alive at zoom ${zoom}`,
      value: aliveAt(zoom),
      unit: 'layers',
    })),
    {
      name: 'Colour all images for one table',
      value: await medianMs(() => Object.keys(SPRITE_SVGS).map((id) => spriteSvg(id, 'NIGHT'))),
      unit: 'ms',
    },
  ];
}
