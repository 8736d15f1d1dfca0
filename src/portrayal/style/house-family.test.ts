import { expect, it } from 'vitest';
import { houseIconId, TINTED_HOUSE_ICONS } from '../artwork/house-icon-images.ts';
import { buildChartStyle } from './build-chart-style.ts';

it('tints every icon that has no colours of its own', () => {
  const tinted = [...TINTED_HOUSE_ICONS].map((name) => `"${houseIconId(name)}"`);
  const layers = buildChartStyle('NIGHT', { symbolSet: 'zavo' }).layers.filter((layer) => {
    const image = JSON.stringify((layer.type === 'symbol' && layer.layout?.['icon-image']) ?? '');
    return tinted.some((id) => image.includes(id));
  });
  expect(layers.length).toBeGreaterThan(8);
  const black = layers.filter((layer) => !layer.paint || !('icon-color' in layer.paint));
  expect(black.map(({ id }) => id)).toEqual([]);
});
