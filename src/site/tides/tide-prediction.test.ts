import { stationsById } from '@neaps/tide-database';
import { createTidePredictor, constituents as knownSpeeds } from '@neaps/tide-predictor';
import { describe, expect, it } from 'vitest';
import { astronomicalArguments } from './astronomy.ts';
import { CONSTITUENTS } from './constituents.ts';
import { nodeFactorsByRule } from './node-factors.ts';
import { findTideExtremes } from './tide-extremes.ts';
import {
  type HarmonicConstant,
  isKnownConstituent,
  tideHeightAt,
  tideRateAt,
} from './tide-height.ts';

const HOUR_MS = 3_600_000;

const constantsOf = (id: string): HarmonicConstant[] =>
  stationsById.get(id)!.harmonic_constituents.map(({ name, amplitude, phase }) => ({
    name,
    amplitudeM: amplitude,
    phaseUtcDeg: phase,
    speedDph: knownSpeeds[name]!.speed,
  }));

/**
 * Another program's prediction from the same constants. In the middle of 2024 the moon's perigee
 * lay at 0°; away from it that program turns M1 twice as far as the moon does.
 */
it.each([
  { id: 'noaa/8443970', tide: 'twice a day', place: 'Boston' },
  { id: 'noaa/9447130', tide: 'twice a day, unequal', place: 'Seattle' },
  { id: 'noaa/8729840', tide: 'once a day', place: 'Pensacola' },
  { id: 'noaa/9468756', tide: 'small', place: 'Nome' },
])('the tide of $place ($tide) is that of another program', ({ id }) => {
  const start = Date.UTC(2024, 4, 20);
  const end = start + 96 * HOUR_MS;
  const constants = constantsOf(id);
  const other = createTidePredictor(stationsById.get(id)!.harmonic_constituents, {
    nodeCorrections: 'schureman',
    offset: 1.5,
  });
  const span = { start: new Date(start), end: new Date(end) };
  for (const { time, level } of other.getTimelinePrediction({ ...span, timeFidelity: 3600 })) {
    expect(Math.abs(tideHeightAt(time.getTime(), constants, 1.5) - level)).toBeLessThan(0.01);
  }
  const turns = findTideExtremes(start, end, constants, 1.5);
  const expected = other.getExtremesPrediction(span);
  expect(turns.map(({ kind }) => kind)).toEqual(
    expected.map(({ high }) => (high ? 'high' : 'low')),
  );
  turns.forEach(({ time, heightMeters }, index) => {
    expect(Math.abs(time - expected[index]!.time.getTime())).toBeLessThan(2 * 60_000);
    expect(Math.abs(heightMeters - expected[index]!.level)).toBeLessThan(0.01);
  });
});

it('every constituent keeps its own speed while perigee and node go round', () => {
  const turnAt = (instant: number, name: string) => {
    const at = astronomicalArguments(instant);
    const [t, s, h, p, p1, constant, rule] = CONSTITUENTS.get(name)!;
    const argument = t * at.T + s * at.s + h * at.h + p * at.p + p1 * at.p1 + constant;
    return argument + nodeFactorsByRule(at)[rule].u;
  };
  const start = Date.UTC(2020, 0, 1);
  for (const name of CONSTITUENTS.keys()) {
    for (let year = 1; year < 19; year += 1) {
      const hours = year * 8_766;
      const turned = turnAt(start + hours * HOUR_MS, name) - turnAt(start, name);
      const strayed = (turned - hours * knownSpeeds[name]!.speed) % 360;
      expect(Math.abs(((strayed + 540) % 360) - 180), name).toBeLessThan(90);
    }
  }
});

describe('the many constituents of a station where the tide runs up a shallow inlet', () => {
  const constants = constantsOf('noaa/9455920');

  it('are all known, each with the speed of what it is made of', () => {
    const instant = Date.UTC(2025, 0, 1);
    for (const { name, speedDph } of constants) {
      expect(isKnownConstituent(name), name).toBe(true);
      const heightAt = (time: number, phaseUtcDeg: number) =>
        tideHeightAt(time, [{ name, amplitudeM: 1, phaseUtcDeg, speedDph }], 0);
      const angleAt = (time: number) => Math.atan2(heightAt(time, 90), heightAt(time, 0));
      const turned = ((angleAt(instant + HOUR_MS) - angleAt(instant)) * 180) / Math.PI;
      expect(Math.abs(((turned - speedDph + 900) % 360) - 180), name).toBeLessThan(0.01);
    }
  });

  it('reach the highest and lowest tide that the station gives for its 19 years', () => {
    const { MSL, HAT, LAT } = stationsById.get('noaa/9455920')!.datums;
    const reach = (day: number) =>
      findTideExtremes(day, day + 24 * HOUR_MS, constants, MSL!).map((turn) => turn.heightMeters);
    expect(Math.max(...reach(Date.UTC(1997, 8, 17)))).toBeCloseTo(HAT!, 1);
    expect(Math.min(...reach(Date.UTC(1995, 5, 14)))).toBeCloseTo(LAT!, 1);
  });
});

it('a tide that stands still at a step of the search turns once', () => {
  const noon = Date.UTC(2025, 2, 3, 12);
  const solar = [{ name: 'S2', amplitudeM: 1, phaseUtcDeg: 0, speedDph: 30 }];
  expect(Math.abs(tideRateAt(noon, solar))).toBe(0);
  const turns = findTideExtremes(noon - 2 * HOUR_MS, noon + 7 * HOUR_MS, solar, 0);
  expect(turns.map(({ kind, time }) => [kind, Math.round(time / 1000)])).toEqual([
    ['high', noon / 1000],
    ['low', noon / 1000 + 6 * 3600],
  ]);
  expect(findTideExtremes(noon, noon, solar, 0)).toEqual([]);
});
