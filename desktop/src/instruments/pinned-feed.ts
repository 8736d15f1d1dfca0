import type {
  FeedLineBatch,
  NmeaSource,
  TaggedFeedStatus,
} from '../../../src/instruments/feeds/feed-records.ts';
import type { FeedLog } from './feed-log.ts';
import type { FeedMaker } from './feeds/feed-for.ts';
import type { InstrumentFeed } from './feeds/retrying-feed.ts';
import { PinnedLoss } from './pinned-loss.ts';
import { sameSource } from './records/nmea-source.ts';

/** What goes out of the feed that is being read: its state as pages see it, and its lines. */
export interface FeedOutput {
  onStatus(status: TaggedFeedStatus): void;
  onLines(lines: FeedLineBatch): void;
}

interface Reading {
  feed: InstrumentFeed;
  loss: PinnedLoss;
}

/** Reads the one source that the user chose. Another source gets a new feed. */
export class PinnedFeed {
  readonly #feedFor: FeedMaker;
  readonly #output: FeedOutput;
  readonly #log: FeedLog;
  #source: NmeaSource | null = null;
  #reading: Reading | null = null;

  constructor(feedFor: FeedMaker, output: FeedOutput, log: FeedLog) {
    this.#feedFor = feedFor;
    this.#output = output;
    this.#log = log;
  }

  get status(): TaggedFeedStatus {
    return this.#reading ? taggedStatus(this.#reading) : { kind: 'off' };
  }

  get counters() {
    return this.#reading?.feed.counters ?? null;
  }

  /** Sets the source. The same one leaves a running feed alone; a new feed waits for `start`. */
  point(source: NmeaSource | null): void {
    if (sameSource(source, this.#source)) return;
    const before = this.#reading;
    this.#source = source;
    // The page reads a Signal K server by itself.
    this.#reading = source && source.kind !== 'signalk' ? this.#read(source) : null;
    before?.feed.stop();
    if (before && !this.#reading) this.#report({ kind: 'off' });
  }

  start(): void {
    this.#reading?.feed.start();
  }

  stop(): void {
    this.#reading?.feed.stop();
  }

  #read(source: Exclude<NmeaSource, { kind: 'signalk' }>): Reading {
    const loss = new PinnedLoss(source);
    // A feed that is being replaced still reports its end: nobody wants to know.
    const isCurrent = () => this.#reading?.loss === loss;
    const feed = this.#feedFor(source, {
      onStatus: (status) => {
        if (!isCurrent()) return;
        loss.status(status);
        this.#report(loss.tag(status));
      },
      onLines: (lines) => {
        if (!isCurrent()) return;
        if (loss.lines(lines)) this.#output.onStatus(feed.status);
        this.#output.onLines(lines);
      },
    });
    return { feed, loss };
  }

  #report(status: TaggedFeedStatus): void {
    this.#output.onStatus(status);
    this.#log.next(this.#source?.kind ?? 'no source', status);
  }
}

const taggedStatus = ({ feed, loss }: Reading): TaggedFeedStatus => loss.tag(feed.status);
