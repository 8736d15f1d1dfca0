const PAIR_FAILURES_PER_MIN_PER_ADDRESS = 5;
const PAIR_FAILURES_PER_MIN_TOTAL = 20;
const PAIR_LOCK_S = 60;
const MINUTE_MS = 60_000;

/** Stops pairing, for everybody, after too many failures within a minute. */
export class PairingLock {
  #failures: { at: number; address: string }[] = [];
  #until = 0;

  /** The seconds that are left; null while pairing is open. */
  leftS(now: number): number | null {
    return now < this.#until ? Math.ceil((this.#until - now) / 1000) : null;
  }

  forgetOld(now: number): void {
    this.#failures = this.#failures.filter(({ at }) => now - at < MINUTE_MS);
  }

  /** Answers whether pairing is locked by it. */
  count(address: string, now: number): boolean {
    this.forgetOld(now);
    this.#failures.push({ at: now, address });
    const fromHere = this.#failures.filter((failure) => failure.address === address).length;
    const isLocked =
      fromHere > PAIR_FAILURES_PER_MIN_PER_ADDRESS ||
      this.#failures.length > PAIR_FAILURES_PER_MIN_TOTAL;
    if (isLocked) this.#until = now + PAIR_LOCK_S * 1000;
    return isLocked;
  }
}
