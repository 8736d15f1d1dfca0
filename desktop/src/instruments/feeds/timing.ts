export type Timer = ReturnType<typeof setTimeout>;

/** The clock and the timers that a part runs on, so that a check can run time by hand. */
export interface Timing {
  now(): number;
  setTimer(run: () => void, ms: number): Timer;
  clearTimer(timer: Timer): void;
}

export const systemTiming: Timing = {
  now: () => Date.now(),
  setTimer: (run, ms) => setTimeout(run, ms),
  clearTimer: (timer) => clearTimeout(timer),
};

/** One timer. Setting it again cancels what it was set to before. */
export class Alarm {
  readonly #timing: Timing;
  #timer: Timer | null = null;

  constructor(timing: Timing) {
    this.#timing = timing;
  }

  get isSet(): boolean {
    return this.#timer !== null;
  }

  set(ms: number, run: () => void): void {
    this.cancel();
    this.#timer = this.#timing.setTimer(() => {
      this.#timer = null;
      run();
    }, ms);
  }

  cancel(): void {
    if (this.#timer !== null) this.#timing.clearTimer(this.#timer);
    this.#timer = null;
  }
}
