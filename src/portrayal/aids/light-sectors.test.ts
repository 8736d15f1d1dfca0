/*
 * Checks how lights at one position become sectors, and how those sectors are then looked up and
 * drawn. `collectLightSectors` supplies the input both for `lampAtBearing` and for
 * `buildSectorGeometry`, so one reading of the attributes serves both. Limits are bearings from
 * the observer towards the light, which puts a drawn arc on the opposite side of the light.
 */
import type { Feature } from 'geojson';
import { describe, expect, it } from 'vitest';
import {
  bearingInSector,
  collectLightSectors,
  type LonLat,
  lampAtBearing,
  unlitSectorGaps,
} from './light-sectors.ts';
import { buildSectorGeometry } from './sector-geometry.ts';

/**
 * The two sectors meet at 120° and leave 240° to 0° dark. RED gives its limits as text and its
 * colour as a JSON list, so both ways of writing attributes are read.
 */
const WHITE = { SECTR1: 0, SECTR2: 120, COLOUR: 1, LITCHR: 2, SIGPER: 4, VALNMR: 15 };
const RED = { SECTR1: '120', SECTR2: '240', COLOUR: '["3"]', LITCHR: 2, VALNMR: 15 };

// No sectors leave the whole horizon, written as equal limits. The 0.03° between 100 and 100.03 is
// below `MIN_SECTOR_GAP_DEGREES` and is dropped. In the last row the sectors are unsorted and
// overlap; the pieces 250 to 360 and 0 to 40 join across north into one gap, which comes last.
it.each([
  { sectors: [], gaps: [[0, 0]] },
  {
    sectors: [
      [0, 120],
      [120, 240],
    ],
    gaps: [[240, 0]],
  },
  {
    sectors: [
      [300, 60],
      [60, 300],
    ],
    gaps: [],
  },
  { sectors: [[90, 90]], gaps: [] },
  { sectors: [[0, 360]], gaps: [] },
  {
    sectors: [
      [10, 100],
      [100.03, 350],
    ],
    gaps: [[350, 10]],
  },
  {
    sectors: [
      [200, 250],
      [40, 90],
      [80, 100],
    ],
    gaps: [
      [100, 200],
      [250, 40],
    ],
  },
])('leaves the gaps $gaps between $sectors', ({ sectors, gaps }) => {
  const limits = sectors.map(([start = 0, end = 0]) => ({ sectorStart: start, sectorEnd: end }));
  expect(unlitSectorGaps(limits)).toEqual(gaps.map(([start, end]) => ({ start, end })));
});

// The start is inside and the end outside, so a bearing on a shared limit belongs to one sector
// only. Values outside 0 to 360 are wrapped first: -5 becomes 355, which is 5° into the 30° from
// 350 to 380.
it.each([
  { bearing: 359, start: 300, end: 0, inside: true },
  { bearing: 0, start: 300, end: 0, inside: false },
  { bearing: 300, start: 300, end: 0, inside: true },
  { bearing: 10, start: 350, end: 20, inside: true },
  { bearing: 200, start: 350, end: 20, inside: false },
  { bearing: -5, start: 350, end: 380, inside: true },
  { bearing: 77, start: 90, end: 90, inside: true },
])('$bearing° lies in $start° to $end°: $inside', ({ bearing, start, end, inside }) => {
  expect(bearingInSector(bearing, start, end)).toBe(inside);
});

describe('the lights at one position', () => {
  it('fill the dark arcs with an all-round light of known colour', () => {
    // Green has no limits and fills the gap from 240°, placed after the real sectors although it
    // stands before RED in the input. The light without a colour and the one with the unknown code
    // 99 fill nothing.
    const sectors = collectLightSectors([WHITE, { COLOUR: 4 }, RED, {}, { COLOUR: 99 }]);
    expect(
      sectors.map(({ colour, sectorStart, allRound }) => [colour, sectorStart, allRound]),
    ).toEqual([
      ['White', 0, undefined],
      ['Red', 120, undefined],
      ['Green', 240, true],
    ]);
    expect(sectors[0]).toMatchObject({ notation: 'Fl W 4s', nominalRange: 15, sigper: 4 });
  });

  // A lone all-round light needs no sectors, and a light with just one limit counts neither as a
  // sector nor as all-round.
  it('give no sectors without one that has both limits', () => {
    expect(collectLightSectors([{ COLOUR: 4 }, { SECTR1: 10, COLOUR: 3 }])).toEqual([]);
  });

  it('mark an obscured sector', () => {
    const [sector] = collectLightSectors([{ ...RED, LITVIS: '7' }], 'NIGHT');
    expect(sector).toMatchObject({
      obscured: true,
      notation: 'Fl R (obsc)',
      arcColourToken: 'CHBRN',
      arcColourHex: '#382410',
    });
  });
});

describe('the lamp that an observer sees', () => {
  const light: LonLat = [179.99, 41];
  const sectors = collectLightSectors([WHITE, { ...RED, LITVIS: 8 }]);

  // From the southwest the light bears about 37°, in the white sector; from the northwest about
  // 143°, in the obscured red one. The third observer is 0.02° east of the light although the
  // longitudes differ by 359.98°; the light bears about 304°, where no sector lies.
  it.each([
    { from: 'southwest', observer: [179.98, 40.99], lamp: { visible: true, hex: '#ffffff' } },
    { from: 'northwest', observer: [179.98, 41.01], lamp: { visible: false, hex: null } },
    {
      from: 'southeast, across the date line',
      observer: [-179.99, 40.99],
      lamp: { visible: false },
    },
  ] as const)('from the $from', ({ observer, lamp }) => {
    expect(lampAtBearing(sectors, observer, light)).toMatchObject(lamp);
  });

  it('shines yellow where the colour has no lamp of its own', () => {
    const violet = collectLightSectors([{ ...WHITE, COLOUR: 10 }]);
    expect(lampAtBearing(violet, [179.98, 40.99], light).hex).toBe('#fddc00');
  });
});

describe('the picture of a sectored light', () => {
  const light: LonLat = [10, 60];
  const ofType = (features: Feature[], type: string) =>
    features.filter(({ properties }) => properties?.type === type);

  it('draws arcs on the side from which they are seen', () => {
    const { features } = buildSectorGeometry(light, collectLightSectors([WHITE]), 1);
    const [arc] = features;
    expect(arc?.properties).toMatchObject({ sectorIndex: 0, sectorEnd: 120, nominalRange: 15 });
    const ring = arc?.geometry.type === 'Polygon' ? (arc.geometry.coordinates[0] ?? []) : [];
    expect(ring.at(-1)).toEqual(ring[0]);
    // Seen on 000° to 120°, so it lies from due south to 300° of the light.
    expect(ring[0]?.[0]).toBeCloseTo(10, 9);
    // One nautical mile is 1/60° of latitude. At 60° north a degree of longitude is half as long,
    // so the westernmost point lies 1/30° away.
    expect(ring[0]?.[1]).toBeCloseTo(60 - 1 / 60, 9);
    expect(Math.max(...ring.map(([longitude = 0]) => longitude))).toBeCloseTo(10, 9);
    expect(Math.min(...ring.map(([longitude = 0]) => longitude))).toBeCloseTo(10 - 1 / 30, 4);
  });

  it('writes each limit and each range once', () => {
    const { features } = buildSectorGeometry(
      light,
      collectLightSectors([
        { ...WHITE, SECTR1: 45.04 },
        { ...RED, SECTR2: 200 },
        { ...RED, SECTR1: 200, SECTR2: 45, VALNMR: 10 },
      ]),
    );
    // The limits 45.04 and 45 round to the same label and share it. Boundary lines are not merged:
    // three sectors give six.
    const labels = ofType(features, 'bearing-label').map(({ properties }) => properties?.bearing);
    expect(labels).toEqual(['45°', '120°', '200°']);
    expect(ofType(features, 'sector-boundary')).toHaveLength(6);
    expect(ofType(features, 'range-ring')).toHaveLength(2);
    const ranges = ofType(features, 'range-label').map(({ properties }) => properties?.rangeLabel);
    expect(ranges).toEqual(['15 NM', '10 NM']);
  });

  it('draws no arc for what an all-round light fills', () => {
    const { features } = buildSectorGeometry(
      light,
      collectLightSectors([WHITE, { COLOUR: 4, VALNMR: 5 }]),
    );
    // The fill adds no polygon, but its range of 5 still gets a ring beside the one for 15.
    expect(features.filter(({ geometry }) => geometry.type === 'Polygon')).toHaveLength(1);
    expect(ofType(features, 'range-ring')).toHaveLength(2);
  });
});
