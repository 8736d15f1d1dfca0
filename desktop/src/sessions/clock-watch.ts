import { CLOCK_STEP_MS, formatDuration } from './machine-facts.ts';

export const CLOCK_POLL_MS = 15_000;
const CLOCK_STEP_LINES = 5;

export interface ClockReading {
  now: number;
  uptimeMs: number;
}

/**
 * A board without a clock of its own starts with an old time, which then jumps. Against the machine's
 * uptime every jump shows, and the log can say how far its earlier lines are off.
 */
export class ClockWatch {
  readonly #start: ClockReading;
  #drift = 0;
  #told = 0;
  #done = false;

  constructor(start: ClockReading) {
    this.#start = start;
  }

  /** The clock is right now; nothing more will be told. */
  get done(): boolean {
    return this.#done;
  }

  observe({ now, uptimeMs, synced }: ClockReading & { synced: boolean }): string | null {
    if (this.#done) return null;
    const drift = now - this.#start.now - (uptimeMs - this.#start.uptimeMs);
    if (synced) {
      this.#done = true;
      return `synchronised; ${describeOffset(drift)}`;
    }
    const step = drift - this.#drift;
    this.#drift = drift;
    if (Math.abs(step) < CLOCK_STEP_MS || this.#told >= CLOCK_STEP_LINES) return null;
    this.#told += 1;
    const [way, read] = step > 0 ? ['forward', 'early'] : ['back', 'late'];
    return `the clock was stepped ${way} by ${formatDuration(step)}, with no sync confirmed (systemd-timesyncd's mark is absent) — lines before this one read up to that much ${read}`;
  }
}

export function describeOffset(drift: number): string {
  const seconds = Math.round(Math.abs(drift) / 1000);
  if (seconds < 1) return 'was off by under 1 s';
  const [side, read] = drift > 0 ? ['behind', 'early'] : ['ahead', 'late'];
  return `was off by ${seconds} s (it was ${formatDuration(drift)} ${side}: this session's earlier lines read that much ${read})`;
}
