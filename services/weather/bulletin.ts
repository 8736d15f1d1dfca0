/*
 * Writes a marine forecast as lines of plain text, with winds and seas chosen by the kind of day.
 * Its times all derive from `issued`, the start of the current six hours in UTC, so calls within
 * that span give the same text for the same waters and day.
 */
import { OFFICE, type Water } from './waters.ts';

export type Day = 'calm' | 'gale';

const HOUR_MS = 3_600_000;
const DAYS = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'];

/**
 * One text for each entry of `periods`, in the same order; a missing one would be printed as
 * "undefined".
 */
const WIND: Readonly<Record<Day, readonly string[]>> = {
  calm: [
    'SW winds 5 to 10 kt. Seas 1 foot or less.',
    'Variable winds less than 5 kt. Seas 1 foot or less. Patchy fog after midnight.',
    'S winds 5 to 10 kt, increasing to 10 to 15 kt in the afternoon. Seas 1 to 2 ft.',
    'SW winds 10 to 15 kt. Seas 2 ft. A chance of showers.',
  ],
  gale: [
    'NE winds 30 to 35 kt with gusts up to 45 kt. Seas 9 to 13 ft. Rain.',
    'NE winds 35 to 40 kt with gusts up to 50 kt. Seas 12 to 16 ft. Rain with visibility 1 to 3 nm.',
    'N winds 25 to 30 kt, diminishing to 20 kt late. Seas 8 to 11 ft.',
    'NW winds 10 to 15 kt. Seas 4 to 6 ft.',
  ],
};

/** A forecast as the service writes it, for some waters, and when it was issued. */
export function bulletinFor(waters: readonly Water[], day: Day, now: number) {
  // At 14:20 UTC this gives 12:00, and the forecast expires at 00:00 of the next day.
  const issued = Math.floor(now / (6 * HOUR_MS)) * 6 * HOUR_MS;
  const expiry = stamp(issued + 12 * HOUR_MS);
  const today = new Date(issued).getUTCDay();
  // The remainder wraps the week: issued on a Saturday (6), the later periods are SUN and MON.
  const periods = [
    'TODAY',
    'TONIGHT',
    ...[1, 2].map((later) => DAYS[(today + later) % 7] ?? ''),
  ].map((label, index) => fold(`.${label}...${WIND[day][index]}`));
  const headline =
    day === 'gale' ? ['...GALE WARNING IN EFFECT UNTIL', 'TOMORROW EVENING...', ''] : [];
  const text = [
    '000',
    `FZUS51 K${OFFICE} ${stamp(issued)}`,
    '',
    'Invented sample forecast. Not for navigation.',
    '',
    // A long list of zones goes on in the next line.
    `${waters.map(({ id }, index) => (index === 0 ? id : id.slice(3))).join('-\n')}-${expiry}-`,
    ...waters.map(({ name }) => fold(`${name}-`)),
    issueLine(issued),
    '',
    ...headline,
    ...periods,
    '',
    'Winds and seas higher in and near thunderstorms.',
    '',
    '$$',
  ].join('\n');
  return { issued, text };
}

/** "160315": day, hour and minute. */
const stamp = (time: number): string =>
  new Date(time).toISOString().slice(8, 16).replace(/[T:]/g, '');

function issueLine(time: number): string {
  // "Tue, 16 Dec 2025 12:00:00 GMT" parts at the comma and the spaces.
  const [weekday, day, month, year] = new Date(time).toUTCString().split(/,? /);
  const hour = new Date(time).getUTCHours();
  // Hours 0 and 12 both leave 0 and are written as 12. The fixed "00" holds because `issued` falls
  // on a full hour.
  return `${hour % 12 || 12}00 ${hour < 12 ? 'AM' : 'PM'} GMT ${weekday} ${month} ${Number(day)} ${year}`;
}

const fold = (text: string): string => text.replace(/(.{1,65})(?: |$)/g, '$1\n').trimEnd();
