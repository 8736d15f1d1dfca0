import type {
  FeedLineBatch,
  FeedLoss,
  NmeaFeedStatus,
  TaggedFeedStatus,
} from '../../../src/site/veverer/instruments/feed-records.ts';
import type { FeedMaker, ReadableSource } from './feeds/feed-for.ts';
import type { InstrumentFeed } from './feeds/retrying-feed.ts';
import { Alarm, systemTiming, type Timing } from './feeds/timing.ts';
import type { InstrumentRecord, InstrumentRegistry } from './instrument-registry.ts';
import { isAisLine, SourceReader } from './source-reader.ts';

const LIVE_MAX_SOURCES = 8;
const CHOOSE_EVERY_MS = 1000;
const LOOK_AGAIN_MS = 5000;

export type ChooserEvent =
  | { kind: 'chose'; to: string }
  | { kind: 'switched'; from: string; to: string; why: string }
  | { kind: 'lost'; from: string; why: string };

export interface LiveOutput {
  onStatus(status: TaggedFeedStatus): void;
  onLines(lines: FeedLineBatch): void;
  onChoice(event: ChooserEvent): void;
}

export interface LiveSurroundings {
  registry: InstrumentRegistry;
  feedFor: FeedMaker;
  /** The network sources that the user lets be read. */
  picked(): readonly string[];
  output: LiveOutput;
  timing?: Timing;
}

interface LiveSource {
  record: InstrumentRecord;
  feed: InstrumentFeed;
  reader: SourceReader;
}

/** Reads every source that may be read, and passes on the position of one and the AIS of one. */
export class LiveSources {
  readonly #around: LiveSurroundings;
  readonly #tick: Alarm;
  readonly #now: () => number;
  /** In the order of the registry when each was found. */
  readonly #live = new Map<string, LiveSource>();
  #isRunning = false;
  #chosen: string | null = null;
  #ais: string | null = null;
  #lost: FeedLoss | null = null;

  constructor(around: LiveSurroundings) {
    const { timing = systemTiming } = around;
    this.#around = around;
    this.#tick = new Alarm(timing);
    this.#now = timing.now;
  }

  get status(): TaggedFeedStatus {
    if (!this.#isRunning) return { kind: 'off' };
    const chosen = this.#chosen && this.#live.get(this.#chosen);
    if (chosen) return tagged(chosen.feed.status, chosen.record);
    const closed = { kind: 'closed', retryInMs: LOOK_AGAIN_MS } as const;
    if (this.#lost) return { ...closed, reason: 'positionLost', lost: this.#lost };
    if (this.#live.size > 0) return { ...closed, reason: 'noPositionFromSources' };
    return {
      ...closed,
      reason: this.#readable().length > 0 ? 'networkNotPicked' : 'noSourceFound',
    };
  }

  get counters() {
    return (this.#chosen && this.#live.get(this.#chosen)?.feed.counters) || null;
  }

  /** Sources whose device or connection is in use now. */
  get heldIds(): Set<string> {
    const held = [...this.#live].filter(
      ([, { feed }]) => feed.status.kind === 'open' || feed.status.kind === 'connecting',
    );
    return new Set(held.map(([id]) => id));
  }

  start(): void {
    if (this.#isRunning) return;
    this.#isRunning = true;
    for (const { feed } of this.#live.values()) feed.start();
    this.#chooseLater();
    this.#around.output.onStatus(this.status);
  }

  stop(): void {
    if (!this.#isRunning) return;
    this.#isRunning = false;
    this.#tick.cancel();
    this.#chosen = null;
    this.#ais = null;
    this.#lost = null;
    for (const { feed } of this.#live.values()) feed.stop();
    this.#around.registry.choose({ position: null, ais: null });
    this.#around.output.onStatus({ kind: 'off' });
  }

  /** Follows what the registry knows and the user has picked. */
  sync(): void {
    const picked = this.#around.picked();
    const wanted = this.#readable()
      .filter(({ record: { tier, id } }) => tier === 'wired' || picked.includes(id))
      .slice(0, LIVE_MAX_SOURCES);
    for (const [id, { feed }] of this.#live) {
      if (wanted.some(({ record }) => record.id === id)) continue;
      this.#live.delete(id);
      feed.stop();
    }
    for (const { record, source } of wanted)
      if (!this.#live.has(record.id)) this.#add(record, source);
    this.#choose();
    if (this.#isRunning && !this.#chosen) this.#around.output.onStatus(this.status);
  }

  #readable(): { record: InstrumentRecord; source: ReadableSource }[] {
    return this.#around.registry.snapshot().sources.flatMap((record) => {
      const { source, state } = record;
      return state === 'identified' && source && source.kind !== 'signalk'
        ? { record, source }
        : [];
    });
  }

  #add(record: InstrumentRecord, source: ReadableSource): void {
    const { id } = record;
    const reader = new SourceReader(this.#now);
    const feed = this.#around.feedFor(source, {
      onStatus: (status) => this.#takeStatus(id, status),
      onLines: (lines) => this.#takeLines(id, lines),
    });
    this.#live.set(id, { record, feed, reader });
    if (this.#isRunning) feed.start();
  }

  #takeLines(id: string, lines: FeedLineBatch): void {
    const live = this.#live.get(id);
    if (!live) return;
    const { registry, output } = this.#around;
    registry.heard(id, live.reader.accept(lines));
    if (id === this.#chosen) {
      const isAisFromHere = this.#ais === null || this.#ais === id;
      output.onLines(isAisFromHere ? lines : lines.filter((line) => !isAisLine(line)));
    } else if (id === this.#ais) {
      const ais = lines.filter(isAisLine);
      if (ais.length > 0) output.onLines(ais);
    }
  }

  #takeStatus(id: string, status: NmeaFeedStatus): void {
    const live = this.#live.get(id);
    if (!live) return;
    if (status.kind !== 'open') live.reader.connectionLost();
    if (id !== this.#chosen) return;
    if (status.kind === 'closed' || status.kind === 'off') this.#choose();
    if (id === this.#chosen) this.#around.output.onStatus(this.status);
  }

  #chooseLater(): void {
    this.#tick.set(CHOOSE_EVERY_MS, () => {
      this.#choose();
      this.#chooseLater();
    });
  }

  /** A source stays chosen while it sends fixes; then wired ones come first, in their order. */
  #choose(): void {
    if (!this.#isRunning) return;
    const before = this.#chosen;
    const fixing = [...this.#live.values()].filter(
      ({ feed, reader }) => feed.status.kind === 'open' && reader.hasFix,
    );
    const hearing = [...this.#live.values()].filter(({ reader }) => reader.hasAis);
    const isStill = fixing.some(({ record }) => record.id === before);
    this.#chosen = isStill ? before : firstOf(wiredOrAll(fixing), null);
    this.#ais = firstOf(wiredOrAll(hearing), this.#chosen);
    this.#around.registry.choose({ position: this.#chosen, ais: this.#ais });
    if (before !== this.#chosen) this.#tellChoice(before, this.#chosen);
  }

  #tellChoice(from: string | null, to: string | null): void {
    const why = 'stopped';
    const fromLabel = (from && this.#around.registry.get(from)?.label) || from;
    this.#lost = !to && fromLabel ? { fromLabel, why } : null;
    if (from && to) this.#around.output.onChoice({ kind: 'switched', from, to, why });
    else if (to) this.#around.output.onChoice({ kind: 'chose', to });
    else if (from) this.#around.output.onChoice({ kind: 'lost', from, why });
    this.#around.output.onStatus(this.status);
  }
}

/** A source on the network counts only when none is plugged in. */
function wiredOrAll(sources: readonly LiveSource[]): readonly LiveSource[] {
  const wired = sources.filter(({ record }) => record.tier === 'wired');
  return wired.length > 0 ? wired : sources;
}

const firstOf = (sources: readonly LiveSource[], preferred: string | null): string | null =>
  (sources.find(({ record }) => record.id === preferred) ?? sources[0])?.record.id ?? null;

const tagged = (status: NmeaFeedStatus, { id, label }: InstrumentRecord): TaggedFeedStatus => ({
  ...status,
  source: { id, label },
});
