import type { NavLightsSchedule } from './nav-lights.ts';

const MINUTE_MS = 60_000;
const SOURCE_SUFFIXES = { fix: '', lastKnown: ' · LAST POSITION' } as const;

/** The local time of day on a 24-hour clock, to the nearest minute. */
export const formatSunsetClock = (ms: number, timeZone?: string): string =>
  new Intl.DateTimeFormat('en-GB', {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone,
  }).format(Math.round(ms / MINUTE_MS) * MINUTE_MS);

/** What the settings say of the next reminder; null while there is none to speak of. */
export function navLightsStatus(
  schedule: NavLightsSchedule,
  nowMs: number,
  timeZone?: string,
): string | null {
  if (schedule.kind === 'off') return null;
  if (schedule.kind === 'noPosition') return 'NO POSITION — NO REMINDER';
  const suffix = SOURCE_SUFFIXES[schedule.source];
  if (schedule.kind === 'noSunset') {
    return `THE SUN STAYS ${schedule.sunUp ? 'UP' : 'DOWN'} HERE — NO SUNSET, NO REMINDER${suffix}`;
  }
  const sunset = `SUNSET ${formatSunsetClock(schedule.sunsetMs, timeZone)}${suffix}`;
  if (schedule.kind === 'due') return `REMINDER DUE · ${sunset}`;
  const day = new Intl.DateTimeFormat('en-CA', { dateStyle: 'short', timeZone });
  const isToday = day.format(schedule.sunsetMs) === day.format(nowMs);
  const time = formatSunsetClock(schedule.remindAtMs, timeZone);
  return `REMINDER ${isToday ? '' : 'TOMORROW '}${time} · ${sunset}`;
}

export interface SunsetNews {
  sunsetMs: number;
  /** Whether the sun has already set. */
  late: boolean;
}

export const navLightsBannerMessage = ({ sunsetMs, late }: SunsetNews, timeZone?: string) =>
  `SUNSET${late ? ' WAS' : ''} ${formatSunsetClock(sunsetMs, timeZone)} — DON'T FORGET YOUR NAV LIGHTS.`;

export const navLightsNotification = ({ sunsetMs, late }: SunsetNews, timeZone?: string) => ({
  title: 'Nav lights reminder',
  body: `Sunset ${late ? 'was at' : 'at'} ${formatSunsetClock(sunsetMs, timeZone)}. Don't forget your navigation lights. A reminder of the hour only — it cannot see your lights.`,
});

export const NAV_LIGHTS_WORDS = {
  label: 'NAV LIGHTS REMINDER',
  off: 'Off on this device. Turned on, it reminds you once an evening, before sunset where the boat is.',
  on: 'Once an evening, before sunset where the boat is — on this device only.',
  leadLabel: 'Remind before sunset',
  leads: { 0: 'At sunset', 15: '15 min', 30: '30 min', 60: '1 hr' },
  dismiss: 'Dismiss the nav lights reminder',
  detail:
    'A reminder of the hour, not an alarm — do not rely on it. It is worked out from the time of sunset where the boat is. ZAVO cannot see your lights, does not know whether you are under way or at anchor, and says nothing about which lights to show. It cannot see fog, rain or haze: in restricted visibility lights are needed by day too, and no reminder comes. With no position it stays silent rather than guess, and it comes only while ZAVO is open.',
  desktopDetail:
    'On this computer it also appears as a system notification, so a window in the background is enough.',
  webDetail:
    'In a browser it appears on the chart, and as a browser notification only if this site already has permission — ZAVO never asks for it.',
} as const;
