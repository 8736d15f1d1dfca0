import { haversineMetres, KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { FIX_QUALITY_TUNING } from './fix-quality.ts';
import { cannotStateMetres, type FixSample, statedAccuracy } from './fix-sample.ts';

export const FIX_PLAUSIBILITY_TUNING = {
  /** A wider accuracy than this is poor. */
  accuracyFloorM: FIX_QUALITY_TUNING.unusableAboveM,
  /** A poor accuracy this many times the recent best is a collapse. */
  accuracyRatio: 5,
  baselineWindowMs: 120_000,
  jumpAboveKnots: 100,
  jumpMinimumM: 100,
  /** An accuracy up to this is sharp: that of a satellite fix. */
  gnssCeilingM: FIX_QUALITY_TUNING.degradedAboveM,
  maxHoldMs: 45_000,
  /** Two receivers on one line may disagree: while fixes of one are believed, the boat isn't held. */
  heldAfterMs: 1500,
  /** So many sharp fixes that agree with each other outweigh the last accepted one. */
  confirmingFixes: FIX_QUALITY_TUNING.staleMinimumFixes,
  /** And no sooner than this: of a receiver that speaks often, the boat is held first. */
  confirmingMs: 2500,
  /** How long the user is told of a position that was ignored or found again. */
  noticeMs: 30_000,
};
export type FixPlausibilityTuning = typeof FIX_PLAUSIBILITY_TUNING;

/** Why a fix is not believed. */
export type FixObjection =
  | { reason: 'noStatedAccuracy' }
  | { reason: 'accuracy'; currentM: number; baselineM: number }
  | { reason: 'jump'; distanceM: number; seconds: number; impliedKnots: number };

/** `heldMs` is the time since the last accepted fix. */
export type GateVerdict =
  | { kind: 'accepted' }
  | { kind: 'acceptedAfterHold'; heldMs: number; ignored: FixObjection }
  | { kind: 'quarantined'; heldMs: number; ignored: FixObjection }
  | { kind: 'reacquired'; heldMs: number; ignored: FixObjection };

export const isAccepted = ({ kind }: GateVerdict): boolean => kind !== 'quarantined';

export function assessFix(
  candidate: FixSample,
  lastAccepted: FixSample | null,
  baselineM: number | null,
  tuning: FixPlausibilityTuning = FIX_PLAUSIBILITY_TUNING,
): FixObjection | null {
  const { accuracyFloorM, accuracyRatio, gnssCeilingM, jumpAboveKnots, jumpMinimumM } = tuning;
  const here = statedAccuracy(candidate);
  if (here === null && !cannotStateMetres(candidate)) return { reason: 'noStatedAccuracy' };
  if (!lastAccepted) return null;

  const there = statedAccuracy(lastAccepted);
  // A sharp fix after a poor one is taken however far it lies.
  if (there !== null && here !== null && there > accuracyFloorM && here <= gnssCeilingM)
    return null;
  const baseline = baselineM ?? there;
  if (here !== null && baseline !== null) {
    if (here > accuracyFloorM && here >= baseline * accuracyRatio)
      return { reason: 'accuracy', currentM: here, baselineM: baseline };
  }

  const seconds = (candidate.at - lastAccepted.at) / 1000;
  if (seconds <= 0) return null;
  const distanceM = haversineMetres(lastAccepted, candidate);
  if (distanceM <= (here ?? 0) + (there ?? 0) || distanceM < jumpMinimumM) return null;
  const impliedKnots = (distanceM / seconds) * KNOTS_PER_MPS;
  return impliedKnots > jumpAboveKnots
    ? { reason: 'jump', distanceM, seconds, impliedKnots }
    : null;
}

/** Holds the boat at its last good fix while what arrives can't be true. One for each source. */
export class FixPlausibilityGate {
  readonly tuning: FixPlausibilityTuning;
  #lastAccepted: FixSample | null = null;
  /** Accuracies lately accepted, each sharper than those after it. */
  #baseline: { accuracyM: number; at: number }[] = [];
  #holdingFor: FixObjection | null = null;
  /** Sharp fixes that were not believed and agree with each other. */
  #chain: FixSample[] = [];

  constructor(tuning: FixPlausibilityTuning = FIX_PLAUSIBILITY_TUNING) {
    this.tuning = tuning;
  }

  get lastAccepted(): FixSample | null {
    return this.#lastAccepted;
  }

  get isHolding(): boolean {
    return this.#holdingFor !== null;
  }

  /** The best accuracy accepted within the window that ends at a time. */
  baselineM(at: number): number | null {
    const since = at - this.tuning.baselineWindowMs;
    const recent = this.#baseline.filter((entry) => entry.at >= since);
    return recent.length === 0 ? null : Math.min(...recent.map(({ accuracyM }) => accuracyM));
  }

  consider(candidate: FixSample): GateVerdict {
    const last = this.#lastAccepted;
    const ignored = assessFix(candidate, last, this.baselineM(candidate.at), this.tuning);
    const heldMs = last ? Math.max(0, candidate.at - last.at) : 0;
    if (!ignored) {
      const heldFor = this.#holdingFor;
      this.#accept(candidate);
      return heldFor
        ? { kind: 'acceptedAfterHold', heldMs, ignored: heldFor }
        : { kind: 'accepted' };
    }
    if (this.#isReacquired(candidate, ignored, heldMs)) {
      this.#baseline = [];
      this.#accept(candidate);
      return { kind: 'reacquired', heldMs, ignored };
    }
    if (last) this.#holdingFor = ignored;
    return { kind: 'quarantined', heldMs, ignored };
  }

  #isReacquired(candidate: FixSample, { reason }: FixObjection, heldMs: number): boolean {
    if (reason === 'noStatedAccuracy') {
      this.#chain = [];
      return false;
    }
    this.#chain = this.#isSharp(candidate) ? [...this.#agreeingWith(candidate), candidate] : [];
    const { confirmingFixes, confirmingMs, maxHoldMs } = this.tuning;
    const isConfirmed = this.#chain.length >= confirmingFixes && heldMs >= confirmingMs;
    return isConfirmed || heldMs >= maxHoldMs;
  }

  #agreeingWith(candidate: FixSample): FixSample[] {
    const previous = this.#chain.at(-1) ?? null;
    return assessFix(candidate, previous, null, this.tuning) ? [] : this.#chain;
  }

  #isSharp(candidate: FixSample): boolean {
    const metres = statedAccuracy(candidate);
    return metres === null
      ? candidate.unstated?.tier === 'ordinary'
      : metres <= this.tuning.gnssCeilingM;
  }

  #accept(fix: FixSample): void {
    this.#lastAccepted = fix;
    this.#holdingFor = null;
    this.#chain = [];
    const accuracyM = statedAccuracy(fix) ?? Number.POSITIVE_INFINITY;
    const since = fix.at - this.tuning.baselineWindowMs;
    // An older, wider accuracy can't be the best again, so the list stays short.
    this.#baseline = this.#baseline.filter(
      (entry) => entry.at >= since && (entry.accuracyM < accuracyM || entry.at > fix.at),
    );
    if (Number.isFinite(accuracyM)) this.#baseline.push({ accuracyM, at: fix.at });
  }
}
