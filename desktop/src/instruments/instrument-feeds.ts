import { type BridgeResult, err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type {
  FeedLineBatch,
  NmeaEndpoint,
  NmeaSource,
  TaggedFeedStatus,
} from '../../../src/instruments/feeds/feed-records.ts';
import { heardElsewhere } from '../../../src/lib/dropped-failures.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { Emitter } from '../../shell/events.ts';
import { AutomaticMode } from './automatic-mode.ts';
import type { WatchedKey } from './detection/detection-watch.ts';
import type { DetectionDeps } from './detection/instrument-detect.ts';
import { FeedLog } from './feed-log.ts';
import type { FeedMaker } from './feeds/feed-for.ts';
import { toPageInventory } from './instrument-registry.ts';
import { InventoryNews } from './inventory-news.ts';
import { FeedDemand } from './nmea-demand.ts';
import { PinnedFeed } from './pinned-feed.ts';
import {
  readModeChange,
  readPick,
  readStoredMode,
  type StoredInstrumentMode,
  withPick,
} from './records/instrument-mode.ts';
import type { Platform } from './records/nmea-device.ts';
import { nmeaKindsFor, readSource, readStoredSource, signalKOf } from './records/nmea-source.ts';

/** A launch has more urgent things to do than to look for instruments. */
const FIRST_LOOK_AFTER_MS = 3000;

/** A state file: `StateFile` on the disk. */
export interface KeptText {
  read(): Promise<string | null>;
  write(text: string | null): Promise<void>;
}

export interface FeedSurroundings {
  platform: Platform;
  sourceFile: KeptText;
  modeFile: KeptText;
  feedFor: FeedMaker;
  /** What automatic mode looks at, and what it watches. */
  machine: Omit<DetectionDeps, 'excluded' | 'live'>;
  watchedKeys: readonly WatchedKey[];
  log(line: string): void;
}

export interface FeedNews {
  status: TaggedFeedStatus;
  lines: FeedLineBatch;
  /** What instruments say that are not used, while none gives a position. */
  unused: FeedLineBatch;
  /** The user has chosen what is read. */
  choice: undefined;
  /** What is known of the boat's instruments has changed. */
  inventory: undefined;
}

/** What the user chose to read, as kept in both state files. */
interface Choice {
  saved: NmeaSource | null;
  mode: StoredInstrumentMode;
}

/** What the core process reads of the boat's instruments, and what the user has chosen about it. */
export class InstrumentFeeds {
  readonly #around: FeedSurroundings;
  readonly #log: FeedLog;
  readonly #pinned: PinnedFeed;
  readonly #automatic: AutomaticMode;
  readonly #inventoryNews = new InventoryNews(() => this.news.emit('inventory', undefined));
  #choice: Choice;
  /** What the next start finds: a full disk may have kept an earlier choice. */
  #saved: Choice;
  #lastChange: Promise<unknown> = Promise.resolve();

  readonly news = new Emitter<FeedNews>();

  readonly demand = new FeedDemand({
    start: () => this.#start(),
    stop: () => {
      this.#around.log('nothing holds the feed now — closing it');
      this.#pinned.stop();
      this.#automatic.stop();
    },
  });

  /** Restores the saved source and the mode. Nothing is read until somebody holds the feed. */
  static async restore(around: FeedSurroundings): Promise<InstrumentFeeds> {
    const { platform, sourceFile, modeFile } = around;
    const [sourceText, modeText] = await Promise.all([sourceFile.read(), modeFile.read()]);
    const saved = readStoredSource(sourceText, platform);
    const mode = readStoredMode(modeText, saved !== null, platform);
    // Without the file, the next launch would choose its default anew.
    if (modeText === null) await modeFile.write(JSON.stringify(mode)).catch(() => {});
    around.log(`saved source at launch: ${saved?.kind ?? 'none'} · mode: ${mode.mode}`);
    return new InstrumentFeeds(around, { saved, mode });
  }

  private constructor(around: FeedSurroundings, choice: Choice) {
    this.#around = around;
    this.#choice = choice;
    this.#saved = choice;
    this.#log = new FeedLog(around.log);
    const output = {
      onStatus: (status: TaggedFeedStatus) => this.news.emit('status', status),
      onLines: (lines: FeedLineBatch) => this.news.emit('lines', lines),
      onUnused: (lines: FeedLineBatch) => this.news.emit('unused', lines),
    };
    this.#pinned = new PinnedFeed(around.feedFor, output, this.#log);
    this.#automatic = new AutomaticMode({ ...around, output }, () => this.mode, this.#log);
    this.#automatic.registry.subscribe(() => this.#inventoryNews.changed());
    this.#pinned.point(this.source);
    if (this.nmeaAutomatic) this.#automatic.enter(FIRST_LOOK_AFTER_MS);
  }

  get platform(): Platform {
    return this.#around.platform;
  }

  get canOffered(): boolean {
    return nmeaKindsFor(this.platform).includes('can');
  }

  get mode(): StoredInstrumentMode {
    return this.#choice.mode;
  }

  get nmeaAutomatic(): boolean {
    return this.mode.mode === 'automatic';
  }

  /** The saved source while it is the one to be read. */
  get source(): NmeaSource | null {
    return this.mode.mode === 'pinned' ? this.#choice.saved : null;
  }

  /** The one server whose stream pages may open. */
  get signalKServer(): NmeaEndpoint | null {
    return signalKOf(this.source);
  }

  get status(): TaggedFeedStatus {
    return this.nmeaAutomatic ? this.#automatic.status : this.#pinned.status;
  }

  get counters() {
    return this.nmeaAutomatic ? this.#automatic.counters : this.#pinned.counters;
  }

  get inventory() {
    const snapshot = this.#automatic.registry.snapshot();
    return { ...toPageInventory(snapshot), picked: this.mode.picked };
  }

  /** Reads this source from now on, whatever the mode was; null forgets the saved one. */
  async setSource(input: unknown): Promise<BridgeResult<NmeaSource | null>> {
    if (input === null || input === undefined)
      return this.#change(
        (choice) => ({ ...choice, saved: null }),
        () => null,
        'source cleared',
      );
    const read = readSource(input, this.platform);
    if (!read.ok) {
      this.#around.log(`source refused: ${read.reason}`);
      return err(read.reason, 'source refused');
    }
    return this.#change(
      ({ mode }) => ({
        saved: read.source,
        mode: mode.mode === 'pinned' ? mode : { ...mode, mode: 'pinned' },
      }),
      () => read.source,
      `source set: ${read.source.kind}`,
    );
  }

  async setMode(input: unknown): Promise<BridgeResult<StoredInstrumentMode>> {
    const change = readModeChange(input);
    if (!change) return err('modeRefused', 'mode refused');
    return this.#change(
      (choice) => ({ ...choice, mode: { ...choice.mode, ...change } }),
      (choice) => choice.mode,
    );
  }

  /** Lets automatic mode read a network source, or no longer. */
  async pick(input: unknown): Promise<BridgeResult<StoredInstrumentMode>> {
    const change = readPick(input);
    if (!change) return err('pickRefused', 'pick refused');
    const record = this.#automatic.registry.get(change.id);
    const found = record?.source ? { label: record.label, source: record.source } : null;
    const [transport] = change.id.split(':');
    const answer = await this.#change(
      (choice) => ({ ...choice, mode: withPick(choice.mode, change, found) }),
      (choice) => choice.mode,
      `${change.picked ? 'picked' : 'let go of'} a network source (${transport})`,
    );
    this.#inventoryNews.changed();
    return answer;
  }

  lookAgain(): void {
    this.#automatic.lookAgain();
  }

  lookOnNetwork() {
    return this.#automatic.lookOnNetwork();
  }

  dispose(): void {
    void this.#automatic.leave();
    this.#pinned.stop();
    this.#log.dispose();
    this.#inventoryNews.dispose();
  }

  #start(): void {
    if (this.nmeaAutomatic) this.#automatic.start();
    else this.#pinned.start();
  }

  /**
   * One change after the other. Each counts at once, since the instrument before it may be dead. Answers
   * what `answer` makes of it, or that it could not be saved.
   */
  #change<Answer>(
    next: (choice: Choice) => Choice,
    answer: (choice: Choice) => Answer,
    said?: string,
  ): Promise<BridgeResult<Answer>> {
    const changed = this.#lastChange.then(async () => {
      const before = this.#choice;
      const choice = next(before);
      this.#choice = choice;
      if (said) this.#around.log(said);
      // Begun at once: a look that is given up may take seconds to end.
      const saving = this.#save(choice).then(
        () => null,
        (failure: unknown) => {
          this.#around.log('the choice of instruments could not be saved');
          return err('notSaved', failureMessage(failure));
        },
      );
      await this.#follow(before);
      return (await saving) ?? ok(answer(choice));
    });
    this.#lastChange = changed.catch(heardElsewhere);
    return changed;
  }

  /** In this order a failure never leaves the pinned mode without its source. */
  async #save({ saved, mode }: Choice): Promise<void> {
    const { sourceFile, modeFile } = this.#around;
    if (saved !== this.#saved.saved) await sourceFile.write(saved && JSON.stringify(saved));
    this.#saved = { ...this.#saved, saved };
    if (mode !== this.#saved.mode) await modeFile.write(JSON.stringify(mode));
    this.#saved = { saved, mode };
  }

  async #follow(before: Choice): Promise<void> {
    const { mode } = this.mode;
    if (mode !== before.mode.mode) {
      this.#around.log(`mode: ${mode}`);
      // Detection may hold the very device that is to be read now.
      if (before.mode.mode === 'automatic') await this.#automatic.leave();
      if (mode === 'automatic') this.#automatic.enter(0);
    }
    this.#pinned.point(this.source);
    if (this.mode !== before.mode) this.#automatic.followChoices();
    if (this.demand.isHeld) this.#start();
    this.news.emit('choice', undefined);
  }
}
