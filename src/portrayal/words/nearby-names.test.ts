import type { Geometry } from 'geojson';
import { expect, it } from 'vitest';
import { findNearbyName } from './nearby-names.ts';

const HERE = [-76.5, 39] as const;

const point = (east: number, north: number): Geometry => ({
  type: 'Point',
  coordinates: [HERE[0] + east, HERE[1] + north],
});
const named = (OBJNAM: unknown, geometry: Geometry, LNAM_REFS?: string) => ({
  properties: { OBJNAM, LNAM_REFS },
  geometry,
});

const pier: Geometry = {
  type: 'LineString',
  coordinates: [
    [0, 0],
    [1, 1],
  ],
};
const buoy = named('Buoy 4', point(0.004, 0.004));
const tower = named('Tower', point(0.002, 0));

it.each<[string, Record<string, ReturnType<typeof named>[]>, string | null]>([
  ['a point within the square around', { BOYLAT: [buoy] }, 'Buoy 4'],
  ['the nearest of several', { LNDMRK: [tower], BOYLAT: [buoy] }, 'Tower'],
  ['nothing beyond the square', { BOYLAT: [named('Far', point(0, 0.006))] }, null],
  ['nothing without a name', { LNDMRK: [named('', point(0, 0)), named(7, point(0, 0))] }, null],
  ['nothing of the class that was clicked', { BCNLAT: [named('Self', point(0, 0))] }, null],
  [
    'the structure that refers to the aid, wherever it is',
    { LNDMRK: [tower], SLCONS: [named('Pier', pier, '["us 1","us 2"]')] },
    'Pier',
  ],
])('lends the name of %s', (_, features, name) => {
  const query = (objectClass: string) => {
    if (objectClass === 'PILPNT') throw new Error('no such layer');
    return features[objectClass] ?? [];
  };
  const options = { excludeLayer: 'BCNLAT', clickedLnam: ' US 2 ' };
  expect(findNearbyName(query, HERE, options)?.objnam ?? null).toBe(name);
});
