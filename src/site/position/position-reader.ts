import {
  type FixObjection,
  FixPlausibilityGate,
  type GateVerdict,
} from '../../instruments/position-fix/fix-plausibility.ts';
import {
  FixQualityClassifier,
  type FixQualityTuning,
} from '../../instruments/position-fix/fix-quality.ts';
import type {
  PositionSource,
  PositionState,
} from '../../instruments/position-fix/position-state.ts';
import { elapsedMs } from '../../lib/elapsed.ts';
import { createValueStore } from '../../lib/value-store.ts';
import type { PositionReading } from './position-reading.ts';
import type { SourceWatch } from './sources/source-in-force.ts';
import type { GateNotice } from './words/disbelieved-fix-words.ts';

export interface PositionReaderOptions {
  source: PositionSource;
  tuning: FixQualityTuning;
  /** How often the reading is judged anew while nothing arrives. */
  tickMs: number;
  inForce: SourceWatch;
  now?(): number;
}

/** How the fixes of one instrument were judged. Another one begins anew. */
interface Judgement {
  /** The instrument's id. */
  id: string;
  gate: FixPlausibilityGate;
  /** Why the latest fix is not believed, and when it came. */
  hold: { ignored: FixObjection; heardAt: number } | null;
  /** What there is to say of how the last hold ended, and since when. */
  ending: { notice: GateNotice; at: number } | null;
}

const judgementOf = (id: string): Judgement => ({
  id,
  gate: new FixPlausibilityGate(),
  hold: null,
  ending: null,
});

const IDLE: PositionState = { kind: 'idle' };

/** Judges every fix of one source before anyone on the chart sees it. */
export class PositionReader {
  readonly #source: PositionSource;
  readonly #tickMs: number;
  readonly #now: () => number;
  readonly #classifier: FixQualityClassifier;
  readonly #inForce: SourceWatch;
  #judgement: Judgement;
  #state = IDLE;
  #ticking: ReturnType<typeof setInterval> | undefined;
  readonly #readings;

  constructor({ source, tuning, tickMs, inForce, now = Date.now }: PositionReaderOptions) {
    this.#source = source;
    this.#tickMs = tickMs;
    this.#now = now;
    this.#inForce = inForce;
    this.#judgement = judgementOf(inForce.get().id);
    this.#classifier = new FixQualityClassifier(tuning);
    this.#readings = createValueStore(this.#judge());
  }

  readonly get = (): PositionReading => this.#readings.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#readings.subscribe(listener);

  start(): void {
    if (this.#ticking !== undefined) return;
    this.#ticking = setInterval(() => this.#update(), this.#tickMs);
    this.#source.start((state) => this.#hear(state));
    this.#update();
  }

  stop(): void {
    clearInterval(this.#ticking);
    this.#ticking = undefined;
    this.#source.stop();
    this.#state = IDLE;
    Object.assign(this.#judgement, { hold: null, ending: null });
    this.#update();
  }

  /** Speaks of another instrument as soon as there is one. Returns the end of that. */
  readonly followSource = (): (() => void) => this.#inForce.subscribe(() => this.#update());

  /** A device may rest its location while nobody looks. */
  noteHidden(isHidden: boolean): void {
    this.#classifier.note(isHidden, this.#now());
    this.#update();
  }

  #hear(state: PositionState): void {
    if (state.kind === 'fixed') {
      const judgement = this.#currentJudgement();
      const isFirst = judgement.gate.lastAccepted === null;
      const verdict = judgement.gate.consider(state.sample);
      if (verdict.kind === 'quarantined') {
        judgement.hold = { ignored: verdict.ignored, heardAt: this.#now() };
        this.#update();
        return;
      }
      judgement.hold = null;
      const notice = endingOf(verdict);
      if (notice) judgement.ending = { notice, at: this.#now() };
      if (isFirst) this.#classifier.changeSource();
      this.#classifier.ingest(state.sample);
    }
    this.#state = state;
    this.#update();
  }

  #currentJudgement(): Judgement {
    const { id } = this.#inForce.get();
    if (this.#judgement.id !== id) this.#judgement = judgementOf(id);
    return this.#judgement;
  }

  #update(): void {
    const kept = this.#readings.get();
    const next = this.#judge();
    // Records that say the same stay the same, so that nobody draws anew for nothing.
    next.quality = keepAlike(kept.quality, next.quality);
    next.gate = keepAlike(kept.gate, next.gate);
    const names = Object.keys(next) as (keyof PositionReading)[];
    if (names.some((name) => kept[name] !== next[name])) this.#readings.set(next);
  }

  #judge(): PositionReading {
    const running = this.#ticking !== undefined;
    return {
      state: this.#state,
      quality: this.#classifier.quality(),
      gate: running ? this.#gateNotice() : null,
      sample: this.#state.kind === 'fixed' ? this.#state.sample : this.#classifier.latest,
      stale: running && !this.#isHearing && this.#classifier.isStale(this.#now()),
      running,
      voice: this.#inForce.get().voice,
    };
  }

  /** Fixes keep arriving, though none of them is believed. */
  get #isHearing(): boolean {
    const { hold } = this.#currentJudgement();
    return (
      hold !== null && elapsedMs(hold.heardAt, this.#now()) < this.#classifier.tuning.staleAfterMs
    );
  }

  #gateNotice(): GateNotice | null {
    const now = this.#now();
    const { gate, hold, ending } = this.#currentJudgement();
    const last = gate.lastAccepted;
    if (hold && !(last && elapsedMs(last.at, now) <= gate.tuning.heldAfterMs))
      return { kind: 'held', heldMs: Math.max(0, now - (last?.at ?? now)), ignored: hold.ignored };
    // Nothing is found again while it is too uncertain to be shown.
    if (!ending || this.#classifier.quality()?.tier === 'unusable') return null;
    // After the clock was set back, the age of a notice can't be told.
    const ageMs = now - ending.at;
    return ageMs >= 0 && ageMs <= gate.tuning.noticeMs ? ending.notice : null;
  }
}

function endingOf(verdict: GateVerdict): GateNotice | null {
  switch (verdict.kind) {
    case 'reacquired':
      return { kind: 'reacquired', afterMs: verdict.heldMs };
    case 'acceptedAfterHold':
      return { kind: 'ignored', ignored: verdict.ignored };
    default:
      return null;
  }
}

const keepAlike = <Fact>(kept: Fact, next: Fact): Fact =>
  JSON.stringify(kept) === JSON.stringify(next) ? kept : next;
