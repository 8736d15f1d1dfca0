import { expect, it } from 'vitest';
import { ringOfTile } from './tile-box.ts';
import { shareOfTile } from './tile-share.ts';

const PLACE = { z: 4, x: 5, y: 6 };
const inner = ringOfTile({ z: 5, x: 10, y: 12 });
const around = ringOfTile({ z: 3, x: 2, y: 3 });
const [northWest, northEast, southEast] = ringOfTile(PLACE);

it('lies where the tile service cuts its tiles', () => {
  expect(northWest).toEqual([-67.5, expect.closeTo(40.9799, 4)]);
  expect(southEast).toEqual([-45, expect.closeTo(21.943, 4)]);
});

it.each([
  { area: 'one around it', polygon: [around], share: 1 },
  { area: 'a quarter', polygon: [inner], share: 0.25 },
  { area: 'one with a quarter missing', polygon: [around, inner], share: 0.75 },
  {
    area: 'a half cut along the diagonal',
    polygon: [[northWest!, northEast!, southEast!, northWest!]],
    share: 0.5,
  },
  { area: 'one beside it', polygon: [ringOfTile({ z: 4, x: 6, y: 6 })], share: 0 },
])('is covered to $share by $area', ({ polygon, share }) => {
  expect(shareOfTile(polygon, PLACE)).toBeCloseTo(share, 9);
});
