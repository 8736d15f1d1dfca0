import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import type { BoatPosition } from '../position/boat-position.ts';
import type { PositionReading } from '../position/position-reading.ts';
import type { ReopenAnswer } from './passage-actions.ts';
import { isPassagePaused } from './passage-model.ts';
import type { PassagePoint } from './passage-record.ts';
import type {
  PassageAct,
  PassageAnswer,
  PassageBook,
  PassageNews,
  PassageNotice,
} from './recording.ts';

export type RecorderPhase = 'loading' | 'idle' | 'recording' | 'paused';

export interface RecorderState extends PassageNews {
  phase: RecorderPhase;
  notice: PassageNotice | null;
}

export interface RecorderSurroundings {
  book: PassageBook;
  position: {
    get(): Pick<PositionReading, 'sample' | 'quality' | 'running'>;
  } & Pick<BoatPosition, 'subscribe' | 'comesFrom' | 'ownSwitch' | 'borrow'>;
  now(): number;
}

const LOADING: RecorderState = {
  phase: 'loading',
  open: null,
  notice: null,
  failed: false,
  aheadMs: 0,
};

/** Shows what is recorded for one account, and hands over the fixes that this page hears. */
export class PassageRecorder {
  readonly state: ValueStore<RecorderState> = createValueStore(LOADING);
  readonly #around: RecorderSurroundings;
  #lastHandedAt: number | null = null;
  /** Set while the position runs only because of the recording. */
  #giveBack: (() => void) | null = null;

  constructor(around: RecorderSurroundings) {
    this.#around = around;
  }

  /** Goes on with what an earlier page left open; answers the function that ends it. */
  open(): () => void {
    const { book, position } = this.#around;
    const close = book.open({
      hear: (news) => this.#hear(news),
      takeUp: (reopened) => this.#takeUp(reopened),
    });
    const end = position.subscribe(() => this.#record());
    return () => {
      end();
      close();
    };
  }

  readonly start = async (): Promise<void> => {
    const answer = await this.#ask('start');
    // Another page records already.
    if (!answer.ok) return;
    this.#set({ notice: null });
    this.#needPosition();
  };

  readonly pause = async (): Promise<void> => void (await this.#ask('pause'));

  readonly resume = async (): Promise<void> => void (await this.#ask('resume'));

  readonly stop = async (): Promise<void> => {
    const { ok, notice } = await this.#ask('stop');
    if (ok) this.#set({ notice });
  };

  readonly discard = async (): Promise<void> => void (await this.#ask('discard'));

  readonly dismissNotice = (): void => this.#set({ notice: null });

  #ask(act: PassageAct): Promise<PassageAnswer> {
    const { book, now } = this.#around;
    return book.ask(act, now()).catch((failure: unknown) => {
      console.warn(`[passage] "${act}" has failed`, failure);
      this.#set({ failed: true });
      return { ok: false, notice: null };
    });
  }

  #hear({ open, failed, aheadMs }: PassageNews): void {
    const phase = open === null ? 'idle' : isPassagePaused(open) ? 'paused' : 'recording';
    const before = this.state.get().phase;
    this.#set({ phase, open, failed, aheadMs });
    if (open === null) {
      this.#lastHandedAt = null;
      this.#giveBack?.();
      this.#giveBack = null;
    } else if (before !== phase) this.#record();
  }

  #takeUp(reopened: ReopenAnswer | null): void {
    if (reopened && reopened.outcome !== 'none') {
      const { outcome, gapMs, discarded } = reopened;
      const isClosed = outcome === 'closed';
      this.#set({
        notice: isClosed ? { kind: 'closed', gapMs, discarded } : { kind: 'resumed', gapMs },
      });
    }
    // Also while it is paused: it may go on any moment, and by another page.
    if (this.state.get().open) this.#needPosition();
  }

  #needPosition(): void {
    const { position } = this.#around;
    // Instruments count as running also where there are none.
    if (!position.get().running || position.ownSwitch === 'off') this.#giveBack = position.borrow();
  }

  #record(): void {
    const { book, position } = this.#around;
    const { sample, quality } = position.get();
    if (this.state.get().phase !== 'recording' || !sample) return;
    // A computer that stands in for a GPS may know no more than the nearest town.
    const isStandIn = position.comesFrom === 'instrument' && position.ownSwitch !== null;
    if (isStandIn && quality?.tier === 'unusable') return;
    // After the clock was set back, a later fix has an earlier time.
    if (sample.at === this.#lastHandedAt) return;
    this.#lastHandedAt = sample.at;
    book.fix(pointOf(sample)).catch((failure: unknown) => {
      console.warn('[passage] a fix could not be handed over', failure);
    });
  }

  #set(change: Partial<RecorderState>): void {
    this.state.set({ ...this.state.get(), ...change });
  }
}

const pointOf = (sample: FixSample): PassagePoint => ({
  latitude: sample.latitude,
  longitude: sample.longitude,
  at: sample.at,
  accuracyM: sample.accuracyM,
  sogKnots: sample.speedMps === null ? null : sample.speedMps * KNOTS_PER_MPS,
  cogDegreesTrue: sample.courseDegreesTrue,
});
