import {
  type FeedLineBatch,
  type FeedLoss,
  type NmeaFeedStatus,
  POSITIONS_BARE,
  SWITCH_TOLD_MS,
  type TaggedFeedStatus,
} from '../../../src/instruments/feeds/feed-records.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { AisEar } from './ais-ear.ts';
import type { FeedMaker, ReadableSource } from './feeds/feed-for.ts';
import type { InstrumentFeed } from './feeds/retrying-feed.ts';
import { Alarm, systemTiming, type Timing } from './feeds/timing.ts';
import { isAisLine } from './framing/line-kinds.ts';
import type { InstrumentRecord, InstrumentRegistry } from './instrument-registry.ts';
import {
  type ChooserEvent,
  type ChooserMemory,
  chooseAis,
  choosePosition,
  type Disagreement,
  ineligibility,
  NO_CHOICE,
} from './position-chooser.ts';
import { sameSource } from './records/nmea-source.ts';
import { SourceReader } from './source-reader.ts';

const LIVE_MAX_SOURCES = 8;
const CHOOSE_EVERY_MS = 1000;
const LOOK_AGAIN_MS = 5000;

export interface LiveOutput {
  onStatus(status: TaggedFeedStatus): void;
  onLines(lines: FeedLineBatch): void;
  /** What is heard while no source gives a position. */
  onUnused?(lines: FeedLineBatch): void;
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
  order: number;
  feed: InstrumentFeed;
  reader: SourceReader;
  ear: AisEar;
}

/** Reads every source that may be read, and passes on the position of one and the AIS of one. */
export class LiveSources {
  readonly #around: LiveSurroundings;
  readonly #tick: Alarm;
  readonly #now: () => number;
  readonly #live = new Map<string, LiveSource>();
  #isRunning = false;
  #memory: ChooserMemory = NO_CHOICE;
  /** The label of the chosen source, kept because the source may be gone when its end is told. */
  #chosenLabel = '';
  #ais: string | null = null;
  #disagreement: Disagreement | null = null;
  #switched: (FeedLoss & { at: number }) | null = null;
  #lost: FeedLoss | null = null;
  /** Positions come, but in sentences that don't tell of the fix. */
  #isBare = false;

  constructor(around: LiveSurroundings) {
    const { timing = systemTiming } = around;
    this.#around = around;
    this.#tick = new Alarm(timing);
    this.#now = timing.now;
  }

  get status(): TaggedFeedStatus {
    if (!this.#isRunning) return { kind: 'off' };
    const chosen = this.#chosen;
    if (chosen) return this.#tag(chosen.feed.status, chosen.record);
    const closed = { kind: 'closed', retryInMs: LOOK_AGAIN_MS } as const;
    if (this.#lost) return { ...closed, reason: 'positionLost', lost: this.#lost };
    if (this.#isBare) return { ...closed, reason: POSITIONS_BARE };
    if (this.#live.size > 0) return { ...closed, reason: 'noPositionFromSources' };
    return {
      ...closed,
      reason: this.#readable().length > 0 ? 'networkNotPicked' : 'noSourceFound',
    };
  }

  get counters() {
    return this.#chosen?.feed.counters ?? null;
  }

  /** Sources whose device or connection is in use now. */
  get heldIds(): Set<string> {
    return this.#idsOf('open', 'connecting');
  }

  /** Sources that are connected now. */
  get openIds(): Set<string> {
    return this.#idsOf('open');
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
    this.#memory = NO_CHOICE;
    this.#ais = null;
    this.#disagreement = null;
    this.#switched = null;
    this.#lost = null;
    for (const { feed } of this.#live.values()) feed.stop();
    this.#around.registry.choose({ position: null, ais: null });
    this.#around.output.onStatus({ kind: 'off' });
  }

  /** Follows what the registry knows and the user has picked. */
  sync(): void {
    const picked = this.#around.picked();
    const readable = this.#readable();
    // What is plugged in never waits for a place behind sources on the network.
    const wanted = [
      ...readable.filter(({ record }) => record.tier === 'wired'),
      ...readable.filter(({ record }) => record.tier === 'network' && picked.includes(record.id)),
    ].slice(0, LIVE_MAX_SOURCES);
    for (const [id, { record, feed }] of this.#live) {
      const isWanted = wanted.some(
        ({ record: { id: wantedId }, source }) =>
          wantedId === id && sameSource(source, record.source),
      );
      if (isWanted) continue;
      this.#live.delete(id);
      feed.stop();
    }
    wanted.forEach(({ record, source }, order) => {
      if (!this.#live.has(record.id)) this.#add(record, source, order);
    });
    this.#choose();
    if (this.#isRunning && !this.#chosen) this.#around.output.onStatus(this.status);
  }

  #idsOf(...kinds: NmeaFeedStatus['kind'][]): Set<string> {
    const live = [...this.#live].filter(([, { feed }]) => kinds.includes(feed.status.kind));
    return new Set(live.map(([id]) => id));
  }

  get #chosen(): LiveSource | null {
    return (this.#memory.chosen && this.#live.get(this.#memory.chosen)) || null;
  }

  #readable(): { record: InstrumentRecord; source: ReadableSource }[] {
    return this.#around.registry.snapshot().sources.flatMap((record) => {
      const { source, state } = record;
      return state === 'identified' && source && source.kind !== 'signalk'
        ? { record, source }
        : [];
    });
  }

  #add(record: InstrumentRecord, source: ReadableSource, order: number): void {
    const { id } = record;
    const feed = this.#around.feedFor(source, {
      onStatus: (status) => this.#takeStatus(id, status),
      onLines: (lines) => this.#takeLines(id, lines),
    });
    const reader = new SourceReader(this.#now);
    this.#live.set(id, { record, order, feed, reader, ear: new AisEar(this.#now) });
    if (this.#isRunning) feed.start();
  }

  #takeLines(id: string, lines: FeedLineBatch): void {
    const live = this.#live.get(id);
    if (!live) return;
    const { registry, output } = this.#around;
    const heard = live.reader.accept(lines);
    const ais = live.ear.accept(lines);
    registry.heard(id, heard);
    const gaveAis = id === (this.#ais ?? this.#memory.chosen);
    // The page need not hear that one has just lost its fix when another takes its place.
    const hasFailed = ineligibility(live.reader.state, this.#now()) !== null;
    if (id === this.#memory.chosen && hasFailed) this.#choose();
    // Where few ships are, the next message may be minutes away: this one counts already.
    if (id !== this.#ais && ais.some(({ by }) => by === 'others')) this.#chooseAis();
    const isAisFromHere = this.#ais === null || this.#ais === id;
    let passed: FeedLineBatch = [];
    if (id === this.#memory.chosen && isAisFromHere) passed = lines;
    else if (id === this.#memory.chosen) {
      const own = ais.filter(({ by }) => by === 'own');
      passed = [...lines.filter((line) => !isAisLine(line)), ...own.map(({ line }) => line)];
    } else if (id === this.#ais || gaveAis) passed = ais.map(({ line }) => line);
    if (passed.length > 0) output.onLines(passed);
    if (this.#memory.chosen === null)
      output.onUnused?.(lines.filter((line) => !passed.includes(line)));
  }

  #takeStatus(id: string, status: NmeaFeedStatus): void {
    const live = this.#live.get(id);
    if (!live) return;
    if (status.kind !== 'open') {
      live.reader.reset();
      live.ear.reset();
    }
    const isPassedOn = id === this.#memory.chosen || id === this.#ais;
    if (isPassedOn && (status.kind === 'closed' || status.kind === 'off')) this.#choose();
    if (id === this.#memory.chosen) this.#around.output.onStatus(this.status);
  }

  #chooseLater(): void {
    this.#tick.set(CHOOSE_EVERY_MS, () => {
      this.#choose();
      this.#chooseLater();
    });
  }

  #choose(): void {
    if (!this.#isRunning) return;
    const now = this.#now();
    const told = this.#notes;
    const sources = [...this.#live.values()].map(({ record, order, feed, reader }) => {
      const { id, tier } = record;
      const { state } = reader;
      // A connection that is not open gives nothing, however fresh its last fix.
      const fix = feed.status.kind === 'open' ? state : { ...state, lastFix: null };
      return { id, tier, order, fix };
    });
    const { memory, event, disagreement } = choosePosition(sources, this.#memory, now);
    this.#memory = memory;
    this.#disagreement = disagreement;
    this.#chooseAis();
    if (this.#switched && elapsedMs(this.#switched.at, now) > SWITCH_TOLD_MS) this.#switched = null;
    if (event) this.#take(event, now);
    this.#chosenLabel = this.#chosen?.record.label ?? '';
    const wasBare = this.#isBare;
    this.#isBare = sources.some(({ fix }) => fix.lastRefusal?.said === 'bare');
    // The status is also sent once when a note ends, so that pages take it away.
    if (event || told || this.#notes || wasBare !== this.#isBare)
      this.#around.output.onStatus(this.status);
  }

  #chooseAis(): void {
    const sources = [...this.#live.values()].map((live) => {
      const { record, order, ear } = live;
      const { id, tier } = record;
      return { id, tier, order, aisHeardAt: ear.othersAt, ownAisHeardAt: ear.ownAt };
    });
    const position = this.#memory.chosen;
    this.#ais = chooseAis(sources, { position, ais: this.#ais }, this.#now());
    this.#around.registry.choose({ position, ais: this.#ais });
  }

  #take(event: ChooserEvent, now: number): void {
    const left = 'from' in event ? { fromLabel: this.#chosenLabel, why: event.why } : null;
    this.#switched = left && event.kind === 'switched' ? { ...left, at: now } : null;
    this.#lost = event.kind === 'lost' ? left : null;
    this.#around.output.onChoice(event);
  }

  /** Whether the chosen source's status says more than the feed's own. */
  get #notes(): boolean {
    return this.#switched !== null || this.#disagreement !== null;
  }

  #tag(status: NmeaFeedStatus, { id, label }: InstrumentRecord): TaggedFeedStatus {
    const { fromLabel, why } = this.#switched ?? {};
    const other = this.#disagreement && this.#live.get(this.#disagreement.with);
    return {
      ...status,
      source: { id, label },
      ...(fromLabel !== undefined && why !== undefined && { switched: { fromLabel, why } }),
      ...(other &&
        this.#disagreement && {
          disagree: {
            label: other.record.label,
            metres: Math.round(this.#disagreement.metres),
          },
        }),
    };
  }
}
