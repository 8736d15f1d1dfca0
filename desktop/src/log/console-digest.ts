import type { ShellPage } from '../../shell/shell.ts';

const DIGEST_REPEAT_MS = 600_000;
const DIGEST_MAX_KINDS = 100;
const KIND_CHARS = 160;

export type PageMessageLevel = 'warning' | 'error';

interface Told {
  at: number;
  /** How many more of its kind came since it was last written. */
  more: number;
}

/**
 * A page can print the same warning a thousand times a minute. The log gets the first of each kind,
 * and now and then how many more there were.
 */
export class ConsoleDigest {
  readonly #kinds = new Map<string, Told>();
  #performance: Told | null = null;

  /** What to log for a message of the page, or null. */
  next(level: PageMessageLevel, message: string, now: number): string | null {
    if (/^\s*(\[\.WebGL-[^\]]*\]\s*)?performance warning:/i.test(message))
      return this.#performanceWarning(level, message, now);
    if (/^\s*WebGL: too many errors\b/.test(message)) return this.#lastError(level, message, now);
    const known = this.#kinds.size < DIGEST_MAX_KINDS;
    const own = `${level}: ${kindOf(message)}`;
    const kind = known || this.#kinds.has(own) ? own : `${level}: (other kinds)`;
    const told = this.#kinds.get(kind);
    if (!told) {
      this.#kinds.set(kind, { at: now, more: 0 });
      return `${level}: ${message}`;
    }
    const more = countMore(told, now);
    return more === null ? null : `${level}, ${more} more since it was last told: ${message}`;
  }

  #performanceWarning(level: PageMessageLevel, message: string, now: number): string | null {
    if (!this.#performance) {
      this.#performance = { at: now, more: 0 };
      return `${level}: ${message} (WebGL performance warnings are counted from here, not logged one by one)`;
    }
    const more = countMore(this.#performance, now);
    return more === null
      ? null
      : `${level}: ${more} more WebGL performance warnings since they were last counted`;
  }

  #lastError(level: PageMessageLevel, message: string, now: number): string {
    const more = this.#performance?.more ?? 0;
    if (this.#performance) this.#performance = { at: now, more: 0 };
    const counted =
      more > 0 ? `; ${more} WebGL performance warnings since they were last counted` : '';
    return `${level}: ${message} — the web view prints no further WebGL errors for this context, so a GL error after this line will not be in this log (a lost context still is: the chart logs that itself)${counted}`;
  }
}

/** Logs what a page prints, as far as it is a warning or worse. */
export function digestConsole(digest: ConsoleDigest, page: Pick<ShellPage, 'on'>): void {
  page.on('console', ({ level, text }) => {
    if (level !== 'warning' && level !== 'error') return;
    const line = digest.next(level, text, Date.now());
    if (line !== null) console.log(`[page] ${line}`);
  });
}

/** How many there were since the last telling, when it is time to tell again. */
function countMore(told: Told, now: number): number | null {
  told.more += 1;
  if (now - told.at < DIGEST_REPEAT_MS) return null;
  const { more } = told;
  told.at = now;
  told.more = 0;
  return more;
}

const kindOf = (message: string): string =>
  message
    .slice(0, KIND_CHARS * 20)
    .replace(/[a-z][a-z\d+.-]{0,30}:\/\/\S*/gi, '<url>')
    .replace(/\d+/g, '#')
    .slice(0, KIND_CHARS);
