import type { NmeaBridge, NmeaEvent } from '../../../desktop-bridge/desktop-bridge.ts';
import { type FeedStanding, judgeFeedStatus } from '../../../instruments/feeds/feed-standing.ts';
import type { OwnShipReader } from '../../../instruments/feeds/n2k-readers.ts';
import { isN2kLine } from '../../../instruments/n2k/frame.ts';
import { NmeaFixAssembler } from '../../../instruments/nmea/nmea-fix.ts';
import type { CycleOutcome } from '../../../instruments/position-fix/fix-sample.ts';
import type {
  PositionListener,
  PositionSource,
  PositionState,
} from '../../../instruments/position-fix/position-state.ts';
import { RECEIVER_TUNING } from '../../../instruments/position-fix/speaking-receiver.ts';
import { elapsedMs } from '../../../lib/elapsed.ts';
import { membersOf } from '../../../lib/unknown-values.ts';
import type { SourceWatch } from './source-in-force.ts';

export interface DesktopFeedDeps {
  bridge: Pick<NmeaBridge, 'start' | 'stop' | 'subscribe'>;
  inForce: Pick<SourceWatch, 'get'>;
  now?: () => number;
  /** The reader of NMEA 2000 traffic is large, and most boats do without. */
  loadN2k?: () => Promise<{ createOwnShipReader(options: { now: () => number }): OwnShipReader }>;
  logFailure(text: string, cause: unknown): void;
}

const LOAD_AGAIN_AFTER_MS = 5000;

/** What belongs to one run, from a start to the next stop. */
interface Run extends FeedStanding {
  readonly listener: PositionListener;
  /** Hears one instrument only: sentences of two never make one fix. */
  assembler: NmeaFixAssembler;
  assemblerId: string;
  /** When another instrument took over. */
  changedAt: number;
  n2kReader: OwnShipReader | null;
  isLoading: boolean;
  unsubscribe(): void;
}

/** The boat's position from the instruments that the desktop application reads. */
export class DesktopFeedSource implements PositionSource {
  readonly #deps: DesktopFeedDeps;
  readonly #now: () => number;
  #run: Run | null = null;
  #loadFailedAt = Number.NEGATIVE_INFINITY;

  constructor(deps: DesktopFeedDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  start(listener: PositionListener): void {
    if (this.#run) return;
    const run: Run = {
      listener,
      hasFix: false,
      isTroubled: false,
      assembler: new NmeaFixAssembler({ now: this.#now }),
      assemblerId: this.#deps.inForce.get().id,
      changedAt: Number.NEGATIVE_INFINITY,
      n2kReader: null,
      isLoading: false,
      unsubscribe: () => {},
    };
    this.#run = run;
    this.#report(run, { kind: 'acquiring' });
    run.unsubscribe = this.#deps.bridge.subscribe((event) => this.#onEvent(run, event));
    void this.#hold(run);
  }

  stop(): void {
    this.#run?.unsubscribe();
    this.#run = null;
    // The core process lets go by itself of a page that is gone.
    this.#deps.bridge.stop().catch(() => undefined);
  }

  async #hold(run: Run): Promise<void> {
    const answer = await this.#deps.bridge.start().catch(() => null);
    if (answer?.status === 'ok') this.#onStatus(run, answer.value);
    else this.#report(run, { kind: 'unavailable' });
  }

  #onEvent(run: Run, event: NmeaEvent): void {
    if (event.kind === 'status') this.#onStatus(run, event.status);
    else {
      this.#followSource(run);
      for (const line of event.lines) this.#onLine(run, line);
    }
  }

  /** The last fix stands until the instrument that took over gives its first. */
  #followSource(run: Run): void {
    const { id } = this.#deps.inForce.get();
    if (id === run.assemblerId) return;
    run.assembler = new NmeaFixAssembler({ now: this.#now });
    run.assemblerId = id;
    run.changedAt = this.#now();
    run.n2kReader?.reset();
  }

  #onStatus(run: Run, status: unknown): void {
    if (membersOf(status).kind !== 'open') {
      run.assembler.flush();
      run.n2kReader?.reset();
    }
    const { state, ...standing } = judgeFeedStatus(status, run);
    Object.assign(run, standing);
    if (state) this.#report(run, state);
  }

  #onLine(run: Run, line: string): void {
    if (this.#run !== run) return;
    if (!isN2kLine(line)) this.#onOutcome(run, run.assembler.accept(line));
    else if (run.n2kReader) this.#onOutcome(run, run.n2kReader.accept(line));
    else void this.#loadReader(run);
  }

  #onOutcome(run: Run, outcome: CycleOutcome): void {
    if (outcome.kind === 'pending') return;
    // A unit without an aerial beside the instrument that took over may speak before that.
    const isEarly = elapsedMs(run.changedAt, this.#now()) <= RECEIVER_TUNING.givesWayAfterMs;
    if (outcome.kind === 'noFix' && run.hasFix && isEarly) return;
    run.hasFix = outcome.kind === 'fix';
    if (outcome.kind === 'fix') this.#report(run, { kind: 'fixed', sample: outcome.sample });
    else this.#report(run, { kind: 'unavailable', said: outcome.said ?? 'none' });
  }

  async #loadReader(run: Run): Promise<void> {
    if (run.isLoading || elapsedMs(this.#loadFailedAt, this.#now()) < LOAD_AGAIN_AFTER_MS) return;
    run.isLoading = true;
    const load = this.#deps.loadN2k ?? (() => import('../../../instruments/feeds/n2k-readers.ts'));
    try {
      run.n2kReader = (await load()).createOwnShipReader({ now: this.#now });
    } catch (cause) {
      if (this.#run !== run) return;
      this.#deps.logFailure('NMEA 2000 reader failed to load', cause);
      run.isLoading = false;
      this.#loadFailedAt = this.#now();
      this.#report(run, { kind: 'unavailable' });
    }
  }

  #report(run: Run, state: PositionState): void {
    if (this.#run === run) run.listener(state);
  }
}
