import type { LayerSpecification } from 'maplibre-gl';
import { expect, it } from 'vitest';
import { buildChartStyle } from '../../../portrayal/style/build-chart-style.ts';
import { prepareLayerList } from './layer-list.ts';

/** How strong the coast's fade is at a distance, as the renderer draws blurred lines with a gap. */
function fadeAt(layers: readonly LayerSpecification[], distancePx: number): number {
  return layers.reduce((sum, { id, type, paint = {} }) => {
    if (type !== 'line' || !id.startsWith('zerevore-fade-')) return sum;
    const read = (name: string) => Number(Reflect.get(paint, name) ?? 0);
    const [gap, width, blur] = [read('line-gap-width') / 2, read('line-width'), read('line-blur')];
    const outer = gap > 0 ? gap + width : width / 2;
    const soft = Math.max(blur, 0.001);
    const inward = gap > 0 ? (distancePx - (gap - soft)) / soft : 1;
    const share = Math.min(1, Math.max(0, Math.min(inward, (outer - distancePx) / soft)));
    return sum + share * read('line-opacity');
  }, 0);
}

it('lets the coast fade as the style says, with fewer lines', () => {
  const { layers } = buildChartStyle('DAY', { land: true, base: true });
  const prepared = prepareLayerList(layers);
  for (const distancePx of [0.5, 4, 9, 11, 18, 22, 33, 39]) {
    const wanted = fadeAt(layers, distancePx);
    expect(wanted).toBeGreaterThan(0);
    expect(Math.abs(fadeAt(prepared, distancePx) - wanted), `${distancePx} px`).toBeLessThan(0.006);
  }
  expect(fadeAt(prepared, 41)).toBe(0);
  // A wide line overlaps itself where the coast bends, and shows rays where it is strong.
  const innermost = prepared.find(({ id }) => id === 'zerevore-fade-0');
  expect(innermost?.paint).toMatchObject({ 'line-width': 20 });
});
