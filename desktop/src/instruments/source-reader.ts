import type { FeedLineBatch } from '../../../src/instruments/feeds/feed-records.ts';
import {
  type InstrumentKind,
  orderedKinds,
} from '../../../src/instruments/feeds/instrument-kinds.ts';
import { createOwnShipReader } from '../../../src/instruments/feeds/n2k-readers.ts';
import { isN2kLine } from '../../../src/instruments/n2k/frame.ts';
import { NmeaFixAssembler } from '../../../src/instruments/nmea/nmea-fix.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../../../src/instruments/nmea/nmea-tuning.ts';
import { FixPlausibilityGate } from '../../../src/instruments/position-fix/fix-plausibility.ts';
import { FixQualityClassifier } from '../../../src/instruments/position-fix/fix-quality.ts';
import type {
  CycleOutcome,
  FixSample,
  NotMeasured,
  QualityTier,
} from '../../../src/instruments/position-fix/fix-sample.ts';
import { RateWindow } from '../../../src/instruments/position-fix/rate-window.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { kindsOfLine } from './framing/line-kinds.ts';

/** A fix that the chart would take, with the grade that the chart would give it. */
export interface JudgedFix extends Omit<FixSample, 'unstated'> {
  /** When it was read. */
  at: number;
  tier: QualityTier;
  /** What the grade rests on where no metres are stated. */
  basis: string | null;
}

/** What a source has shown of its position so far. */
export interface SourceReaderState {
  lastFix: JudgedFix | null;
  /** The instrument's latest word that it has no fix; null once it has one again. */
  lastRefusal: { at: number; said: NotMeasured | null } | null;
  /** Since when its fixes are not believed. */
  holdingSince: number | null;
  fixesPerSecond: number;
}

/** Judges the lines of one source as the chart page judges those that it gets. */
export class SourceReader {
  readonly #now: () => number;
  readonly #madeAt: number;
  readonly #sentences: NmeaFixAssembler;
  readonly #bus: ReturnType<typeof createOwnShipReader>;
  readonly #gate = new FixPlausibilityGate();
  readonly #quality = new FixQualityClassifier(NMEA_FIX_QUALITY_TUNING);
  readonly #fixes = new RateWindow();
  #readAt: number;
  #lastFix: JudgedFix | null = null;
  #lastRefusal: SourceReaderState['lastRefusal'] = null;
  #holdingSince: number | null = null;

  constructor(now: () => number = Date.now) {
    this.#now = now;
    this.#madeAt = now();
    this.#readAt = this.#madeAt;
    this.#sentences = new NmeaFixAssembler({ now });
    this.#bus = createOwnShipReader({ now });
  }

  get state(): SourceReaderState {
    this.#followClock();
    return {
      lastFix: this.#lastFix,
      lastRefusal: this.#lastRefusal,
      holdingSince: this.#isBelieved ? null : this.#holdingSince,
      fixesPerSecond: this.#fixes.perSecond(this.#now(), this.#madeAt),
    };
  }

  get #isBelieved(): boolean {
    const { heldAfterMs } = this.#gate.tuning;
    return this.#lastFix !== null && elapsedMs(this.#lastFix.at, this.#now()) <= heldAfterMs;
  }

  /** Answers the kinds of data in the lines. */
  accept(lines: FeedLineBatch): InstrumentKind[] {
    this.#followClock();
    const heard = new Set<InstrumentKind>();
    for (const line of lines) {
      for (const kind of kindsOfLine(line)) heard.add(kind);
      this.#take(isN2kLine(line) ? this.#bus.accept(line) : this.#sentences.accept(line));
    }
    return orderedKinds(heard);
  }

  /** When the clock is set back, the last fix keeps its age. */
  #followClock(): void {
    const now = this.#now();
    const setBackMs = this.#readAt - now;
    if (setBackMs > 0 && this.#lastFix)
      this.#lastFix = { ...this.#lastFix, at: this.#lastFix.at - setBackMs };
    this.#readAt = now;
  }

  /** The connection was lost: what was half heard belongs to no fix after it. */
  reset(): void {
    this.#sentences.flush();
    this.#bus.reset();
  }

  #take(outcome: CycleOutcome): void {
    if (outcome.kind === 'noFix')
      this.#lastRefusal = { at: this.#now(), said: outcome.said ?? null };
    if (outcome.kind === 'fix') this.#judge(outcome.sample);
  }

  #judge(sample: FixSample): void {
    const at = this.#now();
    if (this.#gate.consider(sample).kind === 'quarantined') {
      this.#holdingSince ??= at;
      return;
    }
    this.#holdingSince = null;
    this.#quality.ingest(sample);
    const quality = this.#quality.quality();
    if (!quality) return;
    const { latitude, longitude, speedMps, courseDegreesTrue } = sample;
    const { tier, accuracyM, basis = null } = quality;
    this.#fixes.add(at);
    this.#lastRefusal = null;
    this.#lastFix = {
      at,
      latitude,
      longitude,
      speedMps,
      courseDegreesTrue,
      tier,
      accuracyM,
      basis,
    };
  }
}
