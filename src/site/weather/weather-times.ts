import { clockTime } from '../../lib/clock-time.ts';

/** Ages and times as the weather panel writes them. */

const MINUTE_MS = 60_000;

function partsOf(ms: number) {
  const minutes = Math.floor(ms / MINUTE_MS);
  const hours = Math.floor(minutes / 60);
  return { minutes, hours, rest: minutes % 60, days: Math.floor(hours / 24) };
}

function ago(ms: number): string {
  const { minutes, hours, rest, days } = partsOf(ms);
  if (minutes < 60) return `${minutes} MIN AGO`;
  if (hours >= 48) return `${days} D AGO`;
  return rest === 0 ? `${hours} H AGO` : `${hours} H ${rest} MIN AGO`;
}

export function lastCheckedLine(ageMs: number | null, stale: boolean): string {
  if (ageMs === null) return 'LAST CHECKED — TIME UNKNOWN';
  const { minutes, hours, rest } = partsOf(ageMs);
  const since =
    minutes === 0 ? 'JUST NOW' : minutes < 60 ? `${minutes} MIN AGO` : `${hours} H ${rest} MIN AGO`;
  return `LAST CHECKED ${since}${stale ? ' — NOT REFRESHED SINCE' : ''}`;
}

export function observedLine(ageMs: number | null): string {
  if (ageMs === null) return 'OBSERVATION TIME NOT GIVEN';
  return `OBSERVED ${ageMs < MINUTE_MS ? 'JUST NOW' : ago(ageMs)}`;
}

export const issuedLine = (ageMs: number | null): string =>
  ageMs === null ? 'ISSUE TIME UNKNOWN' : `ISSUED ${ago(ageMs)}`;

/** The time, with its day when that isn't today: "15:05", "JAN 5 15:05". */
export function momentText(time: number, now: number): string {
  const at = new Date(time);
  const clock = clockTime(time);
  if (at.toDateString() === new Date(now).toDateString()) return clock;
  const day = at.toLocaleDateString(undefined, { month: 'short', day: 'numeric' });
  return `${day.toUpperCase()} ${clock}`;
}
