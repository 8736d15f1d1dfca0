import { expect, it } from 'vitest';
import type { ChartFeature } from './feature-files.ts';
import { markLoneCells } from './lone-cells.ts';

function chart(cell: string, west: number): ChartFeature[] {
  const area = {
    type: 'Polygon' as const,
    coordinates: [
      [
        [west, 40],
        [west + 1, 40],
        [west + 1, 41],
        [west, 40],
      ],
    ],
  };
  const shore = { type: 'LineString' as const, coordinates: area.coordinates[0]! };
  return [
    { class: 'M_COVR', geometry: area, properties: { _cell_id: cell, CATCOV: 1 } },
    { class: 'LNDARE', geometry: area, properties: { _cell_id: cell } },
    { class: 'COALNE', geometry: shore, properties: { _cell_id: cell } },
    { class: 'RESARE', geometry: area, properties: { _cell_id: cell } },
  ];
}

it('marks the ground and the shore of a detailed chart that no overview covers', () => {
  const lone = chart('US4MD81M', -76);
  const covered = [...chart('ZV3WX10M', -71.5), ...chart('ZV5WX22M', -71)];
  const marked = markLoneCells([...lone, ...covered]);
  expect(marked.slice(0, 4).map(({ properties }) => properties)).toEqual([
    { _cell_id: 'US4MD81M', CATCOV: 1 },
    { _cell_id: 'US4MD81M', _terminal_fill: true },
    { _cell_id: 'US4MD81M', _terminal_shore: true },
    { _cell_id: 'US4MD81M' },
  ]);
  expect(marked.slice(4)).toEqual(covered);
});
