import { type HarmonicConstant, tideHeightAt, tideRateAt } from './tide-height.ts';

export interface TideExtreme {
  kind: 'high' | 'low';
  time: number;
  /** The height above chart datum. */
  heightMeters: number;
}

/** How the tide at a station follows that at its reference station. */
export interface SubordinateOffsets {
  /** "R": the heights are ratios; "F": they are metres to add. */
  heightAdjustment: 'R' | 'F';
  heightOffsetHigh: number;
  heightOffsetLow: number;
  timeOffsetHighMinutes: number;
  timeOffsetLowMinutes: number;
}

const SCAN_STEP_MS = 360_000;
const FOUND_WITHIN_MS = 500;

/** The high and low waters of a reference station, in order. */
export function findTideExtremes(
  start: number,
  end: number,
  constituents: readonly HarmonicConstant[],
  meanLevelMeters: number,
): TideExtreme[] {
  const extremes: TideExtreme[] = [];
  if (constituents.length === 0) return extremes;
  // The tide turns where the rate changes its sign. A rate of 0 has none: the one before it counts.
  let before = { time: start, rate: 0 };
  for (let time = start; ; time = Math.min(time + SCAN_STEP_MS, end)) {
    const rate = tideRateAt(time, constituents);
    if (before.rate * rate < 0) {
      const turn = turnBetween(before.time, time, before.rate > 0, constituents);
      extremes.push({
        kind: before.rate > 0 ? 'high' : 'low',
        time: turn,
        heightMeters: tideHeightAt(turn, constituents, meanLevelMeters),
      });
    }
    if (rate !== 0) before = { time, rate };
    if (time >= end) return extremes;
  }
}

function turnBetween(
  from: number,
  to: number,
  isRisingFirst: boolean,
  constituents: readonly HarmonicConstant[],
): number {
  let [earlier, later] = [from, to];
  while (later - earlier > FOUND_WITHIN_MS) {
    const middle = Math.floor((earlier + later) / 2);
    if (tideRateAt(middle, constituents) > 0 === isRisingFirst) earlier = middle;
    else later = middle;
  }
  return Math.floor((earlier + later) / 2);
}

/** The high and low waters of a station that follows another. */
export function applySubordinateOffsets(
  extremes: readonly TideExtreme[],
  offsets: SubordinateOffsets,
): TideExtreme[] {
  const isRatio = offsets.heightAdjustment === 'R';
  const moved = extremes.map(({ kind, time, heightMeters }): TideExtreme => {
    const isHigh = kind === 'high';
    const height = isHigh ? offsets.heightOffsetHigh : offsets.heightOffsetLow;
    const minutes = isHigh ? offsets.timeOffsetHighMinutes : offsets.timeOffsetLowMinutes;
    return {
      kind,
      time: time + Math.round(minutes * 60_000),
      heightMeters: isRatio ? heightMeters * height : heightMeters + height,
    };
  });
  return moved
    .sort((one, other) => one.time - other.time)
    .filter(({ time }, index, all) => time !== all[index - 1]?.time);
}

const RIPPLE_MS = 2 * 3_600_000;
const RIPPLE_METERS = 0.03;

/** Without a high and a low water that are hardly apart: the tide only pauses there. */
export function withoutRipples(extremes: readonly TideExtreme[]): TideExtreme[] {
  const kept: TideExtreme[] = [];
  for (const extreme of extremes) {
    const last = kept.at(-1);
    const isRipple =
      last !== undefined &&
      extreme.time - last.time < RIPPLE_MS &&
      Math.abs(extreme.heightMeters - last.heightMeters) < RIPPLE_METERS;
    if (isRipple) kept.pop();
    else kept.push(extreme);
  }
  return kept;
}

export const nextExtreme = (
  instant: number,
  extremes: readonly TideExtreme[],
): TideExtreme | null => extremes.find(({ time }) => time >= instant) ?? null;

export function nearestExtreme(
  instant: number,
  extremes: readonly TideExtreme[],
): TideExtreme | null {
  const away = ({ time }: TideExtreme) => Math.abs(time - instant);
  return extremes.reduce<TideExtreme | null>(
    (nearest, extreme) => (nearest && away(nearest) <= away(extreme) ? nearest : extreme),
    null,
  );
}

/** The next of each kind after the instant. */
export function nextHighAndLow(extremes: readonly TideExtreme[], instant: number) {
  const next = (wanted: TideExtreme['kind']) =>
    extremes.find(({ kind, time }) => kind === wanted && time > instant) ?? null;
  return { high: next('high'), low: next('low') };
}

/** The height between two turns of the tide, on half a cosine; null where two turns aren't known. */
export function betweenExtremes(
  instant: number,
  extremes: readonly TideExtreme[],
): { heightMeters: number; rateMetersPerHour: number } | null {
  const index = extremes.findIndex(({ time }) => time >= instant);
  const after = extremes[Math.max(index, 1)];
  const before = extremes[Math.max(index, 1) - 1];
  if (index < 0 || !after || !before || instant < before.time) return null;
  const span = after.time - before.time;
  const angle = (Math.PI * (instant - before.time)) / span;
  const rise = after.heightMeters - before.heightMeters;
  return {
    heightMeters: before.heightMeters + (rise * (1 - Math.cos(angle))) / 2,
    rateMetersPerHour: (rise * Math.PI * Math.sin(angle)) / (2 * (span / 3_600_000)),
  };
}
