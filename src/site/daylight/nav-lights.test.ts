import { expect, it } from 'vitest';
import { type NavLightsPlace, nextSunset, scheduleNavLightsReminder } from './nav-lights.ts';
import { navLightsStatus } from './nav-lights-words.ts';

const PLYMOUTH: NavLightsPlace = { lat: 50.37, lon: -4.14, source: 'fix' };
const SVALBARD: NavLightsPlace = { lat: 78.22, lon: 15.65, source: 'lastKnown' };
const NOON = Date.parse('2024-09-10T12:00Z');
const SUNSET = nextSunset(NOON, PLYMOUTH.lat, PLYMOUTH.lon) ?? 0;
const MINUTE = 60_000;
const ZONE = 'Europe/London';

it.each<{
  name: string;
  minutes: number;
  reminded?: number;
  place?: NavLightsPlace;
  status: string;
}>([
  { name: 'by day', minutes: -300, status: 'REMINDER 19:26 · SUNSET 19:41' },
  { name: 'at the time', minutes: -15, status: 'REMINDER DUE · SUNSET 19:41' },
  { name: 'an hour late', minutes: 59, status: 'REMINDER DUE · SUNSET 19:41' },
  { name: 'too late', minutes: 61, status: 'REMINDER TOMORROW 19:23 · SUNSET 19:38' },
  {
    name: 'once an evening',
    minutes: -10,
    reminded: SUNSET,
    status: 'REMINDER TOMORROW 19:23 · SUNSET 19:38',
  },
  { name: 'without a position', minutes: 0, place: undefined, status: 'NO POSITION — NO REMINDER' },
])('$name: $status', (evening) => {
  const nowMs = SUNSET + evening.minutes * MINUTE;
  const schedule = scheduleNavLightsReminder({
    enabled: true,
    lead: 15,
    nowMs,
    place: 'place' in evening ? (evening.place ?? null) : PLYMOUTH,
    lastRemindedSunsetMs: evening.reminded ?? null,
  });
  expect(navLightsStatus(schedule, nowMs, ZONE)).toBe(evening.status);
});

it.each([
  ['2024-06-20', 'THE SUN STAYS UP HERE — NO SUNSET, NO REMINDER · LAST POSITION'],
  ['2024-12-20', 'THE SUN STAYS DOWN HERE — NO SUNSET, NO REMINDER · LAST POSITION'],
])('says why there is none in the Arctic on %s', (date, status) => {
  const nowMs = Date.parse(date);
  const schedule = scheduleNavLightsReminder({
    enabled: true,
    lead: 0,
    nowMs,
    place: SVALBARD,
    lastRemindedSunsetMs: null,
  });
  expect(navLightsStatus(schedule, nowMs, ZONE)).toBe(status);
});
