import { createHmac, timingSafeEqual } from 'node:crypto';
import { b64url, bytesOf } from '../hub-encoding.ts';

export const CHALLENGE_LIFETIME_S = 60;
/** Half of a challenge is its time and a random part, half the seal. */
const HALF_BYTES = 16;
const MOST_SERVED = 1024;

/**
 * What a phone signs to prove that it has its key now. Each says itself until when it is good, sealed by
 * this run: none is kept, so nobody can crowd out those of others.
 */
export class ProofChallenges {
  readonly #random: (count: number) => Uint8Array;
  readonly #key: Uint8Array;
  /** Each proves one thing only. */
  readonly #served = new Set<string>();

  constructor(random: (count: number) => Uint8Array) {
    this.#random = random;
    this.#key = random(32);
  }

  /** `now`: the time that no correction of the clock moves, in milliseconds. */
  issue(now: number): string {
    const head = Buffer.from(this.#random(HALF_BYTES));
    head.writeDoubleBE(now + CHALLENGE_LIFETIME_S * 1000);
    return b64url(Buffer.concat([head, this.#seal(head)]));
  }

  isOpen(challenge: unknown, now: number): challenge is string {
    const bytes = bytesOf(challenge, 2 * HALF_BYTES);
    if (!bytes || this.#served.has(String(challenge))) return false;
    const head = bytes.subarray(0, HALF_BYTES);
    return (
      timingSafeEqual(bytes.subarray(HALF_BYTES), this.#seal(head)) && now < head.readDoubleBE()
    );
  }

  close(challenge: string): void {
    this.#served.add(challenge);
    const [oldest = ''] = this.#served;
    if (this.#served.size > MOST_SERVED) this.#served.delete(oldest);
  }

  #seal(head: Uint8Array): Buffer {
    return createHmac('sha256', this.#key).update(head).digest().subarray(0, HALF_BYTES);
  }
}
