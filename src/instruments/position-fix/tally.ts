import { RateWindow } from './rate-window.ts';

/** How often something was heard, and when last. */
export class Tally {
  count = 0;
  lastAt = 0;
  readonly #rate = new RateWindow();

  add(now: number): void {
    this.count += 1;
    this.lastAt = now;
    this.#rate.add(now);
  }

  /** `since` is when counting began. */
  perSecond(now: number, since: number): number {
    return this.#rate.perSecond(now, since);
  }
}
