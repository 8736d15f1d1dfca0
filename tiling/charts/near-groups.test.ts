import { expect, it } from 'vitest';
import type { ChartFeature } from '../feature-files.ts';
import { groupNear } from './near-groups.ts';

it('keeps the order of all features in a group whose ends were found before its middle', () => {
  const pieces = [0, 3, 1, 2].map(
    (lon): ChartFeature => ({
      class: 'BRIDGE',
      geometry: { type: 'Point', coordinates: [lon, 0] },
      properties: {},
    }),
  );
  expect(groupNear(pieces, () => 'bridge', 1)).toEqual([pieces]);
});
