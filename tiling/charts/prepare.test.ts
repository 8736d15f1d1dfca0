import type { Position } from 'geojson';
import { expect, it } from 'vitest';
import { scaminToZoom } from '../../src/portrayal/style/scamin.ts';
import { boxOf } from '../boxes.ts';
import type { ChartFeature, Shape } from '../feature-files.ts';
import { zoomSpans } from '../zoom-spans.ts';
import { prepareCharts } from './prepare.ts';

const COAST = 'ZV3AT10M';
const HARBOUR = 'ZV5WX22M';
const NEXT_HARBOUR = 'ZV5WX23M';

const line = (...coordinates: Position[]): Shape => ({ type: 'LineString', coordinates });
const box = (west: number, south: number, east: number, north: number): Shape => ({
  type: 'Polygon',
  coordinates: [
    [
      [west, south],
      [east, south],
      [east, north],
      [west, north],
      [west, south],
    ],
  ],
});

const charted = (
  cell: string,
  name: string,
  geometry: Shape,
  properties: Record<string, unknown> = {},
): ChartFeature => ({ class: name, geometry, properties: { _cell_id: cell, ...properties } });

const coverage = [
  charted(COAST, 'M_COVR', box(-72, 40, -70, 42), { CATCOV: 1 }),
  charted(HARBOUR, 'M_COVR', box(-71.2, 41, -71, 41.2), { CATCOV: 1 }),
];

/** What becomes of one class: west and east end of each part, its marks, and where tiles hold it. */
function partsOf(features: ChartFeature[], name: string) {
  return prepareCharts([...coverage, ...features])
    .filter((feature) => feature.class === name)
    .map(({ geometry, properties: { _cell_id, ...marks }, zooms }) => {
      const [from, , to] = boxOf(geometry.coordinates).map((value) => Number(value.toFixed(6)));
      return { from: from!, to: to!, marks, ...(zooms && { zooms }) };
    })
    .sort((a, b) => a.from - b.from || a.to - b.to);
}

it.each([
  { what: 'shore', name: 'COALNE', shape: line([-71.5, 41.1], [-70.5, 41.1]) },
  { what: 'dumping ground', name: 'DMPGRD', shape: box(-71.5, 41.05, -70.5, 41.15) },
])(
  'cuts the $what of a coast chart where a harbour chart begins, once that is drawn',
  ({ name, shape }) => {
    const parts = partsOf([charted(COAST, name, shape)], name);
    expect(parts).toEqual([
      { from: -71.5, to: -70.5, marks: {}, zooms: { from: 0, to: 10 } },
      { from: -71.5, to: -70.5, marks: {}, zooms: { from: 11, to: 24 } },
      { from: -71.2, to: -71, marks: { _dominated_by_min: 5 }, zooms: { from: 11, to: 24 } },
    ]);
  },
);

it('draws the limits of an area, but not the end of a chart that it goes beyond', () => {
  const eastAndWest = (features: ChartFeature[]) =>
    prepareCharts([...coverage, ...features])
      .filter(({ class: name, zooms }) => name === 'RESARE' && (zooms?.to ?? 24) === 24)
      .flatMap(({ geometry, properties }) => {
        if (geometry.type === 'Polygon') return properties._limits_apart ? [] : ['as it is'];
        const lines = geometry.type === 'MultiLineString' ? geometry.coordinates : [];
        return lines.flatMap((each) =>
          each.flatMap(([lon], i) => (i > 0 && lon === each[i - 1]![0] ? [String(lon)] : [])),
        );
      })
      .sort();
  expect(eastAndWest([charted(HARBOUR, 'RESARE', box(-71.1, 41.05, -71, 41.15))])).toEqual([
    '-71.1',
  ]);
  // The coast chart gives way to the harbour chart in its middle.
  const wide = charted(COAST, 'RESARE', box(-71.5, 41.05, -70.5, 41.15));
  expect(eastAndWest([wide])).toEqual(['-70.5', '-71.5']);
  const within = charted(HARBOUR, 'RESARE', box(-71.15, 41.05, -71.1, 41.15));
  expect(eastAndWest([within])).toEqual(['as it is']);
});

it('marks the water that only a far coarser chart shows, at the zooms of harbour charts', () => {
  const charts = ['DEPARE', 'LNDARE'].map((name) =>
    charted(COAST, name, box(-71.1, 41.05, -70.5, 41.15)),
  );
  expect(partsOf(charts, 'OVERSCALE')).toEqual([
    { from: -71, to: -70.5, marks: {}, zooms: { from: 11, to: 24 } },
  ]);
});

it('lets what a harbour chart covers whole give way, but coarse land only in its name', () => {
  const bridge = charted(COAST, 'BRIDGE', line([-71.15, 41.1], [-71.1, 41.1]));
  expect(partsOf([bridge], 'BRIDGE')[0]?.marks).toEqual({ _dominated_by_min: 5 });
  const land = (at: number) =>
    charted(COAST, 'LNDARE', box(at - 0.3, 41, at + 0.3, 41.2), { OBJNAM: `Island ${at}` });
  expect(partsOf([land(-71.1), land(-70.6)], 'LNDARE')).toEqual([
    { from: -71.4, to: -70.8, marks: { OBJNAM: 'Island -71.1', _dominated_by_min: 5 } },
    { from: -70.9, to: -70.3, marks: { OBJNAM: 'Island -70.6' } },
  ]);
});

it('shows in place of a coarser chart what that one showed, whatever scale the finer one asks for', () => {
  const harbour = { SCAMIN: 21_999 };
  const prepared = prepareCharts([
    ...coverage,
    charted(COAST, 'CBLSUB', line([-71.15, 41.1], [-71.1, 41.1]), { SCAMIN: 699_999 }),
    charted(HARBOUR, 'CBLSUB', line([-71.149, 41.101], [-71.12, 41.101]), harbour),
    charted(HARBOUR, 'CBLSUB', line([-71.149, 41.15], [-71.12, 41.15]), harbour),
  ]).filter(({ class: name }) => name === 'CBLSUB');
  expect(zoomSpans(prepared, 14).map(({ from }) => from)).toEqual([8, 11, 13]);
  // The chart's style has a look at the scale as well.
  const drawnFrom = prepared.map(({ properties }) => scaminToZoom(Number(properties.SCAMIN)));
  expect(drawnFrom[1]).toBeLessThanOrEqual(11);
});

it('lets an aid give way to a finer chart only where that one holds it, too', () => {
  const BERTHS = 'ZV6WX22M';
  const aid = (cell: string, name: string, lon: number, properties = {}) =>
    charted(cell, name, { type: 'Point', coordinates: [lon, 41.1] }, properties);
  const told = prepareCharts([
    ...coverage,
    // At the same place, under another name by now; its light, too.
    aid(COAST, 'BOYLAT', -71.1, { OBJNAM: 'Buoy 1' }),
    aid(COAST, 'LIGHTS', -71.1),
    aid(HARBOUR, 'BOYLAT', -71.1001, { OBJNAM: 'Buoy 1A' }),
    // Laid elsewhere.
    aid(COAST, 'BOYLAT', -71.12, { OBJNAM: 'Buoy 2' }),
    aid(COAST, 'TOPMAR', -71.12),
    aid(HARBOUR, 'BOYLAT', -71.122, { OBJNAM: 'Buoy 2' }),
    // Only the coast chart has it: the next one is another.
    aid(COAST, 'BOYLAT', -71.14, { OBJNAM: 'Buoy 3' }),
    aid(COAST, 'TOPMAR', -71.14),
    aid(HARBOUR, 'BOYLAT', -71.142, { OBJNAM: 'Buoy 5' }),
    // 75 m apart.
    aid(COAST, 'BOYLAT', -71.18049, { OBJNAM: 'Buoy 7' }),
    aid(HARBOUR, 'BOYLAT', -71.17959, { OBJNAM: 'Buoy 9' }),
    // Beyond the edge of the harbour chart, which can't tell that it is gone.
    aid(COAST, 'BOYLAT', -71.2002, { OBJNAM: 'Buoy 11' }),
    aid(HARBOUR, 'BOYLAT', -71.1999, { OBJNAM: 'Buoy 13' }),
    aid(HARBOUR, 'BCNLAT', -71.16, { OBJNAM: 'Quay' }),
    aid(BERTHS, 'BCNLAT', -71.16, { OBJNAM: 'Quay' }),
  ])
    .filter(({ class: name }) => /^(B|LIGHTS|TOP)/.test(name))
    .map(({ class: name, properties: { _cell_id, OBJNAM, _dominated_by_min, _told_until } }) =>
      [_cell_id, OBJNAM ?? name, _dominated_by_min, _told_until].join(' '),
    );
  expect(told).toEqual([
    `${COAST} Buoy 1 5 11`,
    `${COAST} LIGHTS 5 11`,
    `${HARBOUR} Buoy 1A  24`,
    `${COAST} Buoy 2 5 11`,
    `${COAST} TOPMAR 5 `,
    `${HARBOUR} Buoy 2  24`,
    `${COAST} Buoy 3  24`,
    `${COAST} TOPMAR  `,
    `${HARBOUR} Buoy 5  24`,
    `${COAST} Buoy 7  24`,
    `${HARBOUR} Buoy 9  24`,
    `${COAST} Buoy 11  24`,
    `${HARBOUR} Buoy 13  24`,
    `${HARBOUR} Quay 6 11`,
    `${BERTHS} Quay  24`,
  ]);
});

it('marks detailed ground that no overview shows from afar', () => {
  const depths = charted(HARBOUR, 'DEPARE', box(-72.5, 41, -71.9, 41.2));
  expect(partsOf([depths], 'DEPARE')).toEqual([
    { from: -72.5, to: -72, marks: { _terminal_fill: true } },
    { from: -72, to: -71.9, marks: {} },
  ]);
  const shore = charted(HARBOUR, 'COALNE', line([-72.5, 41], [-72.4, 41]));
  expect(partsOf([shore], 'COALNE')[0]?.marks).toEqual({ _terminal_shore: true });
});

it('names a neck once that is charted in pieces, and two creeks of one name twice', () => {
  const neck = { OBJNAM: 'Broad Neck' };
  const creek = { OBJNAM: 'Mill Creek' };
  const prepared = prepareCharts([
    charted(COAST, 'LNDRGN', box(-71.9, 40.5, -71.89, 40.51), neck),
    charted(COAST, 'LNDRGN', box(-71.885, 40.5, -71.8, 40.6), neck),
    charted(COAST, 'SEAARE', box(-71.9, 41.5, -71.89, 41.51), creek),
    charted(COAST, 'SEAARE', box(-71.5, 41.5, -71.49, 41.51), creek),
  ]);
  const named = prepared.filter(({ nameAt }) => nameAt);
  expect(named.map(({ properties }) => properties.OBJNAM)).toEqual([
    'Broad Neck',
    'Mill Creek',
    'Mill Creek',
  ]);
  expect(named[0]?.nameAt?.[0]).toBeGreaterThan(-71.885);
  const names = prepared.filter((feature) => feature.class === 'PLACENAME');
  expect(names.map(({ properties: { cls, name, min_z } }) => [cls, name, min_z])).toEqual([
    ['LNDRGN', 'Broad Neck', 7],
    ['SEAARE', 'Mill Creek', 7],
    ['SEAARE', 'Mill Creek', 7],
  ]);
});

it('leaves the name of an island to the finer chart that names a part of it near by', () => {
  const island = (cell: string, west: number, east: number) =>
    charted(cell, 'LNDARE', box(west, 41.05, east, 41.15), { OBJNAM: 'Great Island' });
  const namedAt = (features: ChartFeature[]) =>
    prepareCharts([...coverage, ...features])
      .filter(({ class: name, nameAt }) => name === 'LNDARE' && nameAt)
      .map(({ properties, zooms }) => `${properties._cell_id} ${zooms?.to ?? 24}`);
  const part = island(HARBOUR, -71.05, -71);
  expect(namedAt([island(COAST, -71.05, -70.85), part])).toEqual([`${COAST} 10`, `${HARBOUR} 24`]);
  // The middle of a long one is far from the harbour.
  expect(namedAt([island(COAST, -71.05, -70.2), part])).toEqual([`${COAST} 24`, `${HARBOUR} 24`]);
});

it.each([
  { carrier: 'BOYCAR', marks: { _topmark_in_symbol: true } },
  { carrier: 'BCNISD', marks: { _topmark_in_symbol: true, _topmark_on: 'rigid' } },
  { carrier: 'BCNLAT', marks: { _topmark_on: 'rigid' } },
  { carrier: 'BOYSPP', marks: {} },
])('tells that a topmark stands on a $carrier', ({ carrier, marks }) => {
  const at: Shape = { type: 'Point', coordinates: [-71.1, 41.1] };
  const mark = [charted(HARBOUR, 'TOPMAR', at), charted(HARBOUR, carrier, at)];
  expect(partsOf(mark, 'TOPMAR').map((part) => part.marks)).toEqual([marks]);
});

it('writes the shoalest depth of dangers that lie together, until there is room for the others', () => {
  const wreck = (lon: number, VALSOU: number) =>
    charted(HARBOUR, 'WRECKS', { type: 'Point', coordinates: [lon, 41.1] }, { VALSOU });
  const written = prepareCharts([wreck(-71.1, 18.4), wreck(-71.101, 16.1), wreck(-71.05, 20)])
    .filter(({ properties }) => properties._label_anchor !== false && properties.VALSOU)
    .map(({ properties, zooms }) => [properties.VALSOU, zooms?.from ?? 0]);
  expect(written).toEqual([
    [18.4, 14],
    [16.1, 0],
    [20, 9],
  ]);
});

it('writes what fits under a bridge, the lowest first, with the power cable over it', () => {
  const across = (lon: number) => line([lon, 41.1], [lon + 0.004, 41.1]);
  const prepared = prepareCharts([
    charted(HARBOUR, 'BRIDGE', across(-71.1), { VERCLR: 55.4, HORCLR: 457.2, CATBRG: '["1"]' }),
    // Its second deck.
    charted(HARBOUR, 'BRIDGE', across(-71.1002), { VERCLR: 55.4, HORCLR: 457.2, CATBRG: '["1"]' }),
    charted(HARBOUR, 'BRIDGE', across(-71.05), { VERCCL: 5.4, OBJNAM: 'Mill Bridge' }),
    // Its fixed span, and a lower one.
    charted(HARBOUR, 'BRIDGE', across(-71.046), { VERCLR: 6, OBJNAM: 'Mill Bridge' }),
    charted(HARBOUR, 'BRIDGE', across(-71.054), { VERCLR: 4, OBJNAM: 'Mill Bridge' }),
    charted(HARBOUR, 'BRIDGE', across(-71.02)),
    charted(HARBOUR, 'CBLOHD', across(-71.0505), { CATCBL: 1, VERCLR: 12, VERCSA: 10.5 }),
  ]);
  const notes = prepared.filter((feature) => feature.class === 'BRGNOTE');
  expect(notes.map(({ properties }) => properties)).toMatchObject([
    { name: 'Mill Bridge', verclr_m: 4 },
    { name: 'Mill Bridge', verccl_m: 5.4, cable_m: 10.5, conflict: false },
    { cat: 1, verclr_m: 55.4, horclr_m: 457.2, conflict: false },
  ]);
});

it('writes the least depth of a channel that is charted in strips and by two cells', () => {
  const strip = (
    south: number,
    OBJNAM: string,
    DRVAL1: number,
    cell = HARBOUR,
    QUASOU = '["10"]',
  ) =>
    charted(cell, 'DRGARE', box(-71.15, south, -71.05, south + 0.001), {
      OBJNAM,
      DRVAL1,
      QUASOU,
      SORDAT: '20220817',
    });
  const prepared = prepareCharts([
    strip(41.1, 'Cat Island Reach LOQ', 7.4),
    strip(41.101, 'Cat Island Reach ROQ', 6.9, NEXT_HARBOUR),
    strip(41.15, 'Fishing Creek Channel', 2.5, HARBOUR, '["11"]'),
  ]);
  const notes = prepared.filter((feature) => feature.class === 'DRGNOTE');
  expect(notes.map(({ properties }) => properties)).toMatchObject([
    { name: 'Cat Island Reach', depth_m: 6.9, date: 'AUG 2022', rotate: 0 },
    { name: 'Fishing Creek Channel', depth_m: 2.5, unmaintained: true },
  ]);
});

it('tells each sector of a light what the whole light shows', () => {
  const sector = (COLOUR: string, VALNMR: number, more = {}) =>
    charted(
      HARBOUR,
      'LIGHTS',
      { type: 'Point', coordinates: [-71.1, 41.1] },
      {
        ...{ COLOUR, VALNMR, SECTR1: VALNMR, SECTR2: 90, LITCHR: 2, SIGPER: 5 },
        ...more,
      },
    );
  const wholes = prepareCharts([
    sector('["3"]', 11),
    sector('["1"]', 16),
    sector('["4"]', 4, { SIGPER: 10 }),
  ]).map(({ properties: { _sectorColours, _sectorRange, _label_anchor } }) =>
    _label_anchor === false ? 'written there' : [_sectorColours, _sectorRange],
  );
  expect(wholes).toEqual([['WR', '16/11M'], 'written there', [undefined, undefined]]);
});

it('draws the locks of sea charts as those of inland charts', () => {
  const lock = charted(HARBOUR, 'LOKBSN', box(-71.1, 41.1, -71.09, 41.11));
  expect(partsOf([lock], 'lokbsn')).toHaveLength(1);
});
