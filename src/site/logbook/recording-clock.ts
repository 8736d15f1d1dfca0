export interface Clocks {
  /** The device's clock, which anybody may set. */
  now(): number;
  /** Milliseconds that only go on. They may stand still while the device sleeps. */
  ticks(): number;
}

export const DEVICE_CLOCKS: Clocks = { now: Date.now, ticks: () => performance.now() };

/** Two clocks never go quite alike, and one that is being put right is slower for a while. */
const UNEVEN_MS = 50;

/**
 * The time of a passage: the device's own, until somebody sets that back. From then on it goes on by
 * what has passed, so that every fix comes after the one before. Every page that hears fixes has one,
 * and none of them may stop while another page writes.
 */
export class RecordingClock {
  readonly #clocks: Clocks;
  #aheadMs = 0;
  #last = 0;
  #lastTicks = 0;

  constructor(clocks: Clocks = DEVICE_CLOCKS) {
    this.#clocks = clocks;
    this.reset();
  }

  /** How far it is ahead of the device's clock. */
  get aheadMs(): number {
    this.now();
    return this.#aheadMs;
  }

  /** Follows the device's clock again. */
  reset(): void {
    this.goOn(0, 0);
  }

  /** Resumes after `notBefore`, as far ahead of the device's clock as it was when last seen. */
  goOn(notBefore: number, aheadMs: number): void {
    this.#aheadMs = aheadMs;
    this.#last = notBefore;
    this.#lastTicks = this.#clocks.ticks();
    this.now();
  }

  /** Goes as that of another page does now, however long ago the passage was last heard of. */
  goWith(aheadMs: number): void {
    this.goOn(this.#clocks.now() + aheadMs, aheadMs);
  }

  now(): number {
    const device = this.#clocks.now();
    const ticks = this.#clocks.ticks();
    const least = this.#last + ticks - this.#lastTicks;
    // The device's clock may have been put right again.
    const isRight = Math.abs(device - least) <= Math.abs(device + this.#aheadMs - least);
    const told = device + (isRight ? 0 : this.#aheadMs);
    const now = least - told > UNEVEN_MS ? Math.round(least) : told;
    this.#aheadMs = now - device;
    this.#last = now;
    this.#lastTicks = ticks;
    return now;
  }

  /** The passage's time of a moment that the device's clock has told just now. */
  timeOf(at: number): number {
    const now = this.now();
    return Math.min(now, at + this.#aheadMs);
  }
}
