import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { RateLimit } from '../framing/rate-limit.ts';

/** More than any boat has on one port. Whoever floods it can take on any number of addresses. */
export const UDP_MAX_SENDERS = 8;
/** After so long a silence, the place of a sender is free. */
const SILENCE_MS = 30_000;

/** Lets each sender through so often. When there are too many, those that were there first stay. */
export class SenderLimits {
  readonly #perSecond: number;
  readonly #now: () => number;
  readonly #senders = new Map<string, { rate: RateLimit; heardAt: number }>();

  constructor(perSecond: number, now: () => number) {
    this.#perSecond = perSecond;
    this.#now = now;
  }

  /** A sender that somebody listens to by its address always has a place. */
  admits(sender: string, isWanted: boolean): boolean {
    const now = this.#now();
    const known = this.#senders.get(sender);
    if (!known && !isWanted && !this.#hasPlace(now)) return false;
    const rate = known?.rate ?? new RateLimit(this.#perSecond, 1000, this.#now);
    this.#senders.set(sender, { rate, heardAt: now });
    return rate.admits();
  }

  #hasPlace(now: number): boolean {
    if (this.#senders.size < UDP_MAX_SENDERS) return true;
    for (const [sender, { heardAt }] of this.#senders)
      if (elapsedMs(heardAt, now) >= SILENCE_MS) this.#senders.delete(sender);
    return this.#senders.size < UDP_MAX_SENDERS;
  }
}
