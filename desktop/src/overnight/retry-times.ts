import { elapsedMs } from '../../../src/lib/elapsed.ts';

const BASE_MS = 30_000;
const LONGEST_MS = 600_000;

/** When downloads that failed are worth another try; the waits double. */
export class RetryTimes {
  readonly #now: () => number;
  readonly #entries = new Map<string, { attempts: number; at: number; waitMs: number }>();

  constructor(now: () => number) {
    this.#now = now;
  }

  backOff(id: string, { isFirstFree = false } = {}): void {
    const attempts = this.#entries.get(id)?.attempts ?? 0;
    const isFree = isFirstFree && attempts === 0;
    const waitMs = isFree ? 0 : Math.min(BASE_MS * 2 ** attempts, LONGEST_MS);
    this.#entries.set(id, { attempts: attempts + 1, at: this.#now(), waitMs });
  }

  forget(id: string): void {
    this.#entries.delete(id);
  }

  isDue(id: string): boolean {
    return this.#leftMs(id) <= 0;
  }

  /** Null when nothing waits. */
  untilNextMs(): number | null {
    const waits = [...this.#entries.keys()].map((id) => this.#leftMs(id)).filter((ms) => ms > 0);
    return waits.length > 0 ? Math.min(...waits) : null;
  }

  #leftMs(id: string): number {
    const entry = this.#entries.get(id);
    return entry ? entry.waitMs - elapsedMs(entry.at, this.#now()) : 0;
  }
}
