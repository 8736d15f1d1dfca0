import type {
  CountersOf,
  FeedLineBatch,
  NmeaFeedStatus,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { Alarm, type Timing } from './timing.ts';

export interface FeedEvents {
  onStatus(status: NmeaFeedStatus): void;
  /** Never an empty batch. */
  onLines(lines: FeedLineBatch): void;
}

/** Reads one source for as long as it is wanted. Nothing here throws: `onStatus` tells the outcome. */
export interface InstrumentFeed {
  readonly status: NmeaFeedStatus;
  readonly counters: CountersOf<string>;
  start(): void;
  stop(): void;
}

export interface RetryTuning {
  backoffStartMs: number;
  backoffMaxMs: number;
}

/** One try to read the source, from its opening to its end. */
export interface Try {
  /** Aborted at the try's end, when all that it opened must close. Later events of it are void. */
  signal: AbortSignal;
  /** Why the try before it ended; null for the first after a start. */
  after: string | null;
}

/** What all feeds do alike: open, say how it went, and open again after a growing wait. */
export abstract class RetryingFeed implements InstrumentFeed {
  readonly #events: FeedEvents;
  readonly #tuning: RetryTuning;
  readonly #retry: Alarm;
  #status: NmeaFeedStatus = { kind: 'off' };
  /** Present while the feed is wanted. */
  #try: AbortController | null = null;
  #attempt = 0;

  constructor(events: FeedEvents, timing: Timing, tuning: RetryTuning) {
    this.#events = events;
    this.#tuning = tuning;
    this.#retry = new Alarm(timing);
  }

  abstract readonly counters: CountersOf<string>;

  get status(): NmeaFeedStatus {
    return this.#status;
  }

  start(): void {
    if (this.#try) return;
    this.#attempt = 0;
    this.#open(null);
  }

  stop(): void {
    if (!this.#try) return;
    this.#end();
    this.#try = null;
    this.publish({ kind: 'off' });
  }

  /** Opens the source. Ends in `fail`, at once or later. */
  protected abstract open(one: Try): void;

  protected publish(status: NmeaFeedStatus): void {
    this.#status = status;
    this.#events.onStatus(status);
  }

  protected passOn(lines: FeedLineBatch): void {
    if (lines.length > 0) this.#events.onLines(lines);
  }

  /** The source works: the next wait is a short one again. */
  protected forgetFailures(): void {
    this.#attempt = 0;
  }

  /** Ends the try that failed and arms the next. */
  protected fail(one: Try, reason: string, waitMs?: number): void {
    if (one.signal.aborted) return;
    this.#end();
    const { backoffStartMs, backoffMaxMs } = this.#tuning;
    const doublings = Math.min(Math.max(this.#attempt - 1, 0), 16);
    const retryInMs = waitMs ?? Math.min(backoffStartMs * 2 ** doublings, backoffMaxMs);
    this.#retry.set(retryInMs, () => this.#open(reason));
    this.publish({ kind: 'closed', reason, retryInMs });
  }

  #open(after: string | null): void {
    this.#try = new AbortController();
    const one = { signal: this.#try.signal, after };
    this.#attempt++;
    this.publish({ kind: 'connecting', attempt: this.#attempt });
    if (!one.signal.aborted) this.open(one);
  }

  #end(): void {
    this.#retry.cancel();
    this.#try?.abort();
  }
}

/** Runs once, when the try has ended. */
export const atEndOf = ({ signal }: Try, end: () => void): void =>
  signal.addEventListener('abort', end, { once: true });
