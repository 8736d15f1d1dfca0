import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import type { PositionReading } from '../boat/position/position-reading.ts';
import type { ActionResult } from '../sync/action-result.ts';
import type { FixSample } from '../veverer/position/fix-sample.ts';
import type { ReopenAnswer, StopAnswer } from './passage-actions.ts';
import { isPassagePaused, type PassagePoint, type PassageRecord } from './passage-model.ts';

export type RecorderPhase = 'loading' | 'idle' | 'recording' | 'paused';

/** What the logbook says of the last thing that happened to the recorder. */
export type PassageNotice =
  | { kind: 'saved'; id: string }
  | { kind: 'discarded'; recordedMs: number }
  | { kind: 'resumed'; gapMs: number }
  | { kind: 'closed'; gapMs: number; discarded: boolean };

export interface RecorderState {
  phase: RecorderPhase;
  open: PassageRecord | null;
  notice: PassageNotice | null;
  /** The device refused the last write or read. */
  failed: boolean;
}

type Answer = Promise<ActionResult<PassageRecord>>;

/** The account's passages, as the recorder uses them. */
export interface PassageBook {
  reopen(now: number): Promise<ReopenAnswer>;
  load(): Promise<PassageRecord | null>;
  start(now: number): Answer;
  fix(point: PassagePoint): Answer;
  pause(now: number): Answer;
  resume(now: number): Answer;
  stop(now: number): Promise<StopAnswer>;
}

export interface RecorderSurroundings {
  book: PassageBook;
  position: {
    get(): Pick<PositionReading, 'sample' | 'running'>;
    subscribe(listener: () => void): () => void;
    turnOn(): void;
    turnOff(): void;
  };
  now(): number;
}

const LOADING: RecorderState = { phase: 'loading', open: null, notice: null, failed: false };

/** Writes the boat's fixes into the open passage of one account. */
export class PassageRecorder {
  readonly state: ValueStore<RecorderState> = createValueStore(LOADING);
  readonly #around: RecorderSurroundings;
  #lastHandedAt: number | null = null;
  /** The position was off, and goes off again with the recording. */
  #startedPosition = false;
  #isEnded = false;

  constructor(around: RecorderSurroundings) {
    this.#around = around;
  }

  /** Goes on with what an earlier page left open; answers the function that ends it. */
  open(): () => void {
    const { book, position, now } = this.#around;
    this.#isEnded = false;
    void book.reopen(now()).then(
      ({ passage, outcome, gapMs, discarded }) => {
        const notices = {
          none: null,
          resumed: { kind: 'resumed', gapMs },
          closed: { kind: 'closed', gapMs, discarded },
        } as const;
        this.#show(outcome === 'resumed' ? passage : null, { notice: notices[outcome] });
        this.#record();
      },
      (failure) => this.#fail(failure, { phase: 'idle' }),
    );
    const end = position.subscribe(() => this.#record());
    return () => {
      this.#isEnded = true;
      end();
    };
  }

  readonly start = async (): Promise<void> => {
    const { book, position, now } = this.#around;
    const answer = await book.start(now()).catch((failure) => this.#fail(failure));
    if (!answer) return;
    // Another tab records already, or this one could not read what it had left open.
    if (!answer.ok) return this.refresh();
    this.#lastHandedAt = null;
    this.#show(answer.record, { notice: null });
    if (!position.get().running) {
      this.#startedPosition = true;
      position.turnOn();
    }
    this.#record();
  };

  /** Shows what is stored: another tab may have begun or ended a passage. */
  readonly refresh = async (): Promise<void> => {
    const { phase } = this.state.get();
    if (phase === 'loading') return;
    await this.#around.book.load().then(
      (open) => this.#show(open),
      (failure) => this.#fail(failure),
    );
    this.#record();
  };

  readonly pause = (): Promise<void> => this.#change(({ book, now }) => book.pause(now()));

  readonly resume = async (): Promise<void> => {
    await this.#change(({ book, now }) => book.resume(now()));
    this.#lastHandedAt = null;
    this.#record();
  };

  readonly stop = async (): Promise<void> => {
    const { book, position, now } = this.#around;
    const answer = await book.stop(now()).catch((failure) => this.#fail(failure));
    if (!answer) return;
    if (this.#startedPosition && position.get().running) position.turnOff();
    this.#startedPosition = false;
    this.#lastHandedAt = null;
    this.#show(null, { notice: answer.ok ? noticeOf(answer) : null });
  };

  readonly dismissNotice = (): void => this.#set({ notice: null });

  async #change(act: (around: RecorderSurroundings) => Answer): Promise<void> {
    const answer = await act(this.#around).catch((failure) => this.#fail(failure));
    if (answer) this.#show(answer.ok ? answer.record : null);
  }

  #record(): void {
    const { book, position } = this.#around;
    const { sample, running } = position.get();
    if (!running) this.#startedPosition = false;
    if (this.state.get().phase !== 'recording' || !sample) return;
    if (this.#lastHandedAt !== null && sample.at <= this.#lastHandedAt) return;
    this.#lastHandedAt = sample.at;
    void book.fix(pointOf(sample)).then(
      (answer) => {
        if (this.state.get().phase === 'recording') this.#show(answer.ok ? answer.record : null);
      },
      (failure) => this.#fail(failure),
    );
  }

  #show(open: PassageRecord | null, more: Partial<RecorderState> = {}): void {
    const phase = open === null ? 'idle' : isPassagePaused(open) ? 'paused' : 'recording';
    this.#set({ phase, open, failed: false, ...more });
  }

  #fail(failure: unknown, more: Partial<RecorderState> = {}): null {
    console.warn('[passage] the device refused a record of the passage', failure);
    this.#set({ failed: true, ...more });
    return null;
  }

  #set(change: Partial<RecorderState>): void {
    if (!this.#isEnded) this.state.set({ ...this.state.get(), ...change });
  }
}

const noticeOf = (answer: Extract<StopAnswer, { ok: true }>): PassageNotice =>
  answer.kind === 'saved'
    ? { kind: 'saved', id: answer.record.id }
    : { kind: 'discarded', recordedMs: answer.recordedMs };

const pointOf = (sample: FixSample): PassagePoint => ({
  latitude: sample.latitude,
  longitude: sample.longitude,
  at: sample.at,
  accuracyM: sample.accuracyM,
  sogKnots: sample.speedMps === null ? null : sample.speedMps * KNOTS_PER_MPS,
  cogDegreesTrue: sample.courseDegreesTrue,
});
