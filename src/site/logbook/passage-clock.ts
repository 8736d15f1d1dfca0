/** Dates and clock times as they were where a passage began. */

type Kind = 'date' | 'clock' | 'zone';

const FORMS: Readonly<Record<Kind, Intl.DateTimeFormatOptions>> = {
  date: { month: 'numeric', day: 'numeric' },
  clock: { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
  zone: { timeZoneName: 'short' },
};
const MONTHS = 'JAN FEB MAR APR MAY JUN JUL AUG SEP OCT NOV DEC'.split(' ');

const formatters = new Map<string, Intl.DateTimeFormat | null>();

/** Null for a zone that this platform doesn't know. */
function formatterOf(kind: Kind, zone: string | null): Intl.DateTimeFormat | null {
  const key = `${kind} ${zone}`;
  const known = formatters.get(key);
  if (known !== undefined) return known;
  let made: Intl.DateTimeFormat | null = null;
  try {
    made = new Intl.DateTimeFormat('en-US', { ...FORMS[kind], timeZone: zone || undefined });
  } catch {
    // A zone that the device doesn't know gives way to the device's own.
  }
  formatters.set(key, made);
  return made;
}

function partsAt(kind: Kind, at: number, zone: string | null): Partial<Record<string, string>> {
  const formatter = formatterOf(kind, zone) ?? formatterOf(kind, null);
  return Object.fromEntries(
    (formatter?.formatToParts(at) ?? []).map(({ type, value }) => [type, value]),
  );
}

/** JAN 5 */
export function dateLabel(at: number, zone: string | null): string {
  const { month = '1', day = '' } = partsAt('date', at, zone);
  return `${MONTHS[Math.min(12, Math.max(1, Number(month))) - 1]} ${day}`;
}

/** 14:05 */
export function clockLabel(at: number, zone: string | null): string {
  const { hour = '0', minute = '0' } = partsAt('clock', at, zone);
  return `${String(Number(hour) % 24).padStart(2, '0')}:${minute.padStart(2, '0')}`;
}

/** EST, or nothing where the zone is not known. */
export const zoneLabel = (at: number, zone: string | null): string =>
  (zone && formatterOf('zone', zone) && partsAt('zone', at, zone).timeZoneName) || '';
