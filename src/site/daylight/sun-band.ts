import type { LatLon } from '../../lib/geodesy.ts';
import { solarAltitude } from '../../lib/solar-altitude.ts';
import { isFiniteNumber, membersOf, oneOf } from '../../lib/unknown-values.ts';
import { CHART_THEMES, type ChartTheme } from './chart-theme.ts';

const DAY_FROM_DEGREES = 6;
const NIGHT_UNTIL_DEGREES = -6;
const DWELL_MS = 90_000;

/** The theme that suits the sun's height above the horizon. */
export function themeBandFor(altitudeDegrees: number): ChartTheme {
  if (altitudeDegrees >= DAY_FROM_DEGREES) return 'day';
  return altitudeDegrees <= NIGHT_UNTIL_DEGREES ? 'night' : 'dusk';
}

export const isDarker = (theme: ChartTheme, than: ChartTheme): boolean =>
  CHART_THEMES.indexOf(theme) > CHART_THEMES.indexOf(than);

/** The band that counts, and another one that must last before it does. */
export interface SunBand {
  committed: ChartTheme | null;
  candidate: { theme: ChartTheme; since: number } | null;
}

export const NO_BAND: SunBand = { committed: null, candidate: null };

/** After a sleep nothing is waited for: a device that wakes in the dark must not dazzle. */
export function followSun(
  band: SunBand,
  altitudeDegrees: number,
  nowMs: number,
  lookedAt: number,
): SunBand {
  const theme = themeBandFor(altitudeDegrees);
  const { committed, candidate } = band;
  if (committed === null || theme === committed) return { committed: theme, candidate: null };
  const waiting = candidate?.theme === theme ? candidate : { theme, since: nowMs };
  return nowMs - Math.min(waiting.since, lookedAt) >= DWELL_MS
    ? { committed: theme, candidate: null }
    : { committed, candidate: waiting };
}

/** The light in which the user decided something, and when: the decision stands until it changes. */
export interface BandMark {
  band: ChartTheme;
  at: number;
}

export function asBandMark(value: unknown): BandMark | null {
  const { band, at } = membersOf(value);
  const theme = oneOf(CHART_THEMES, band);
  return theme && isFiniteNumber(at) ? { band: theme, at } : null;
}

const STEP_MS = 5 * 60_000;
const LONGEST_MS = 7 * 24 * 3_600_000;
/** Farther west, where she may have sailed since, the same light began later. */
const LATER_MS = 3_600_000;

/** Looks at the sun every five minutes since: the device may have slept through a whole day. */
export function pauseStillHolds(
  mark: BandMark | null,
  committed: ChartTheme | null,
  nowMs: number,
  place: LatLon,
): mark is BandMark {
  if (!mark || mark.band !== committed) return false;
  const end = Math.max(mark.at, nowMs - STEP_MS);
  if (end - mark.at > LONGEST_MS) return false;
  for (let at = mark.at + LATER_MS; ; at += STEP_MS) {
    const looked = Math.min(at, end);
    if (themeBandFor(solarAltitude(looked, place.lat, place.lon)) !== mark.band) return false;
    if (looked === end) return true;
  }
}
