import { describe, expect, it } from 'vitest';
import { buildDatumLadder, datumRungHeight } from './datum-ladder.ts';
import { readTideBundle } from './station-bundle.ts';
import { standingOf } from './tide-reading.ts';

const M2 = { name: 'M2', amplitude_m: 1.3, phase_utc_deg: 109, speed_dph: 28.98 };
const STATION = { id: 'noaa:8443970', name: 'Boston', lat: 42.35, lon: -71.05, station_type: 'R' };
const ANSWER = {
  station: STATION,
  dist_m: 1_799,
  harmonics: [M2, { name: 'S2' }],
  datums: { MHW: 4.071, MSL: 2.66, MLLW: 1.074, MHHW: 'high' },
};
const FOLLOWER = {
  station: { ...STATION, station_type: 'S', ref_station_id: 'noaa:1' },
  dist_m: 900,
  ref_harmonics: [M2],
  ref_datums: ANSWER.datums,
  offsets: {
    ref_station_id: 'noaa:1',
    height_off_high: 0.9,
    height_off_low: 0.9,
    time_off_high_min: 4,
    time_off_low_min: 9,
    height_adjusted_type: 'R',
  },
};

const standing = (answer: unknown) => standingOf(readTideBundle(answer));

describe('an answer of the backend', () => {
  it('is read as far as it can be, and predicts from what is left', () => {
    const { bundle, ...rest } = standing(ANSWER);
    expect(rest).toEqual({
      state: 'reading',
      proximity: 'nearby',
      noDataReason: null,
      basis: {
        kind: 'reference',
        constituents: [{ name: 'M2', amplitudeM: 1.3, phaseUtcDeg: 109, speedDph: 28.98 }],
        meanLevelAboveDatumMeters: 2.66 - 1.074,
      },
    });
    expect(bundle?.station.providerStationId).toBe('8443970');
    expect(datumRungHeight(buildDatumLadder(bundle?.datums ?? null), 'MHW')).toBeCloseTo(2.997);
    expect(datumRungHeight(buildDatumLadder(bundle?.datums ?? null), 'MHHW')).toBeNull();
    expect(standing(FOLLOWER)).toMatchObject({ state: 'reading', basis: { kind: 'subordinate' } });
  });

  it.each([
    { why: 'no station', answer: null, state: 'noStationNearby' },
    { why: 'a nameless one', answer: { station: { id: 'x' } }, state: 'noStationNearby' },
    { why: 'an unknown kind', answer: { station: { ...STATION, station_type: 'X' } } },
    { why: 'no distance', answer: { ...ANSWER, dist_m: undefined } },
    { why: 'one too far', answer: { ...ANSWER, dist_m: 100_001 } },
  ])('with $why says that none is near', ({ answer }) => {
    expect(standing(answer)).toMatchObject({ state: 'noStationNearby', basis: null });
  });

  it.each([
    { change: { harmonics: [{ name: 'M2' }] }, reason: 'constants' },
    { change: { datums: { MSL: 2 } }, reason: 'datums' },
    {
      change: { harmonics: [M2, { ...M2, name: 'NEW7', amplitude_m: 0.06 }] },
      reason: 'unknownConstituents',
    },
    { change: { ...FOLLOWER, ref_harmonics: [] }, reason: 'referenceConstants' },
    { change: { ...FOLLOWER, ref_datums: null }, reason: 'referenceDatums' },
    {
      change: { ...FOLLOWER, offsets: { ...FOLLOWER.offsets, height_adjusted_type: 'X' } },
      reason: 'offsets',
    },
  ])('says why a station cannot be predicted: $reason', ({ change, reason }) => {
    expect(standing({ ...ANSWER, ...change })).toMatchObject({
      state: 'noData',
      noDataReason: reason,
      basis: null,
    });
  });

  it('predicts no tide at a lake gauge, whatever it serves', () => {
    const gauge = { ...ANSWER, station: { ...STATION, great_lakes: true } };
    expect(standing(gauge)).toMatchObject({ state: 'greatLakes', basis: null });
  });

  it.each([
    [20_000, 'nearby'],
    [20_001, 'distant'],
    [40_001, 'far'],
  ])('calls a station %s m away %s', (meters, proximity) => {
    expect(standing({ ...ANSWER, dist_m: meters }).proximity).toBe(proximity);
  });
});
