const RATE_WINDOW_MS = 10_000;
const BUCKETS = RATE_WINDOW_MS / 1000;
const EXACT_ARRIVALS = 32;

/**
 * How often something arrived in the last ten seconds: exact for what is slow, by whole seconds for
 * what is fast, and of one size for both.
 */
export class RateWindow {
  /** The times of the latest arrivals, in a ring. */
  readonly #recent = new Float64Array(EXACT_ARRIVALS).fill(Number.NEGATIVE_INFINITY);
  #added = 0;
  /** Arrivals in each of the seconds up to the newest, in a ring. */
  readonly #counts = new Uint32Array(BUCKETS);
  #second = Number.NEGATIVE_INFINITY;
  /** When the clock was set back, by its new time. */
  #setBackAt = Number.NEGATIVE_INFINITY;

  add(at: number): void {
    this.#recent[this.#added % EXACT_ARRIVALS] = at;
    this.#added++;
    const second = Math.floor(at / 1000);
    if (second <= this.#second - BUCKETS) {
      this.#second = Number.NEGATIVE_INFINITY;
      this.#setBackAt = at;
    }
    this.#advance(second);
    this.#counts[bucket(second)]!++;
  }

  /** `since` is when counting began. */
  perSecond(now: number, since: number): number {
    const begun = since > now ? this.#setBackAt : since;
    const inside = this.#recent.filter((at) => at > now - RATE_WINDOW_MS && at <= now).length;
    if (inside < EXACT_ARRIVALS) return inside / seconds(now - begun);

    this.#advance(Math.floor(now / 1000));
    const oldest = (this.#second - BUCKETS + 1) * 1000;
    const total = this.#counts.reduce((sum, count) => sum + count, 0);
    return total / seconds(now - Math.max(begun, oldest));
  }

  /** Empties the seconds that have passed without an arrival. */
  #advance(second: number): void {
    if (second - this.#second >= BUCKETS) {
      this.#counts.fill(0);
      this.#second = second;
    }
    while (this.#second < second) {
      this.#second++;
      this.#counts[bucket(this.#second)] = 0;
    }
  }
}

const bucket = (second: number): number => ((second % BUCKETS) + BUCKETS) % BUCKETS;

/** At least one, so that the first arrivals make no storm, and no more than the window has. */
const seconds = (ms: number): number => Math.min(BUCKETS, Math.max(1, ms / 1000));
