import type { QualityTier } from './fix-sample.ts';

export interface BandLimits {
  degradedAbove: number;
  degradedClearsAt: number;
  unusableAbove: number;
  unusableClearsAt: number;
}

/** Grades a wandering measure, the smaller the better, so that the grade does not flicker. */
export class QualityBands {
  readonly #limits: BandLimits;
  #degraded = false;
  #unusable = false;

  constructor(limits: BandLimits) {
    this.#limits = limits;
  }

  move(measure: number): void {
    const { degradedAbove, degradedClearsAt, unusableAbove, unusableClearsAt } = this.#limits;
    this.#unusable = latch(this.#unusable, measure, unusableAbove, unusableClearsAt);
    this.#degraded =
      this.#unusable || latch(this.#degraded, measure, degradedAbove, degradedClearsAt);
  }

  get tier(): QualityTier {
    if (this.#unusable) return 'unusable';
    return this.#degraded ? 'degraded' : 'ordinary';
  }
}

const latch = (on: boolean, measure: number, above: number, clearsAt: number): boolean =>
  measure > above || (on && measure > clearsAt);
