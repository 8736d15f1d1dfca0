import {
  applySubordinateOffsets,
  betweenExtremes,
  findTideExtremes,
  nearestExtreme,
  nextExtreme,
  type SubordinateOffsets,
  type TideExtreme,
  withoutRipples,
} from './tide-extremes.ts';
import { type HarmonicConstant, tideHeightAt, tideRateAt } from './tide-height.ts';

/** All that a station's prediction needs. */
export type TideBasis =
  | {
      kind: 'reference';
      constituents: readonly HarmonicConstant[];
      meanLevelAboveDatumMeters: number;
    }
  | {
      kind: 'subordinate';
      referenceConstituents: readonly HarmonicConstant[];
      referenceMeanLevelAboveDatumMeters: number;
      offsets: SubordinateOffsets;
    };

export type TideState = 'HIGH' | 'LOW' | 'FLOOD' | 'EBB' | 'SLACK';
export type TideDirection = 'Rising' | 'Falling' | 'Turning';

/** The tide at one instant. */
export interface TideSample {
  time: number;
  /** The height above chart datum. */
  heightMeters: number;
  rateMetersPerHour: number;
  state: TideState;
  direction: TideDirection;
  nextExtreme: TideExtreme | null;
}

export interface TideCurvePoint {
  time: number;
  heightMeters: number;
}

const HOUR_MS = 3_600_000;
/** High and low waters this far around an instant tell its state. */
const AROUND_MS = 26 * HOUR_MS;
/** How much earlier or later than its reference's a station's tide may come. */
const WIDENING_MS = 9 * HOUR_MS;
const AT_EXTREME_MS = 30 * 60_000;
const MOVING_METERS_PER_HOUR = 0.06;

/** Null for a station whose known turns of the tide don't reach around the instant. */
export function sampleTide(instant: number, basis: TideBasis): TideSample | null {
  const extremes = extremesAround(basis, instant - AROUND_MS, instant + AROUND_MS);
  if (basis.kind === 'subordinate') {
    const tide = betweenExtremes(instant, extremes);
    return tide && describeTideAt(instant, tide.heightMeters, tide.rateMetersPerHour, extremes);
  }
  const { constituents, meanLevelAboveDatumMeters } = basis;
  return describeTideAt(
    instant,
    tideHeightAt(instant, constituents, meanLevelAboveDatumMeters),
    tideRateAt(instant, constituents),
    extremes,
  );
}

export function describeTideAt(
  time: number,
  heightMeters: number,
  rateMetersPerHour: number,
  extremes: readonly TideExtreme[],
): TideSample {
  const turns = withoutRipples(extremes);
  const nearest = nearestExtreme(time, turns);
  const isAtExtreme = nearest !== null && Math.abs(nearest.time - time) <= AT_EXTREME_MS;
  const direction = directionOf(rateMetersPerHour);
  return {
    time,
    heightMeters,
    rateMetersPerHour,
    state: isAtExtreme ? (nearest.kind === 'high' ? 'HIGH' : 'LOW') : MOVING_STATES[direction],
    direction,
    nextExtreme: nextExtreme(time, turns),
  };
}

const MOVING_STATES = { Rising: 'FLOOD', Falling: 'EBB', Turning: 'SLACK' } as const;

function directionOf(rateMetersPerHour: number): TideDirection {
  if (rateMetersPerHour > MOVING_METERS_PER_HOUR) return 'Rising';
  return rateMetersPerHour < -MOVING_METERS_PER_HOUR ? 'Falling' : 'Turning';
}

/** Heights at every step from start to end, as far as the station's tide is known. */
export function sampleTideCurve(
  basis: TideBasis,
  start: number,
  end: number,
  stepSeconds: number,
): TideCurvePoint[] {
  if (!(start < end && stepSeconds > 0)) return [];
  const heightAt = heightsWithin(basis, start, end);
  const points: TideCurvePoint[] = [];
  for (let time = start; time <= end; time += stepSeconds * 1000) {
    const heightMeters = heightAt(time);
    if (heightMeters !== null) points.push({ time, heightMeters });
  }
  return points;
}

function heightsWithin(
  basis: TideBasis,
  start: number,
  end: number,
): (time: number) => number | null {
  if (basis.kind === 'reference') {
    const { constituents, meanLevelAboveDatumMeters } = basis;
    return (time) => tideHeightAt(time, constituents, meanLevelAboveDatumMeters);
  }
  // Where the tide turns once a day, the turns on both sides of a point may be a day apart.
  const extremes = extremesAround(basis, start - AROUND_MS, end + AROUND_MS);
  return (time) => betweenExtremes(time, extremes)?.heightMeters ?? null;
}

export const tideExtremesBetween = (basis: TideBasis, start: number, end: number): TideExtreme[] =>
  extremesAround(basis, start, end).filter(({ time }) => time >= start && time <= end);

/** For a station that follows another, some turns outside the window come along. */
function extremesAround(basis: TideBasis, start: number, end: number): TideExtreme[] {
  if (basis.kind === 'reference') {
    const { constituents, meanLevelAboveDatumMeters } = basis;
    return findTideExtremes(start, end, constituents, meanLevelAboveDatumMeters);
  }
  const { referenceConstituents, referenceMeanLevelAboveDatumMeters, offsets } = basis;
  const reference = findTideExtremes(
    start - WIDENING_MS,
    end + WIDENING_MS,
    referenceConstituents,
    referenceMeanLevelAboveDatumMeters,
  );
  return applySubordinateOffsets(reference, offsets);
}
