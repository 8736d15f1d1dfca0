/** How one line of the app log is written, and what never gets into it. */

const LOG_LINE_MAX_CHARS = 2000;
/** What may follow can't change the line's first characters any more. */
const SCRUBBED_CHARS = 20_000;

/** A quote, also one inside a text that was quoted before. */
const QUOTE = String.raw`\\*["']`;
const QUOTED = String.raw`\\*"[^"]*"|\\*'[^']*'`;

const SECRETS: readonly (readonly [RegExp, string])[] = [
  // Queries and fragments of addresses: the chart's holds a position.
  [/(?<!\w)([a-z][a-z\d+.-]{0,30}:\/\/[^\s?#"'<>]*)[?#][^\s"'<>]*/gi, '$1?…'],
  [/[$!][A-Z]{5},\S*/g, '[sentence]'],
  [/(?<![\w.%+-])[\w.%+-]+@[A-Za-z\d.-]+\.[A-Za-z]{2,}/g, '[email]'],
  // Compact web tokens begin with the letters that stand for {" there.
  [/(?<!\w)eyJ[\w-]*\.[\w-]+\.[\w-]*/g, '[token]'],
  [/(?<!\w)(bearer)\s+[^\s,;"']+/gi, '$1 [token]'],
  // The scheme and what follows it: "Basic" alone is no secret, its value is a password.
  [
    new RegExp(
      String.raw`(?<!\w)(authorization(?:${QUOTE})?\s*[:=]\s*(?:${QUOTE})?)(?!bearer\b)(?:[a-z][\w-]*\s+)?[^\s,;"'⏎]+`,
      'gi',
    ),
    '$1[token]',
  ],
  [
    new RegExp(
      String.raw`(?<!\w)((?:token|apikey|api_key|access_token|refresh_token)(?:${QUOTE})?\s*[:=]\s*)(?:${QUOTED}|[^\s,;]+)`,
      'gi',
    ),
    '$1[token]',
  ],
  [/[\w-]{40,}/g, '[redacted]'],
  [/(?<![\w.])-?\d{1,3}\.\d+(?![\d.])(?:\s*[,;/]\s*|\s+)-?\d{1,3}\.\d+(?![\d.])/g, '[position]'],
  [/(?<![\w.])-?\d+\.\d{4,}(?![\d.])/g, '[number]'],
  // A vessel's MMSI has nine digits; it is taken out of the log.
  [/(?<![\w.])\d{9}(?![\w.])/g, '[number]'],
];

/** A message as one line without the home folder, secrets and positions, cut to its full length. */
export function scrub(text: string, home?: string): string {
  let line = text
    .slice(0, SCRUBBED_CHARS)
    .replace(/\s+/g, (blanks) => (/[\r\n]/.test(blanks) ? ' ⏎ ' : blanks));
  if (home !== undefined && home.length > 1) line = line.replaceAll(home, '~');
  for (const [secret, shown] of SECRETS) line = line.replace(secret, shown);
  return line.length > LOG_LINE_MAX_CHARS ? `${line.slice(0, LOG_LINE_MAX_CHARS)}…` : line;
}

/** The local time with its offset: "2026-05-01T14:03:07.412+02:00". */
export function localStamp(date: Date): string {
  const east = -date.getTimezoneOffset();
  const pad = (value: number, digits = 2) => String(Math.abs(value)).padStart(digits, '0');
  const day = [pad(date.getFullYear(), 4), pad(date.getMonth() + 1), pad(date.getDate())].join('-');
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => pad(part));
  const offset = `${pad(Math.trunc(east / 60))}:${pad(east % 60)}`;
  return `${day}T${time.join(':')}.${pad(date.getMilliseconds(), 3)}${east < 0 ? '-' : '+'}${offset}`;
}

/** One argument of a console call. */
export function describeValue(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return value.stack ?? `${value.name}: ${value.message}`;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

export type ConsoleLevel = 'log' | 'warn' | 'error';

export interface LogRecord {
  area: string;
  message: string;
}

/** A console message that begins with its area in brackets; others count when they are a warning. */
export function recordOf(level: ConsoleLevel, args: readonly unknown[]): LogRecord | null {
  const text = args.map(describeValue).join(' ');
  const [, area, message] = /^\[([A-Za-z][\w-]{0,23})\]\s?(.*)$/s.exec(text) ?? [];
  if (area !== undefined && message !== undefined) return { area, message };
  return level === 'log' ? null : { area: level, message: text };
}

export const areaOf = (area: string): string => area.replace(/[^\w-]/g, '').slice(0, 24) || 'log';
