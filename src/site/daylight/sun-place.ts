import type { LatLon } from '../../lib/geodesy.ts';
import { isFiniteNumber, membersOf } from '../../lib/unknown-values.ts';

/** Where the sun is looked at from, and how that is known. */
export interface SunPlace extends LatLon {
  source: 'fix' | 'lastKnown' | 'clock';
}

/** Half a degree: too coarse to tell where the boat has been, fine enough for the sun. */
const STEP_DEGREES = 0.5;

export const snapSunPlace = ({ lat, lon }: LatLon): LatLon => ({ lat: snap(lat), lon: snap(lon) });

// Adding 0 turns a negative zero into a plain one.
const snap = (degrees: number): number => Math.round(degrees / STEP_DEGREES) * STEP_DEGREES + 0;

export const isSamePlace = (one: LatLon | null, other: LatLon | null): boolean =>
  one?.lat === other?.lat && one?.lon === other?.lon;

/** A place on the globe, from storage or from a position source. */
export function asLatLon(value: unknown): LatLon | null {
  const { lat, lon } = membersOf(value);
  const isPlace =
    isFiniteNumber(lat) && isFiniteNumber(lon) && Math.abs(lat) <= 90 && Math.abs(lon) <= 180;
  return isPlace ? { lat, lon } : null;
}

/** Minutes that the device's clock is behind UTC on the first of each month. */
export interface ClockOffsets {
  january: number;
  july: number;
}

export function clockOffsets(date: Date): ClockOffsets {
  const inMonth = (month: number) => new Date(date.getFullYear(), month, 1).getTimezoneOffset();
  return { january: inMonth(0), july: inMonth(6) };
}

export function sunPlaceFor(
  fix: LatLon | null,
  lastKnown: LatLon | null,
  offsets: ClockOffsets,
): SunPlace {
  if (fix && isFiniteNumber(fix.lat) && isFiniteNumber(fix.lon)) return { ...fix, source: 'fix' };
  if (lastKnown) return { ...lastKnown, source: 'lastKnown' };
  return { ...guessFromClock(offsets), source: 'clock' };
}

/** The clock's zone gives the longitude; summer time tells the hemisphere. */
function guessFromClock({ january, july }: ClockOffsets): LatLon {
  const lon = Math.min(Math.max(-Math.max(january, july) / 4, -180), 180) + 0;
  if (july < january) return { lat: 40, lon };
  return { lat: january < july ? -35 : 20, lon };
}
