import type { Geometry } from 'geojson';
import { describe, expect, it } from 'vitest';
import { groundShape } from './ground-shape.ts';
import type { InspectFeature } from './inspect-feature.ts';
import { buildInspectReport } from './inspect-report.ts';

const HERE = { latitude: 39, longitude: -76 };
const METRES_PER_DEGREE = 111_195;

type Attributes = Record<string, unknown>;

/** A feature so many metres to the north, with its place. */
function point(objectClass: string, metres: number, attributes: Attributes = {}): InspectFeature {
  const at = { lat: HERE.latitude + metres / METRES_PER_DEGREE, lon: HERE.longitude };
  return { objectClass, attributes, at, distanceMetres: metres, areaAround: null, isPoint: false };
}

const around = (objectClass: string, areaAround: number, attributes: Attributes = {}) => ({
  ...point(objectClass, 0, attributes),
  areaAround,
});

const report = (features: InspectFeature[], { isComplete = true, metresPerPixel = 5 } = {}) =>
  buildInspectReport({ lat: 39, lon: -76, metresPerPixel, features, isComplete }, 'NOAA_ENC');

const sections = (...features: InspectFeature[]) => report(features).sections;
const titles = (...features: InspectFeature[]) =>
  sections(...features).map(({ title, type }) => title ?? type);
const rowsOf = (feature: InspectFeature, ...others: InspectFeature[]) =>
  Object.fromEntries(
    sections(feature, ...others)[0]!.rows.map(({ label, value }) => [label, value]),
  );

describe('a light', () => {
  const light = { LITCHR: 2, SIGGRP: '(1)', SIGPER: 5, HEIGHT: 13 };
  const white = { ...light, LNAM: 'w', COLOUR: '["1"]', SECTR1: 52, SECTR2: 97, VALNMR: 16 };
  const red = { ...light, LNAM: 'r', COLOUR: '["3"]', SECTR1: 11, SECTR2: 52, VALNMR: 11 };
  const tower = point('LNDMRK', 3, { LNAM: 't', OBJNAM: 'Shoal Light', LNAM_REFS: '["R","W"]' });

  it('is one with all its sectors, under the name of what bears it', () => {
    const [shown, bearer, more] = sections(
      tower,
      point('LIGHTS', 3, red),
      point('LIGHTS', 3, white),
    );
    expect(shown).toMatchObject({
      title: 'Shoal Light',
      light: { notation: 'Fl WR 5s 13m 16M', colours: 'WR', rhythm: { kind: 'timingNotCharted' } },
      sectors: [
        { start: 11, end: 52, lamp: 'lampRed', rangeNm: 11 },
        { start: 52, end: 97, lamp: 'lampWhite', rangeNm: 16 },
      ],
    });
    expect(shown!.rows).toContainEqual({ label: 'Colour', value: 'White, Red' });
    expect([bearer!.type, more]).toEqual(['Landmark', undefined]);
  });

  it.each([
    ['another rhythm', point('LIGHTS', 3, { ...red, SIGPER: 10 }), 2],
    ['another place', point('LIGHTS', 40, red), 2],
    [
      'the same sector without its range',
      point('LIGHTS', 3, { ...white, LNAM: 'x', VALNMR: '' }),
      1,
    ],
  ])('beside one of %s', (_, other, count) => {
    const lights = sections(point('LIGHTS', 3, white), other);
    expect(lights).toHaveLength(count);
    if (count === 1) expect(lights[0]!.sectors).toHaveLength(1);
  });

  it('flashes in its own colour, also where another sector has another', () => {
    const flashing = { ...red, SIGSEQ: '01.0+(04.0)' };
    const [shown] = sections(point('LIGHTS', 3, white), point('LIGHTS', 3, flashing));
    expect(shown!.light!.rhythm).toMatchObject({
      phases: [{ colour: 'lampRed', seconds: 1 }, { isOn: false }],
    });
  });
});

it('tells of a daymark and a topmark with what bears them, and of a stray one by itself', () => {
  const board = point('DAYMAR', 4, { LNAM: 'd', TOPSHP: 24, COLOUR: '3' });
  const beacon = point('BCNLAT', 4, { OBJNAM: 'Light 2', LNAM_REFS: 'D;T' });
  const topmark = point('TOPMAR', 4, { LNAM: 't', TOPSHP: 1 });
  expect(titles(board, beacon, topmark)).toEqual(['Light 2']);
  expect(rowsOf(beacon, board, topmark)).toMatchObject({
    Dayboard: 'Triangle, point up — Red',
    Topmark: 'Starboard-hand mark',
  });
  expect(titles(board)).toEqual(['Daymark']);
});

it('leaves out only what the name of an aid says in whole words', () => {
  const buoy = (name: string) => point('BOYLAT', 4, { OBJNAM: name, COLOUR: '4' });
  expect(rowsOf(buoy('Greenwood Creek Buoy 13'))).toMatchObject({ Colour: 'Green' });
  expect(rowsOf(buoy('Green Buoy'))).not.toHaveProperty('Colour');
});

it('begins with dangers and orders all else by distance', () => {
  const near = [point('LIGHTS', 10, { OBJNAM: 'Lamp' }), point('BOYLAT', 10, { OBJNAM: 'Nun' })];
  const bridge = point('BRIDGE', 2, { OBJNAM: 'Span' });
  const far = [point('WRECKS', 100, { OBJNAM: 'Ada' }), point('WRECKS', 111, { OBJNAM: 'Beyond' })];
  expect(titles(bridge, near[1]!, near[0]!, ...far)).toEqual(['Ada', 'Lamp', 'Nun', 'Span']);
});

describe('bridges and cables', () => {
  const gap = (attributes: Attributes, objectClass = 'BRIDGE') =>
    sections(point(objectClass, 5, attributes))[0]!.airGap;

  it('leave the room that is charted under them, of a span that opens the room while closed', () => {
    expect(gap({ VERCLR: 20, VERCCL: 5, CONDTN: 2 })).toMatchObject({
      clearanceMetres: 20,
      condition: 'Ruined',
    });
    expect(gap({ CATBRG: 5, VERCCL: 5.4, VERCOP: 30 })?.clearanceMetres).toBe(5.4);
    expect(gap({ VERCLR: 12 }, 'CBLOHD')?.clearanceMetres).toBe(12);
    expect(gap({ VERCLR: 12, VERCSA: 10.5 }, 'CBLOHD')?.clearanceMetres).toBe(10.5);
    expect(gap({ CATCBL: 2 }, 'CBLSUB')).toBeUndefined();
    expect(titles(point('PIPOHD', 5, { VERCLR: 7.6 }))).toEqual(['Overhead Pipeline']);
  });

  it('say when another span of the same bridge is lower, and each thing once', () => {
    const span = (VERCLR: number | null) => point('BRIDGE', 5, { OBJNAM: 'Bay Bridge', VERCLR });
    const lower = sections(span(12), span(10), span(null), span(null)).map(
      ({ airGap }) => airGap?.otherSpansLower,
    );
    expect(lower).toEqual([true, false, false]);
  });
});

it('tells of no land that a finer chart covers with water', () => {
  const coarse = around('LNDARE', 5e6, { _cell_id: 'US3GA10M' });
  const water = around('DEPARE', 2e4, { _cell_id: 'US5SC21M', DRVAL1: 5, DRVAL2: 10 });
  expect(titles(coarse, water)).toEqual([]);
  expect(titles(coarse)).toEqual(['Land Area']);
});

it('tells of what stands at a point and is neither an aid nor an area', () => {
  const caution = { ...point('CTNARE', 9, { INFORM: 'Submerged piles' }), isPoint: true };
  expect(titles(point('PILPNT', 4), caution, around('CTNARE', 50))).toEqual([
    'Pile / Post',
    'Caution Area',
    'Caution Area',
  ]);
});

it('tells by which letter a racon is known on the radar', () => {
  expect(rowsOf(point('RTPBCN', 3, { SIGGRP: '(Q)' }))).toEqual({ 'Morse code': 'Q' });
});

it('tells of lines that are drawn beside the place, and what a ruined pier is', () => {
  const pier = point('SLCONS', 4, { CATSLC: 4, CONDTN: 2 });
  const [ruin, ...others] = sections(
    pier,
    point('GATCON', 5),
    point('RECTRC', 6),
    point('DYKCON', 7),
    point('COALNE', 1),
  );
  expect(ruin).toMatchObject({ title: 'Pier', rows: [{ label: 'Condition', value: 'Ruined' }] });
  expect(others.map(({ type }) => type)).toEqual(['Gate', 'Recommended Track', 'Dyke']);
});

it('tells how deep the water is over a marine farm', () => {
  expect(rowsOf(around('MARCUL', 900, { VALSOU: 2.1 }))).toEqual({ 'Least Depth': 2.1 });
});

it('tells of a lock from within and from beside it', () => {
  const lock = { OBJNAM: 'Tarrant Lock', HORLEN: 128 };
  for (const feature of [around('LOKBSN', 900, lock), point('LOKBSN', 8, lock)]) {
    expect(sections(feature)[0]).toMatchObject({ type: 'Lock Basin', title: 'Tarrant Lock' });
    expect(rowsOf(feature)).toEqual({ Length: 128 });
  }
});

it('names the areas around from the smallest up, and what charts say of themselves only once', () => {
  const quality = (cell: string, area: number) =>
    around('M_QUAL', area, { _cell_id: cell, CATZOC: Number(cell[2]) });
  expect(
    titles(
      around('SEAARE', 900, { OBJNAM: 'Bay' }),
      around('RESARE', 50, { CATREA: 4, TXTDSC: 'US4MD81C.TXT' }),
      around('LNDRGN', 10),
      around('UNSARE', 20),
      quality('US3EC08M', 5),
      quality('US5MD1EC', 700),
      point('ACHARE', 1),
    ),
  ).toEqual(['Unsurveyed Area', 'Nature reserve', 'Quality of Data', 'Bay']);
  const [reserve] = sections(around('RESARE', 50, { CATREA: 4, TXTDSC: 'US4MD81C.TXT' }));
  expect(reserve).toMatchObject({ rows: [], lacksNote: true });
});

describe('coverage', () => {
  const sounding = (metres: number) => point('SOUNDG', metres, { DEPTH: 3.4 });
  it.each([
    ['nothing', [], {}, 'noneCharted'],
    ['a sounding too far away', [sounding(260)], {}, 'noneCharted'],
    ['a sounding alone', [sounding(200)], {}, 'charted'],
    ['a buoy while tiles are out', [point('BOYLAT', 5)], { isComplete: false }, 'loading'],
  ])('with %s', (_, features, how, coverage) => {
    expect(report(features, how).coverage).toBe(coverage);
  });

  it('reads the depth of the smallest area, the nearest sounding and the seabed', () => {
    const { depth, seabed, cellIds } = report(
      [
        around('DEPARE', 900, { DRVAL1: 5, DRVAL2: 10, _cell_id: 'US4MD81M' }),
        around('DRGARE', 20, { DRVAL1: 4.5 }),
        sounding(200),
        sounding(90),
        around('SBDARE', 10, { NATSUR: '4,99', NATQUA: 6 }),
        point('BUAARE', 240, { _cell_id: 'US5MD1EC' }),
        around('LNDARE', 9000, { _cell_id: 'US1EC01M' }),
        point('BUAARE', 260, { _cell_id: 'US5MD2EC' }),
      ],
      { metresPerPixel: 0.5 },
    );
    expect(depth).toEqual({
      shallowest: 4.5,
      deepest: null,
      sounding: { depth: 3.4, distanceMetres: 90 },
    });
    expect(seabed).toEqual({ surfaces: ['Sand', 'NATSUR 99'], qualifier: 'Soft' });
    expect(cellIds).toEqual(['US4MD81M', 'US5MD1EC']);
  });
});

describe('how far a shape lies', () => {
  const square = (half: number) => [
    [-76 - half, 39 - half],
    [-76 + half, 39 - half],
    [-76 + half, 39 + half],
    [-76 - half, 39 + half],
    [-76 - half, 39 - half],
  ];
  it.each<[string, Geometry, number, boolean]>([
    // The cable's ends lie miles away, and the cable right above.
    [
      'a line',
      {
        type: 'LineString',
        coordinates: [
          [-77, 39.0001],
          [-75, 39.0001],
        ],
      },
      11,
      false,
    ],
    [
      'an open line',
      {
        type: 'LineString',
        coordinates: [
          [-76, 39.01],
          [-75, 39.01],
        ],
      },
      1112,
      false,
    ],
    ['an area around', { type: 'Polygon', coordinates: [square(0.01)] }, 0, true],
    ['a hole', { type: 'Polygon', coordinates: [square(0.01), square(0.001)] }, 86, false],
    [
      'an area beside',
      {
        type: 'MultiPolygon',
        coordinates: [
          [
            [
              [-76, 39.01],
              [-75.9, 39.01],
              [-75.9, 39.1],
            ],
          ],
        ],
      },
      1112,
      false,
    ],
    ['nothing', { type: 'MultiPoint', coordinates: [] }, Number.POSITIVE_INFINITY, false],
  ])('%s', (_, geometry, metres, holds) => {
    const { distanceMetres, areaAround } = groundShape(geometry, HERE);
    expect([Math.round(distanceMetres), areaAround !== null]).toEqual([metres, holds]);
  });
});
