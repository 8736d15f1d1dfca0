import { senderOf } from '../networks/hub-addresses.ts';
import { makeRoom } from './make-room.ts';

const PAIR_FAILURES_PER_MIN_PER_ADDRESS = 5;
const PAIR_LOCK_S = 60;
const MINUTE_MS = 60_000;
const MOST_ADDRESSES = 256;

interface Failures {
  sender: string;
  at: readonly number[];
  lockedUntil: number;
}

/** Lets an address wait after too many failures within a minute. Nobody else is held up by them. */
export class PairingLock {
  readonly #failures = new Map<string, Failures>();

  /** The seconds that are left; null while the address may ask. */
  leftS(address: string, now: number): number | null {
    const { lockedUntil = 0 } = this.#failures.get(address) ?? {};
    return now < lockedUntil ? Math.ceil((lockedUntil - now) / 1000) : null;
  }

  forgetOld(now: number): void {
    for (const [address, { at, lockedUntil }] of this.#failures) {
      const isRecent = now - (at.at(-1) ?? 0) < MINUTE_MS;
      if (!isRecent && lockedUntil <= now) this.#failures.delete(address);
    }
  }

  count(address: string, now: number): void {
    const before = this.#failures.get(address);
    const recent = (before?.at ?? []).filter((at) => now - at < MINUTE_MS);
    const at = [...recent, now].slice(-PAIR_FAILURES_PER_MIN_PER_ADDRESS - 1);
    const isLocked = at.length > PAIR_FAILURES_PER_MIN_PER_ADDRESS;
    const lockedUntil = isLocked ? now + PAIR_LOCK_S * 1000 : (before?.lockedUntil ?? 0);
    if (!before) makeRoom(this.#failures, MOST_ADDRESSES);
    this.#failures.set(address, { sender: senderOf(address), at, lockedUntil });
  }
}
