import { haversineMetres, KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { makesWay } from '../ais/encounter.ts';
import type { FixSample } from './fix-sample.ts';

export const RECEIVER_TUNING = {
  /** After so long without a fix, a receiver gives way to another that has one. */
  givesWayAfterMs: 4000,
  /** What one receiver said counts for the fixes of another for so long. */
  lendsForMs: 3000,
  /** Receivers no further apart than this are aboard the same boat. */
  aboardWithinM: 50,
};

/** What a receiver has to say of the boat's place, the least first. */
const RANKS = { noFix: 0, position: 1, fullFix: 2 } as const;
export type ReceiverWord = keyof typeof RANKS;

const NEVER = Number.NEGATIVE_INFINITY;

/** More than send positions on any boat's network. */
const MAX_OTHERS = 16;

/**
 * Which of the receivers on one connection speaks for the boat. They are not mixed: one goes on for as
 * long as it does well, and another takes its place when it has had as much to say for a while.
 */
export class SpeakingReceiver<Id> {
  readonly #givesWayAfterMs: number;
  #id: Id | null = null;
  /** When the one that speaks last said at least as much, by rank. */
  readonly #saidAt = [NEVER, NEVER, NEVER];
  /** When another one last had a fix. */
  #heirAt = NEVER;
  readonly #others = new Set<Id>();

  constructor(givesWayAfterMs = RECEIVER_TUNING.givesWayAfterMs) {
    this.#givesWayAfterMs = givesWayAfterMs;
  }

  get id(): Id | null {
    return this.#id;
  }

  /** The others that were heard. */
  get others(): Id[] {
    return [...this.#others];
  }

  /** Whether another one has a fix and takes over soon, so that the loss of this one's needs no word. */
  hasHeir(now: number): boolean {
    return Math.abs(now - this.#heirAt) <= this.#givesWayAfterMs;
  }

  /** Takes a receiver's word; true when it is the one that speaks. */
  hear(id: Id, word: ReceiverWord, now: number): boolean {
    const rank = RANKS[word];
    if (id !== this.#id) {
      // After the clock was set back, the wait begins anew.
      const saidAt = Math.min(this.#saidAt[rank]!, now);
      this.#saidAt[rank] = saidAt;
      if (this.#id !== null && now - saidAt <= this.#givesWayAfterMs) {
        this.#keepOther(id);
        if (word !== 'noFix') this.#heirAt = now;
        return false;
      }
      this.#others.delete(id);
      if (this.#id !== null) this.#keepOther(this.#id);
      this.#id = id;
      this.#forget();
    }
    this.#saidAt.fill(now, 0, rank + 1);
    return true;
  }

  reset(): void {
    this.#id = null;
    this.#forget();
    this.#others.clear();
  }

  #forget(): void {
    this.#saidAt.fill(NEVER);
    this.#heirAt = NEVER;
  }

  #keepOther(id: Id): void {
    if (this.#others.size < MAX_OTHERS) this.#others.add(id);
  }
}

type Moving = Pick<FixSample, 'latitude' | 'longitude' | 'speedMps' | 'courseDegreesTrue'>;

/**
 * Another receiver aboard that tells how the boat moves, for a fix that doesn't: without speed and
 * course she is a dot on the chart, and nothing warns of a collision.
 */
export function lenderOfMotion<Lender extends Moving>(
  fix: Moving,
  others: () => Iterable<Lender>,
): Lender | null {
  if (tellsMotion(fix)) return null;
  for (const other of others()) {
    const isAboard = haversineMetres(fix, other) <= RECEIVER_TUNING.aboardWithinM;
    if (isAboard && tellsMotion(other)) return other;
  }
  return null;
}

/** A receiver at rest may well leave out the course. */
export const tellsMotion = ({
  speedMps,
  courseDegreesTrue,
}: Pick<Moving, 'speedMps' | 'courseDegreesTrue'>): boolean =>
  speedMps !== null &&
  (courseDegreesTrue !== null || !makesWay({ sogKnots: speedMps * KNOTS_PER_MPS }));
