import type { BridgeResult } from '../../../src/desktop-bridge/bridge-result.ts';
import {
  asCanTransportCounters,
  asNmeaFeedStatus,
  asNmeaSource,
  asNmeaTransportCounters,
} from '../../../src/instruments/feeds/feed-checks.ts';
import { feedName } from '../../../src/instruments/feeds/feed-name.ts';
import type {
  CanTransportCounters,
  NmeaFeedStatus,
  NmeaInventory,
  NmeaSource,
  NmeaTransportCounters,
} from '../../../src/instruments/feeds/feed-records.ts';
import {
  asNmeaCanInterfaces,
  asNmeaInventory,
  awaitsPick,
} from '../../../src/instruments/feeds/inventory-checks.ts';
import { asChartPositionUse } from '../../../src/instruments/feeds/position-use-check.ts';
import { isN2kLine } from '../../../src/instruments/n2k/frame.ts';
import { busLogRow } from '../../../src/instruments/window/bus-log-row.ts';
import { CanBusMonitor } from '../../../src/instruments/window/bus-monitor.ts';
import { describeBus, isBusSource } from '../../../src/instruments/window/bus-view.ts';
import type { ReportedUse } from '../../../src/instruments/window/chart-line.ts';
import { InstrumentMonitor } from '../../../src/instruments/window/instrument-monitor.ts';
import { describeInstruments } from '../../../src/instruments/window/instruments-view.ts';
import type { ReportedInterface } from '../../../src/instruments/window/interface-lines.ts';
import { logRow } from '../../../src/instruments/window/log-row.ts';
import type { InstrumentsView, LogRowView } from '../../../src/instruments/window/view-records.ts';
import type { ZavoInstruments } from '../../src/bridges/instruments-bridge.ts';

/** Readings of the counters before the latest one; they are read once a second. */
const LATE_READINGS = 5;

/** Counters now, when counting began, when a sentence was last heard, and of the last seconds. */
interface Counted<Counters> {
  atStart: Counters | null;
  whenHeard: Counters | null;
  lately: readonly (Counters | null)[];
  now: Counters | null;
}
const notCounted = { atStart: null, whenHeard: null, lately: [], now: null };

/** All that the Instruments window knows of the feed, as it reads and hears it over its bridge. */
export class FeedReading {
  readonly #bridge: ZavoInstruments;
  readonly #now: () => number;
  readonly #sentences: InstrumentMonitor;
  readonly #bus: CanBusMonitor;
  /** Undefined before the first answer, null when there is none. */
  #status: NmeaFeedStatus | null | undefined;
  #source: NmeaSource | null = null;
  #nmea: Counted<NmeaTransportCounters> = notCounted;
  #can: Counted<CanTransportCounters> = notCounted;
  #heardAt: number | null = null;
  #canInterface: ReportedInterface = 'unknown';
  #chartUse: ReportedUse = 'unknown';
  #inventory: NmeaInventory | null = null;
  #isPinned = false;

  constructor(bridge: ZavoInstruments, now: () => number = Date.now) {
    this.#bridge = bridge;
    this.#now = now;
    this.#sentences = new InstrumentMonitor({ now });
    this.#bus = new CanBusMonitor({ now });
  }

  get isBus(): boolean {
    return isBusSource(this.#source);
  }

  /** Null while nothing is read, or only the feed that the user has chosen. */
  get inventory(): NmeaInventory | null {
    return this.#isPinned || this.#status?.kind === 'off' ? null : this.#inventory;
  }

  /** Null until the feed's state is known, or known to be out of reach. */
  view(): InstrumentsView | null {
    if (this.#status === undefined) return null;
    const common = {
      now: this.#now(),
      status: this.#status,
      chartUse: this.#chartUse,
    };
    return isBusSource(this.#source)
      ? describeBus({
          ...common,
          source: this.#source,
          bus: this.#bus.snapshot(),
          canInterface: this.#canInterface,
          countersAtStart: this.#can.atStart,
          counters: this.#can.now,
        })
      : describeInstruments({
          ...common,
          source: this.#source,
          found: this.inventory,
          monitor: this.#sentences.snapshot(),
          countersAtStart: this.#nmea.atStart,
          countersWhenHeard: this.#nmea.whenHeard,
          countersLately: this.#nmea.lately[0],
          counters: this.#nmea.now,
        });
  }

  /** The log's lines after one, and how many there are in all. */
  logAfter(seq: number): { fresh: LogRowView[]; kept: number } {
    const later = <Row extends { seq: number }>(rows: readonly Row[]) =>
      rows.filter((row) => row.seq > seq);
    if (this.isBus) {
      const { rows } = this.#bus.snapshot();
      return { fresh: later(rows).map(busLogRow), kept: rows.length };
    }
    const { rows } = this.#sentences.snapshot();
    return { fresh: later(rows).map(logRow), kept: rows.length };
  }

  async readAll(): Promise<void> {
    // The source may be the one that is chosen in the inventory.
    this.#inventory = asNmeaInventory(await answerOf(this.#bridge.inventory()));
    await Promise.all([
      this.#readStatus(),
      this.readSource(),
      this.readCounters(),
      this.#readChartUse(),
    ]);
  }

  /** Answers whether the window shows another feed from now on. */
  async readSource(): Promise<boolean> {
    const pinned = asNmeaSource(await answerOf(this.#bridge.source()));
    const { sources = [], chosen } = this.#inventory ?? {};
    const found = sources.find(({ id }) => id === chosen?.position)?.source;
    // What a lost source has sent stays in sight until there is another one.
    const lost = this.#status?.kind === 'off' ? null : this.#source;
    const source = pinned ?? found ?? lost ?? this.#loneNetwork();
    this.#isPinned = pinned !== null;
    const before = this.#source;
    const isAnother = before !== null && (!source || feedName(source) !== feedName(before));
    if (isAnother) {
      this.#nmea = notCounted;
      this.#can = notCounted;
      this.#resetMonitors();
    }
    this.#source = source;
    if (this.isBus) void this.readCanInterface();
    return isAnother;
  }

  /** Where nothing but a network is read, it is shown also before any device on it gives a position. */
  #loneNetwork(): NmeaSource | null {
    const { inventory } = this;
    const read = inventory?.sources.filter(
      (source) => source.state === 'identified' && !awaitsPick(inventory, source),
    );
    return read?.every(({ source }) => isBusSource(source)) ? (read[0]?.source ?? null) : null;
  }

  async readCounters(): Promise<void> {
    const answer = await answerOf(this.#bridge.counters());
    const { lastLineAt } = this.#sentences.snapshot();
    const isHeard = lastLineAt !== this.#heardAt;
    this.#heardAt = lastLineAt;
    if (this.isBus) {
      const isDirect = this.#source?.kind === 'can';
      this.#can = counted(this.#can, isDirect ? asCanTransportCounters(answer) : null, isHeard);
    } else this.#nmea = counted(this.#nmea, asNmeaTransportCounters(answer), isHeard);
  }

  async readCanInterface(): Promise<void> {
    const source = this.#source;
    if (source?.kind !== 'can') return;
    const answer = await answerOf(this.#bridge.canInterfaces());
    this.#canInterface =
      answer === null
        ? 'unknown'
        : (asNmeaCanInterfaces(answer).find(({ name }) => name === source.interface) ?? null);
  }

  /** Counts everything anew from now on. */
  clear(): void {
    this.#nmea = { ...notCounted, atStart: this.#nmea.now, now: this.#nmea.now };
    this.#can = { ...notCounted, atStart: this.#can.now, now: this.#can.now };
    this.#resetMonitors();
  }

  takeLines(lines: readonly string[]): void {
    const bus = lines.filter(isN2kLine);
    if (bus.length > 0) this.#bus.accept(bus);
    if (bus.length < lines.length) this.#sentences.accept(lines.filter((line) => !isN2kLine(line)));
  }

  takeStatus(status: unknown): void {
    this.#status = asNmeaFeedStatus(status);
    if (this.#status.kind === 'open') return;
    this.#sentences.connectionLost();
    this.#bus.connectionLost();
  }

  takeChartUse(use: unknown): void {
    this.#chartUse = asChartPositionUse(use);
  }

  takeInventory(inventory: unknown): void {
    this.#inventory = asNmeaInventory(inventory);
  }

  async #readStatus(): Promise<void> {
    const answer = await answerOf(this.#bridge.status());
    this.#status = answer === null ? null : asNmeaFeedStatus(answer);
  }

  async #readChartUse(): Promise<void> {
    const answer = await settled(this.#bridge.chartUse());
    this.#chartUse = answer?.status === 'ok' ? asChartPositionUse(answer.value) : 'unknown';
  }

  #resetMonitors(): void {
    this.#sentences.reset();
    this.#bus.reset();
    this.#heardAt = null;
  }
}

function counted<Counters>(
  before: Counted<Counters>,
  now: Counters | null,
  isHeard: boolean,
): Counted<Counters> {
  return {
    atStart: before.atStart ?? now,
    whenHeard: isHeard ? now : before.whenHeard,
    lately: [...before.lately, before.now].slice(-LATE_READINGS),
    now,
  };
}

/** Null for a core that doesn't answer; the page says so in its place. */
const settled = (asked: Promise<BridgeResult>): Promise<BridgeResult | null> =>
  asked.catch(() => null);

/** The value of a good answer; null for any other. */
async function answerOf(asked: Promise<BridgeResult>): Promise<unknown> {
  const answer = await settled(asked);
  return answer?.status === 'ok' ? answer.value : null;
}
