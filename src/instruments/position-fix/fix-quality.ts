import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { makesWay } from '../ais/encounter.ts';
import { DEVICE_SILENT_AFTER_MS } from '../silent-after.ts';
import {
  cannotStateMetres,
  type FixSample,
  type QualityTier,
  statedAccuracy,
} from './fix-sample.ts';
import { QualityBands } from './quality-bands.ts';

/** What can be said of the latest fix. */
export interface FixQuality {
  tier: QualityTier;
  accuracyM: number | null;
  /** What the source says of its fix in place of metres. */
  basis?: string;
}

export interface FixQualityTuning {
  degradedAboveM: number;
  degradedClearsAtM: number;
  unusableAboveM: number;
  unusableClearsAtM: number;
  staleAfterMs: number;
  /** A stream too short to judge is stale only when it ends under way. */
  staleMinimumFixes: number;
  staleMinimumStreamMs: number;
  /** Whether the time that the page is hidden counts as silence. */
  discountHiddenTime: boolean;
}

/** For a device's own location, which may come only on change and rests while the page is hidden. */
export const FIX_QUALITY_TUNING: FixQualityTuning = {
  degradedAboveM: 30,
  degradedClearsAtM: 15,
  unusableAboveM: 500,
  unusableClearsAtM: 250,
  staleAfterMs: DEVICE_SILENT_AFTER_MS,
  staleMinimumFixes: 3,
  staleMinimumStreamMs: 30_000,
  discountHiddenTime: true,
};

/** So long has a device that wakes to tell where a boat under way has got to. */
const WAKES_WITHIN_MS = 10_000;

/** Follows the accepted fixes of one source. */
export class FixQualityClassifier {
  readonly tuning: FixQualityTuning;
  #bands: QualityBands;
  #fixCount = 0;
  #firstAt = Number.POSITIVE_INFINITY;
  #latest: FixSample | null = null;
  /** How old the latest fix was at the last look: a clock that is set back makes it no younger. */
  #ageMs = 0;
  #lookedAt: number | null = null;
  #hiddenSinceFixMs = 0;
  #hiddenFrom: number | null = null;

  constructor(tuning: FixQualityTuning = FIX_QUALITY_TUNING) {
    this.tuning = tuning;
    this.#bands = bandsOf(tuning);
  }

  /** The next fix is another source's: it is not graded by how this one wandered. */
  changeSource(): void {
    this.#bands = bandsOf(this.tuning);
  }

  get fixCount(): number {
    return this.#fixCount;
  }

  get latest(): FixSample | null {
    return this.#latest;
  }

  /** A fix that says nothing at all of its accuracy is passed over. */
  ingest(sample: FixSample): void {
    const metres = statedAccuracy(sample);
    if (metres === null && !cannotStateMetres(sample)) return;
    if (metres !== null) this.#bands.move(metres);
    this.#latest = sample;
    this.#ageMs = 0;
    this.#lookedAt = null;
    this.#fixCount += 1;
    // A clock that was set back begins the stream anew.
    this.#firstAt = Math.min(this.#firstAt, sample.at);
    this.#hiddenSinceFixMs = 0;
    if (this.#hiddenFrom !== null) this.#hiddenFrom = Math.max(this.#hiddenFrom, sample.at);
  }

  /** Tells when the page is hidden and when it is shown again. */
  note(hidden: boolean, at: number): void {
    if (hidden) {
      this.#hiddenFrom ??= at;
    } else {
      const silentMs = at - (this.#latest?.at ?? at);
      const mostMs = Math.max(0, silentMs - this.tuning.staleAfterMs + WAKES_WITHIN_MS);
      const hiddenMs = this.#hiddenMs(at);
      this.#hiddenSinceFixMs = this.#isUnderWay ? Math.min(hiddenMs, mostMs) : hiddenMs;
      this.#hiddenFrom = null;
    }
  }

  quality(): FixQuality | null {
    if (!this.#latest) return null;
    const { accuracyM, unstated } = this.#latest;
    if (accuracyM !== null) return { tier: this.#bands.tier, accuracyM };
    return { tier: unstated?.tier ?? 'unusable', accuracyM, basis: unstated?.basis };
  }

  isStale(now: number): boolean {
    const { staleAfterMs, staleMinimumFixes, staleMinimumStreamMs } = this.tuning;
    if (!this.#latest) return false;
    const lastAt = this.#latest.at;
    const isShort =
      this.#fixCount < staleMinimumFixes || lastAt - this.#firstAt < staleMinimumStreamMs;
    // A device at rest may have no more to tell.
    if (isShort && !this.#isUnderWay) return false;
    const hiddenMs = this.tuning.discountHiddenTime ? this.#hiddenMs(now) : 0;
    const sinceLook = Math.max(0, now - (this.#lookedAt ?? now));
    this.#ageMs = Math.max(this.#ageMs + sinceLook, now - lastAt);
    this.#lookedAt = now;
    return this.#ageMs - hiddenMs >= staleAfterMs;
  }

  get #isUnderWay(): boolean {
    return makesWay({ sogKnots: (this.#latest?.speedMps ?? 0) * KNOTS_PER_MPS });
  }

  /** How much of the time from the latest fix to now the page was hidden. */
  #hiddenMs(now: number): number {
    const running = this.#hiddenFrom === null ? 0 : Math.max(0, now - this.#hiddenFrom);
    return this.#hiddenSinceFixMs + running;
  }
}

const bandsOf = (tuning: FixQualityTuning): QualityBands =>
  new QualityBands({
    degradedAbove: tuning.degradedAboveM,
    degradedClearsAt: tuning.degradedClearsAtM,
    unusableAbove: tuning.unusableAboveM,
    unusableClearsAt: tuning.unusableClearsAtM,
  });
