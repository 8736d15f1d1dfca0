import { senderOf } from '../networks/hub-addresses.ts';
import { makeRoom } from './make-room.ts';

const PAIR_FAILURES_PER_MIN_PER_ADDRESS = 5;
const PAIR_LOCK_S = 60;
const MINUTE_MS = 60_000;
/** Whoever is declined again and again waits twice as long each time, up to this. */
const LONGEST_WAIT_MS = 3_600_000;
const MOST_ADDRESSES = 256;

interface Record {
  sender: string;
  failedAt: readonly number[];
  declined: number;
  lockedUntil: number;
}

/** Lets an address wait after too many failures within a minute, or a no. Nobody else is held up by them. */
export class PairingLock {
  readonly #records = new Map<string, Record>();

  /** The seconds that are left; null while the address may ask. */
  leftS(address: string, now: number): number | null {
    const { lockedUntil = 0 } = this.#records.get(address) ?? {};
    return now < lockedUntil ? Math.ceil((lockedUntil - now) / 1000) : null;
  }

  forgetOld(now: number): void {
    for (const [address, { failedAt, declined, lockedUntil }] of this.#records) {
      const isRecent = now - (failedAt.at(-1) ?? 0) < MINUTE_MS;
      const knownUntil = declined > 0 ? lockedUntil + LONGEST_WAIT_MS : lockedUntil;
      if (!isRecent && knownUntil <= now) this.#records.delete(address);
    }
  }

  count(address: string, now: number): void {
    const before = this.#of(address);
    const recent = before.failedAt.filter((at) => now - at < MINUTE_MS);
    const failedAt = [...recent, now].slice(-PAIR_FAILURES_PER_MIN_PER_ADDRESS - 1);
    const isLocked = failedAt.length > PAIR_FAILURES_PER_MIN_PER_ADDRESS;
    const lockedUntil = isLocked ? now + PAIR_LOCK_S * 1000 : before.lockedUntil;
    this.#records.set(address, { ...before, failedAt, lockedUntil });
  }

  /** The captain has said no. */
  decline(address: string, now: number): void {
    const before = this.#of(address);
    const waitMs = Math.min(PAIR_LOCK_S * 1000 * 2 ** before.declined, LONGEST_WAIT_MS);
    const lockedUntil = Math.max(before.lockedUntil, now + waitMs);
    this.#records.set(address, { ...before, declined: before.declined + 1, lockedUntil });
  }

  forgive(address: string): void {
    this.#records.delete(address);
  }

  #of(address: string): Record {
    const known = this.#records.get(address);
    if (!known) makeRoom(this.#records, MOST_ADDRESSES);
    return known ?? { sender: senderOf(address), failedAt: [], declined: 0, lockedUntil: 0 };
  }
}
