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

/** A wait that `cut` can end early. */
export function pause(timing: Timing, ms: number, cut: AbortSignal): Promise<void> {
  const limit = new Alarm(timing);
  return new Promise((resolve) => {
    const end = () => {
      limit.cancel();
      cut.removeEventListener('abort', end);
      resolve();
    };
    cut.addEventListener('abort', end);
    limit.set(ms, end);
    if (cut.aborted) end();
  });
}
