import { clockTime, timeZoneAt } from '../../lib/clock-time.ts';
import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { type DistanceUnits, FEET_PER_METRE, formatLength, isImperial } from '../../lib/units.ts';

export type TideUnit = 'M' | 'FT';

const LENGTHS = {
  M: { units: 'metric', decimals: 2, unknown: '— m' },
  FT: { units: 'imperial', decimals: 1, unknown: '— ft' },
} as const;

export function formatTideHeight(heightMeters: number, unit: TideUnit): string {
  const { units, decimals, unknown } = LENGTHS[unit];
  return Number.isFinite(heightMeters) ? formatLength(heightMeters, units, decimals) : unknown;
}

/** To the nearest minute, in the time zone that the device is set to. */
export const formatTideTime = (instant: number): string =>
  clockTime(Math.round(instant / 60_000) * 60_000);

/** The time, with its day where that isn't today, and its zone where the clocks change in between. */
export function formatTideMoment(instant: number, now: number): string {
  const day = new Date(Math.round(instant / 60_000) * 60_000);
  const today = new Date(now);
  return [
    day.toDateString() !== today.toDateString() &&
      day.toLocaleDateString(undefined, { weekday: 'short' }),
    formatTideTime(instant),
    day.getTimezoneOffset() !== today.getTimezoneOffset() && timeZoneAt(instant),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Null for a distance that isn't known. */
export function formatStationDistance(meters: number, units: DistanceUnits): string | null {
  if (!(Number.isFinite(meters) && meters >= 0)) return null;
  const miles = meters / METRES_PER_NM;
  if (miles >= 0.1) return `${miles.toFixed(1)} NM`;
  return isImperial(units)
    ? `${Math.round(meters * FEET_PER_METRE)} ft`
    : `${Math.round(meters)} m`;
}
