import { expect, it } from 'vitest';
import { destinationPoint, type Position } from '../../../lib/geodesy.ts';
import { waterAreaLine } from '../words/place-words.ts';
import { type ChartedArea, namePlaceFromAreas } from './name-place.ts';
import { placeNeedsRead, rememberedPlace } from './place-memory.ts';

const BOAT: Position = { latitude: 60, longitude: 179.999 };

/** A square, its sides in metres, whose south-west corner lies so far from the boat. */
function area(name: string, side: number, more: Partial<ChartedArea> & { away?: number } = {}) {
  const { away = -side / 2, layer = 'SEAARE', properties = {} } = more;
  const corner = (east: number, north: number) => {
    const at = destinationPoint(destinationPoint(BOAT, 90, away + east), 0, away + north);
    return [at.longitude, at.latitude];
  };
  const ring = [corner(0, 0), corner(side, 0), corner(side, side), corner(0, side), corner(0, 0)];
  return {
    layer,
    properties: { OBJNAM: name, ...properties },
    geometry: { type: 'Polygon' as const, coordinates: [ring] },
  };
}

const OUTER_BAY = area('Outer Bay', 9000);
const AWAY = 1500 / Math.SQRT2;

it.each([
  { areas: [OUTER_BAY, area('Main Channel', 400, { layer: 'FAIRWY' })], line: 'MAIN CHANNEL' },
  { areas: [area('Island', 500, { layer: 'LNDARE' }), area('Sound', 500)], line: 'SOUND' },
  { areas: [area('West Sound', 500), area('East Sound', 500)], line: 'EAST SOUND' },
  { areas: [area(' ', 500), OUTER_BAY], line: 'OUTER BAY' },
  { areas: [area('Outer Bay', 900, { away: AWAY })], line: 'NEAR OUTER BAY · 0.81 NM @ 045°T' },
  { areas: [area('Outer Bay', 900, { away: 1800 })], line: null },
  { areas: [], line: null },
])('the water is called $line', ({ areas, line }) => {
  expect(waterAreaLine(namePlaceFromAreas(areas, BOAT, true), 'metric')).toBe(line);
});

it('pieces of one area in several tiles are one', () => {
  const properties = { LNAM: '0226' };
  const pieces = [area('Bay', 500, { properties }), area('Bay', 9000, { away: 600, properties })];
  const place = namePlaceFromAreas([...pieces, area('Sound', 3000)], BOAT, true);
  expect(place).toMatchObject({ kind: 'inside', place: { name: 'Sound' } });
});

it('has no name where there is no chart', () => {
  expect(namePlaceFromAreas([area('Outer Bay', 900, { away: 100 })], BOAT, false)).toEqual({
    kind: 'noTile',
  });
  expect(namePlaceFromAreas([OUTER_BAY], BOAT, false).kind).toBe('inside');
});

it('asks the chart again only when the answer may be another', () => {
  const named = {
    place: namePlaceFromAreas([OUTER_BAY], BOAT, true),
    at: BOAT,
    zoom: 11.2,
    readAt: 0,
  };
  const moved = (metres: number) => destinationPoint(BOAT, 90, metres);
  expect(placeNeedsRead(named, moved(24), 9, 3_600_000)).toBe(false);
  expect(placeNeedsRead(named, BOAT, 12, 0)).toBe(true);
  expect(placeNeedsRead(named, moved(26), 11, 0)).toBe(true);
  const uncharted = { ...named, place: { kind: 'noTile' as const } };
  expect([14_999, 15_000].map((at) => placeNeedsRead(uncharted, BOAT, 11, at))).toEqual([
    false,
    true,
  ]);
  expect([rememberedPlace(named, moved(24)), rememberedPlace(named, moved(26))]).toEqual([
    named,
    null,
  ]);
});
