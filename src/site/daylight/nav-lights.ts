import { solarAltitude } from '../../lib/solar-altitude.ts';

/** Minutes before sunset. */
export const NAV_LIGHTS_LEADS = [0, 15, 30, 60] as const;
export type NavLightsLead = (typeof NAV_LIGHTS_LEADS)[number];

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** The sun's upper edge touches the horizon, bent up by the air. */
const SUNSET_ALTITUDE_DEGREES = -0.8333;
const STEP_MS = 2 * MINUTE_MS;
const SEARCH_SPAN_MS = 30 * HOUR_MS;
const SAME_EVENING_MS = 12 * HOUR_MS;
/** How long after sunset a reminder is still worth giving, and stays on the screen. */
export const LATE_WINDOW_MS = HOUR_MS;

export interface NavLightsPlace {
  lat: number;
  lon: number;
  /** Where the boat is, or where this device last knew her to be. */
  source: 'fix' | 'lastKnown';
}

export type NavLightsSchedule =
  | { kind: 'off' }
  | { kind: 'noPosition' }
  | { kind: 'noSunset'; sunUp: boolean; source: NavLightsPlace['source'] }
  | { kind: 'scheduled'; sunsetMs: number; remindAtMs: number; source: NavLightsPlace['source'] }
  | { kind: 'due'; sunsetMs: number; late: boolean; source: NavLightsPlace['source'] };

/** When to remind of the lights, once an evening. A missing place stays missing: it is not guessed. */
export function scheduleNavLightsReminder({
  enabled,
  lead,
  nowMs,
  place,
  lastRemindedSunsetMs,
}: {
  enabled: boolean;
  lead: NavLightsLead;
  nowMs: number;
  place: NavLightsPlace | null;
  lastRemindedSunsetMs: number | null;
}): NavLightsSchedule {
  if (!enabled) return { kind: 'off' };
  if (!place) return { kind: 'noPosition' };
  const { lat, lon, source } = place;
  const isReminded = (sunsetMs: number) =>
    lastRemindedSunsetMs !== null && Math.abs(sunsetMs - lastRemindedSunsetMs) < SAME_EVENING_MS;
  let sunsetMs = nextSunset(nowMs - LATE_WINDOW_MS, lat, lon);
  for (let more = 2; more > 0 && sunsetMs !== null && isReminded(sunsetMs); more -= 1) {
    sunsetMs = nextSunset(sunsetMs + SAME_EVENING_MS, lat, lon);
  }
  if (sunsetMs === null || isReminded(sunsetMs)) {
    return { kind: 'noSunset', sunUp: heightOverSunset(nowMs, lat, lon) > 0, source };
  }
  const remindAtMs = sunsetMs - lead * MINUTE_MS;
  return nowMs >= remindAtMs
    ? { kind: 'due', sunsetMs, late: nowMs > sunsetMs, source }
    : { kind: 'scheduled', sunsetMs, remindAtMs, source };
}

/** Null where the sun does not set in the next day. */
export function nextSunset(fromMs: number, lat: number, lon: number): number | null {
  const height = (ms: number) => heightOverSunset(ms, lat, lon);
  let isUp = height(fromMs) > 0;
  for (let ms = fromMs + STEP_MS; ms <= fromMs + SEARCH_SPAN_MS; ms += STEP_MS) {
    const wasUp = isUp;
    isUp = height(ms) > 0;
    if (wasUp && !isUp) return Math.round(crossing(height, ms - STEP_MS, ms));
  }
  return null;
}

const heightOverSunset = (ms: number, lat: number, lon: number): number =>
  solarAltitude(ms, lat, lon) - SUNSET_ALTITUDE_DEGREES;

function crossing(height: (ms: number) => number, above: number, below: number): number {
  let [upper, lower] = [above, below];
  for (let halving = 0; halving < 24; halving += 1) {
    const middle = (upper + lower) / 2;
    if (height(middle) > 0) upper = middle;
    else lower = middle;
  }
  return lower;
}
