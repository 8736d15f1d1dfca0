/*
 * Checks the readers of the service's answers on plain objects, without any request. Small
 * builders make a valid entry, member, area or outline, and each case overrides one or a few
 * fields to see whether the value is refused, repaired or taken. The catalogue cases cover both
 * forms of the answer, the outline cases the reference as well as the feature itself, and the last
 * one the answer that precedes a download.
 */
import { describe, expect, it } from 'vitest';
import { readBundleAnswer, readCatalogue, readRegionEntry } from './catalogue-format.ts';
import { readOutlineFeature, readOutlineRef } from './outline-format.ts';

const ref = {
  schema: 'zavo.offline-outline/1',
  href: '/v1/regions/NOAA_ENC-bay/outline',
  bytes: 10,
  sha256: 'AB'.repeat(32),
  bbox: [-10, -5, 10, 5],
  cell_count: 3,
  cells_without_coverage: 1,
};
/**
 * The overrides are spread last, so they replace defaults; an override of undefined stands for a
 * field that isn't given.
 */
const entry = (region: string, more: object = {}) => ({
  region,
  build_id: 'b1',
  formats: { mbtiles: { bytes: 7 }, pmtiles: { bytes: 5 } },
  ...more,
});
const member = (bundle: string, more: object = {}) =>
  entry(bundle, { bundle, source: 'NOAA_ENC', kind: 'area', area: 'bay', ...more });
/**
 * The default sizes are those of two members: 2 × 7 = 14 and 2 × 5 = 10.
 */
const areaOf = (members: string[], more: object = {}) => ({
  area: 'bay',
  members,
  bytes: { mbtiles: 14, pmtiles: 10 },
  ...more,
});

describe('the catalogue', () => {
  it('of the older form holds one producer for each region', () => {
    // The entry named broken has no build_id and is left out. The area goes too, since without a
    // list of bundles no areas are read.
    const { bundles, areas } = readCatalogue({
      regions: [entry('NOAA_ENC'), { region: 'broken' }, entry('ZAVO_LAND')],
      areas: [areaOf(['NOAA_ENC'])],
    });
    expect(
      bundles.map(({ region, source, kind, dataClass }) => [region, source, kind, dataClass]),
    ).toEqual([
      ['NOAA_ENC', 'NOAA_ENC', 'producer', 'chart'],
      ['ZAVO_LAND', 'ZAVO_LAND', 'producer', 'derived-basemap'],
    ]);
    expect(areas).toEqual([]);
  });

  it('passes over bundles that contradict themselves', () => {
    // A names two different regions. B has only its region, which is enough. C has no kind, so its
    // source would have to equal its region. D has an unknown kind. E stays, but loses its cells,
    // as 2 partial ones exceed a total of 1. F is no record.
    const bundles = [
      member('A', { region: 'B' }),
      member('B', { bundle: undefined }),
      entry('C', { bundle: 'C', source: 'NOAA_ENC' }),
      entry('D', { bundle: 'D', source: 'D', kind: 'continent' }),
      member('E', { source: 'ZAVO_LAND', cells: { total: 1, partial: 2 } }),
      'F',
    ];
    expect(readCatalogue({ bundles }).bundles).toMatchObject([
      { region: 'B', source: 'NOAA_ENC', dataClass: 'chart' },
      { region: 'E', dataClass: 'derived-basemap', cells: null },
    ]);
  });

  // B lacks the browser format, L is the land base, and X belongs to another area.
  const bundles = [
    member('A'),
    member('B', { formats: { mbtiles: { bytes: 7 } } }),
    member('L', { source: 'ZAVO_LAND' }),
    member('X', { area: 'cape' }),
  ];
  // Undefined stands for an area that is refused, null for one that is taken but has no size for
  // browsers. A and B give null because B has no pmtiles; L alone is refused because no member is
  // a chart.
  it.each([
    { area: areaOf(['A', 'L']), pmtiles: 10 },
    { area: areaOf(['A', 'B']), pmtiles: null },
    { area: areaOf(['A', 'A']), pmtiles: undefined },
    { area: areaOf(['A', 'X']), pmtiles: undefined },
    { area: areaOf(['A', 'nowhere']), pmtiles: undefined },
    { area: areaOf(['L']), pmtiles: undefined },
    { area: areaOf([]), pmtiles: undefined },
    { area: areaOf(['A', 'L'], { sources: ['NOAA_ENC'] }), pmtiles: undefined },
    { area: areaOf(['A', 'L'], { sources: ['NOAA_ENC', 'ZAVO_LAND'] }), pmtiles: 10 },
  ])('reads the area $area as one of $pmtiles bytes', ({ area, pmtiles }) => {
    // The area is given twice to show that a repeated name yields one entry.
    const { areas } = readCatalogue({ bundles, areas: [area, area] });
    expect(areas.map(({ bytes }) => bytes.pmtiles)).toEqual(pmtiles === undefined ? [] : [pmtiles]);
  });

  it('takes a size from wherever it stands', () => {
    // The sizes are tried in this order: mbtiles_bytes, total_bytes, then the 7 from the default
    // formats. With empty formats none is left, so there is no entry at all.
    const sizes = [{ mbtiles_bytes: 1, total_bytes: 2 }, { total_bytes: 2 }, {}, { formats: {} }];
    expect(sizes.map((more) => readRegionEntry(entry('A', more))?.mbtilesBytes)).toEqual([
      ...[1, 2, 7, undefined],
    ]);
  });
});

// The box may be null but not absent, and its west may not exceed its east, as 10 does -10. Of 3
// cells, 4 can't be without coverage.
it.each([
  [{}, true],
  [{ bbox: null }, true],
  [{ bbox: undefined }, false],
  [{ bbox: [10, 0, -10, 5] }, false],
  [{ href: 'https://evil.example/outline' }, false],
  [{ href: '/v1/regions/../outline' }, false],
  [{ sha256: 'ab' }, false],
  [{ cells_without_coverage: 4 }, false],
])('an outline with %o is taken: %s', (change, isTaken) => {
  expect(readOutlineRef({ ...ref, ...change }) !== null).toBe(isTaken);
});

describe('an outline', () => {
  // Closed, with the least number of positions, four. The 99 is a third value that reading drops.
  const ring = [
    [0, 0],
    [1, 0, 99],
    [1, 1],
    [0, 0],
  ];
  const shape = (coordinates: unknown) => ({
    geometry: { type: 'MultiPolygon', coordinates },
    bbox: [0, 0, 1, 1],
  });
  const feature = (more: object = {}, properties: object = {}) => ({
    type: 'Feature',
    ...shape([[ring]]),
    properties: {
      schema: ref.schema,
      region: 'A',
      build_id: 'b1',
      cells: ['c1', 'c2'],
      cells_without_coverage: ['c2'],
      ...properties,
    },
    ...more,
  });
  const read = (value: unknown) => readOutlineFeature(value, 'A', 'b1');

  it('has an extent beneath it when it is a detailed one', () => {
    const extent = shape([[ring]]);
    expect(read(feature({}, { coverage: { tier: 'detail', extent } }))).toMatchObject({
      tier: 'detail',
      cellCount: 2,
      cellsWithoutCoverage: ['c2'],
      extent: { bbox: [0, 0, 1, 1] },
    });
    // An extent without a shape is dropped, yet the outline keeps its tier.
    const without = { tier: 'detail', extent: { geometry: null } };
    expect(read(feature({}, { coverage: without }))).toMatchObject({
      tier: 'detail',
      extent: null,
    });
    // Without a stated tier the outline counts as an extent itself, so the one given beneath it is
    // ignored.
    expect(read(feature({}, { coverage: { extent } }))).toMatchObject({
      tier: 'extent',
      extent: null,
    });
    expect(read(feature())?.polygons[0]?.[0]?.[1]).toEqual([1, 0]);
  });

  it('may be empty, and is refused when it is not that of the build', () => {
    expect(read(feature({ geometry: null }))).toMatchObject({ polygons: [], bbox: null });
    expect(read(feature({}, { build_id: 'b2' }))).toBeNull();
    expect(read(feature({ bbox: null }))).toBeNull();
    // Three positions are too few for a ring; in the next case latitude 91 is beyond 90, and one
    // bad position refuses the whole outline.
    expect(read(feature(shape([[ring.slice(1)]])))).toBeNull();
    expect(read(feature(shape([[[...ring, [0, 91]]]])))).toBeNull();
    // A null geometry means an empty outline, but a missing one is refused.
    const { geometry: _, ...shapeless } = feature();
    expect(read(shapeless)).toBeNull();
  });
});

it('reads what a download needs to know, or nothing', () => {
  // No build_tag is given, so the build_id takes its place.
  const answer = { signed_url: 'https://p', build_id: 'b1', bytes: 9 };
  expect(readBundleAnswer(answer)).toEqual({
    signedUrl: 'https://p',
    buildId: 'b1',
    bytes: 9,
    sha256: null,
    buildTag: 'b1',
    source: null,
  });
  expect(readBundleAnswer({ ...answer, bytes: 0 })).toBeNull();
  expect(readBundleAnswer('no')).toBeNull();
});
