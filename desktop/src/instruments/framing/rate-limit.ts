import { elapsedMs } from '../../../../src/lib/elapsed.ts';

/** Lets so many through in a window of time. The next window opens with the first one after it. */
export class RateLimit {
  readonly #most: number;
  readonly #windowMs: number;
  readonly #now: () => number;
  #start = 0;
  #taken = 0;

  constructor(most: number, windowMs: number, now: () => number) {
    this.#most = most;
    this.#windowMs = windowMs;
    this.#now = now;
  }

  admits(): boolean {
    const now = this.#now();
    if (elapsedMs(this.#start, now) >= this.#windowMs) {
      this.#start = now;
      this.#taken = 0;
    }
    if (this.#taken >= this.#most) return false;
    this.#taken++;
    return true;
  }
}
