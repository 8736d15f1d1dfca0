import { haversineMetres, KNOTS_PER_MPS, type Position } from '../../lib/geodesy.ts';
import { makesWay } from '../ais/encounter.ts';
import { FIX_PLAUSIBILITY_TUNING } from './fix-plausibility.ts';
import { FIX_QUALITY_TUNING } from './fix-quality.ts';
import { type FixSample, statedAccuracy } from './fix-sample.ts';
import { saidLately } from './said-lately.ts';

export const RECEIVER_TUNING = {
  /** After so long without a fix, a receiver gives way to another that has one. */
  givesWayAfterMs: 4000,
  /** Receivers no further apart than this are aboard the same boat. */
  aboardWithinM: 50,
};

/** What a receiver has to say of the boat's place, the least first. */
const RANKS = { noFix: 0, tooPoorToShow: 1, position: 2, fullFix: 3 } as const;
export type ReceiverWord = keyof typeof RANKS;

export function wordOfFix(fix: FixSample, word: ReceiverWord = 'position'): ReceiverWord {
  const isTooWide = (statedAccuracy(fix) ?? 0) > FIX_QUALITY_TUNING.unusableAboveM;
  return isTooWide || fix.unstated?.tier === 'unusable' ? 'tooPoorToShow' : word;
}

const NEVER = Number.NEGATIVE_INFINITY;

/** More than send positions on any boat's network. */
const MAX_OTHERS = 16;

/**
 * Which of the receivers on one connection speaks for the boat. They are not mixed: one goes on for as
 * long as it does well, and another takes its place when it has had as much to say for a while. Times are
 * those of a clock that is never set back.
 */
export class SpeakingReceiver<Id> {
  readonly #givesWayAfterMs: number;
  #id: Id | null = null;
  /** When the one that speaks last said at least as much, by rank. */
  readonly #saidAt = Object.values(RANKS).map(() => NEVER);
  #hasPlace = false;
  /** When another one last had a fix. */
  #heirAt = NEVER;
  readonly #others = new Set<Id>();
  /** Where each one last had the boat. */
  readonly #places = new Map<Id, Position & { at: number }>();
  /** The one that was left because it had the boat leap away. */
  #strayed: Id | null = null;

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

  /** Whether this one has lost its fix and another takes over soon, so that the loss needs no word. */
  hasHeir(now: number): boolean {
    return !this.#hasPlace && now - this.#heirAt <= this.#givesWayAfterMs;
  }

  /** Takes a receiver's word; true when it is the one that speaks. */
  hear(id: Id, word: ReceiverWord, now: number, place: Position | null): boolean {
    const isPlaced = place !== null && RANKS[word] >= RANKS.position;
    const rank = RANKS[isPlaced && this.#isAstray(id, place, now) ? 'noFix' : word];
    const hasPlace = rank >= RANKS.position;
    if (id !== this.#id) {
      if (this.#id !== null && now - this.#saidAt[rank]! <= this.#givesWayAfterMs) {
        this.#keepOther(id);
        if (hasPlace) this.#heirAt = now;
        return false;
      }
      this.#others.delete(id);
      if (this.#id !== null) this.#keepOther(this.#id);
      this.#id = id;
      this.#forget();
    }
    this.#saidAt.fill(now, 0, rank + 1);
    // Who says that there is no fix isn't waited for, as the silent are.
    if (!hasPlace) this.#saidAt.fill(NEVER, RANKS.position);
    this.#hasPlace = hasPlace;
    return true;
  }

  reset(): void {
    this.#id = null;
    this.#forget();
    this.#others.clear();
    this.#places.clear();
    this.#strayed = null;
  }

  /** Whether a receiver has the boat leap away from where another one still has her. */
  #isAstray(id: Id, place: Position, now: number): boolean {
    const last = this.#id === null ? null : saidLately(this.#places.get(this.#id), now);
    if (last && leaps(last, place, now)) {
      if (id === this.#id && this.#isConfirmed(last, now)) this.#strayed = id;
      if (id === this.#strayed) return true;
    }
    if (this.#places.has(id) || this.#places.size <= MAX_OTHERS)
      this.#places.set(id, { ...place, at: now });
    return false;
  }

  #isConfirmed(last: Position, now: number): boolean {
    return [...this.#places].some(
      ([id, place]) =>
        id !== this.#id &&
        saidLately(place, now) !== null &&
        haversineMetres(last, place) <= RECEIVER_TUNING.aboardWithinM,
    );
  }

  #forget(): void {
    this.#saidAt.fill(NEVER);
    this.#heirAt = NEVER;
  }

  #keepOther(id: Id): void {
    if (this.#others.size < MAX_OTHERS) this.#others.add(id);
  }
}

/** Whether no boat gets there in the time since. */
function leaps(last: Position & { at: number }, place: Position, now: number): boolean {
  const { jumpAboveKnots, jumpMinimumM } = FIX_PLAUSIBILITY_TUNING;
  const metres = haversineMetres(last, place);
  const seconds = (now - last.at) / 1000;
  return metres >= jumpMinimumM && metres * KNOTS_PER_MPS > jumpAboveKnots * seconds;
}

type Motion = Pick<FixSample, 'speedMps' | 'courseDegreesTrue'>;

/** A receiver that tells how the boat moves. */
export interface Lender extends Motion {
  /** Null for one that never sends a place, as a log doesn't. */
  place: Position | null;
}

/**
 * Another receiver aboard that tells how the boat moves, for a fix that doesn't: without speed and
 * course she is a dot on the chart, and nothing warns of a collision.
 */
export function lenderOfMotion<Other extends Lender>(
  fix: Position & Motion,
  others: () => Iterable<Other>,
): Other | null {
  if (tellsMotion(fix)) return null;
  for (const other of others()) {
    const { place } = other;
    const isAboard = !place || haversineMetres(fix, place) <= RECEIVER_TUNING.aboardWithinM;
    if (isAboard && tellsMotion(other)) return other;
  }
  return null;
}

/** A receiver at rest may well leave out the course. */
export const tellsMotion = ({ speedMps, courseDegreesTrue }: Motion): boolean =>
  speedMps !== null &&
  (courseDegreesTrue !== null || !makesWay({ sogKnots: speedMps * KNOTS_PER_MPS }));
