import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { areaOf, type ConsoleLevel, localStamp, recordOf, scrub } from './log-text.ts';

export const LOG_DIRNAME = 'logs';
export const LOG_FILE = 'dudariva.log';
export const LOG_PREVIOUS = 'dudariva.1.log';

const LOG_MAX_BYTES = 1024 * 1024;
const LOG_RATE = { lines: 120, ms: 60_000 };
const PENDING_MAX = 200;

export interface AppLogOptions {
  maxBytes?: number;
  now?: () => number;
  pid?: number;
  /** The user's home folder, written "~". */
  home?: string;
  rate?: { lines: number; ms: number };
  /** Hears of the first line that could not be written, and of no other. */
  onFailure?: (failure: unknown) => void;
}

/**
 * What the application did, for whoever has to find out later. Every line is on the disk before the
 * call returns, so that a crash takes none with it.
 */
export class AppLog {
  readonly #options: AppLogOptions;
  readonly #maxBytes: number;
  readonly #rate: { lines: number; ms: number };
  #dir: string | null = null;
  #pending: string[] = [];
  #minute: { since: number; written: number; dropped: number } | null = null;
  #failed = false;
  /** A full disk may have taken the beginning of a line. */
  #torn = false;

  constructor(options: AppLogOptions = {}) {
    this.#options = options;
    this.#maxBytes = options.maxBytes ?? LOG_MAX_BYTES;
    this.#rate = options.rate ?? LOG_RATE;
  }

  /** The log folder once it is known. */
  get dir(): string | null {
    return this.#dir;
  }

  /** Begins to write, first what was held until now. */
  open(dir: string): void {
    this.#dir = dir;
    try {
      mkdirSync(dir, { recursive: true });
    } catch (failure) {
      this.#report(failure);
    }
    for (const line of this.#pending.splice(0)) this.#append(dir, line);
  }

  /** Forgets what was held: this copy writes no log. */
  discard(): void {
    this.#pending = [];
  }

  write(area: string, message: string): void {
    const now = this.#options.now?.() ?? Date.now();
    const { lines, ms } = this.#rate;
    // A clock that was set back must not keep the old minute open.
    if (!this.#minute || Math.abs(now - this.#minute.since) >= ms) {
      const dropped = this.#minute?.dropped ?? 0;
      this.#minute = { since: now, written: 0, dropped: 0 };
      if (dropped > 0) {
        this.#minute.written += 1;
        this.#queue(now, 'log', `${dropped} lines dropped — more than ${lines} in a minute`);
      }
    }
    if (this.#minute.written >= lines) {
      this.#minute.dropped += 1;
      return;
    }
    this.#minute.written += 1;
    this.#queue(now, area, message);
  }

  #queue(now: number, area: string, message: string): void {
    const { pid = process.pid, home } = this.#options;
    const line = `${localStamp(new Date(now))} ${pid} [${areaOf(area)}] ${scrub(message, home)}\n`;
    if (this.#dir !== null) this.#append(this.#dir, line);
    else if (this.#pending.length < PENDING_MAX) this.#pending.push(line);
  }

  #append(dir: string, whole: string): void {
    const line = this.#torn ? `\n${whole}` : whole;
    const file = join(dir, LOG_FILE);
    try {
      const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
      if (size > 0 && size + Buffer.byteLength(line) > this.#maxBytes)
        renameSync(file, join(dir, LOG_PREVIOUS));
      try {
        appendFileSync(file, line);
      } catch (failure) {
        if ((failure as NodeJS.ErrnoException).code !== 'ENOENT') throw failure;
        mkdirSync(dir, { recursive: true });
        appendFileSync(file, line);
      }
      this.#torn = false;
    } catch (failure) {
      this.#torn = true;
      this.#report(failure);
    }
  }

  #report(failure: unknown): void {
    if (this.#failed) return;
    this.#failed = true;
    try {
      this.#options.onFailure?.(failure);
    } catch {
      // A log that can't be written has nowhere to report it.
    }
  }
}

type ConsoleFunctions = Record<ConsoleLevel, (...args: unknown[]) => void>;

/** Copies what goes to the console into the log. Logging never fails its caller. */
export function teeConsole(log: Pick<AppLog, 'write'>, target: ConsoleFunctions = console): void {
  for (const level of ['log', 'warn', 'error'] as const) {
    const own = target[level].bind(target);
    target[level] = (...args) => {
      own(...args);
      try {
        const record = recordOf(level, args);
        if (record) log.write(record.area, record.message);
      } catch {
        // The value can't even be described; the line does without it.
      }
    };
  }
}
