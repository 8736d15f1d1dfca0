const BASE_MS = 30_000;
const LONGEST_MS = 600_000;

/** When downloads that failed are worth another try; the waits double. */
export class RetryTimes {
  readonly #now: () => number;
  readonly #entries = new Map<string, { attempts: number; notBefore: number }>();

  constructor(now: () => number) {
    this.#now = now;
  }

  backOff(id: string, { isFirstFree = false } = {}): void {
    const attempts = this.#entries.get(id)?.attempts ?? 0;
    const isFree = isFirstFree && attempts === 0;
    const waitMs = isFree ? 0 : Math.min(BASE_MS * 2 ** attempts, LONGEST_MS);
    this.#entries.set(id, { attempts: attempts + 1, notBefore: this.#now() + waitMs });
  }

  forget(id: string): void {
    this.#entries.delete(id);
  }

  isDue(id: string): boolean {
    return this.#leftMs(this.#entries.get(id)?.notBefore ?? 0) === 0;
  }

  /** Null when nothing waits. */
  untilNextMs(): number | null {
    const waits = [...this.#entries.values()]
      .map(({ notBefore }) => this.#leftMs(notBefore))
      .filter((ms) => ms > 0);
    return waits.length > 0 ? Math.min(...waits) : null;
  }

  /** No wait is longer: the clock was set back. */
  #leftMs(notBefore: number): number {
    const ms = notBefore - this.#now();
    return ms > LONGEST_MS ? 0 : Math.max(0, ms);
  }
}
