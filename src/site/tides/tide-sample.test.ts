import { describe, expect, it } from 'vitest';
import { nextHighAndLow, type TideExtreme, withoutRipples } from './tide-extremes.ts';
import {
  describeTideAt,
  sampleTide,
  sampleTideCurve,
  type TideBasis,
  tideExtremesBetween,
} from './tide-sample.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const NOON = Date.UTC(2025, 2, 3, 12);
/** High at noon and midnight, 1 m either way about a mean of 1 m. */
const constituents = [{ name: 'S2', amplitudeM: 1, phaseUtcDeg: 0, speedDph: 30 }];

const following = (adjustment: 'R' | 'F', high: number, low: number): TideBasis => ({
  kind: 'subordinate',
  referenceConstituents: constituents,
  referenceMeanLevelAboveDatumMeters: 1,
  offsets: {
    heightAdjustment: adjustment,
    heightOffsetHigh: high,
    heightOffsetLow: low,
    timeOffsetHighMinutes: 30,
    timeOffsetLowMinutes: -15,
  },
});

describe('the state of the tide', () => {
  const high: TideExtreme = { kind: 'high', time: NOON, heightMeters: 2 };
  it.each([
    { minutes: 20, rate: -0.2, state: 'HIGH', direction: 'Falling' },
    { minutes: 31, rate: -0.2, state: 'EBB', direction: 'Falling' },
    { minutes: -31, rate: 0.2, state: 'FLOOD', direction: 'Rising' },
    { minutes: 90, rate: 0.06, state: 'SLACK', direction: 'Turning' },
  ])('is $state $minutes minutes from high water at $rate m/h', ({ minutes, rate, ...said }) => {
    expect(describeTideAt(NOON + minutes * MINUTE_MS, 1, rate, [high])).toMatchObject(said);
  });
});

it('takes no pause of a tide that turns once a day for high or low water', () => {
  const turn = (kind: TideExtreme['kind'], hours: number, heightMeters: number) => ({
    ...{ kind, heightMeters },
    time: NOON + hours * HOUR_MS,
  });
  const [high, low] = [turn('high', 6, 0.59), turn('low', 15, -0.14)];
  const ripple = [turn('high', -0.2, 0.31), turn('low', 0.4, 0.3)];
  const all = [turn('low', -9, -0.1), ...ripple, high, low];
  expect(nextHighAndLow(withoutRipples(all), NOON)).toEqual({ high, low });
  expect(describeTideAt(NOON, 0.31, 0, all)).toMatchObject({ state: 'SLACK', nextExtreme: high });
});

describe('a station that follows another', () => {
  it.each([
    { basis: following('R', 0.9, 0.5), turns: [1.8, 0] },
    { basis: following('F', 0.3, 0.2), turns: [2.3, 0.2] },
  ])('has the heights and times of its offsets: $turns', ({ basis, turns }) => {
    const found = tideExtremesBetween(basis, NOON, NOON + 6 * HOUR_MS);
    expect(found.map(({ time }) => Math.round((time - NOON) / MINUTE_MS))).toEqual([30, 345]);
    expect(
      found.map(({ heightMeters }) => Math.abs(Math.round(heightMeters * 1000)) / 1000),
    ).toEqual(turns);
  });

  it('rises and falls between them', () => {
    const half = NOON + (30 + 315 / 2) * MINUTE_MS;
    const tide = sampleTide(half, following('R', 1, 1));
    expect(tide).toMatchObject({ state: 'EBB', nextExtreme: { kind: 'low' } });
    expect(tide?.heightMeters).toBeCloseTo(1, 2);
    expect(tide?.rateMetersPerHour).toBeCloseTo(-Math.PI / 5.25, 2);
    // The whole curve is there, also where the reference turns only once a day.
    const daily = { ...following('R', 1, 1), referenceConstituents: [DAILY] };
    expect(sampleTideCurve(daily, NOON, NOON + 24 * HOUR_MS, 600)).toHaveLength(145);
  });
});

const DAILY = { name: 'K1', amplitudeM: 0.3, phaseUtcDeg: 20, speedDph: 15.0410686 };
