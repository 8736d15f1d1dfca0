/** Waits after one, two, and more attempts in vain. */
const WAITS_MS = [30_000, 60_000, 120_000];

/** When to try again what has failed: at once, then at longer and longer intervals. */
export class BackOff {
  #attempts = 0;
  #nextAt = 0;

  isDue(now: number): boolean {
    return now >= this.#nextAt;
  }

  /** An attempt is made, or has failed. */
  wait(now: number): void {
    this.#nextAt = now + WAITS_MS[Math.min(this.#attempts, WAITS_MS.length - 1)]!;
    this.#attempts += 1;
  }

  /** Nothing is left to try. */
  reset(): void {
    this.#attempts = 0;
    this.#nextAt = 0;
  }
}
