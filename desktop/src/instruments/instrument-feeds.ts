import type {
  NmeaEndpoint,
  NmeaSource,
  TaggedFeedStatus,
} from '../../../src/site/veverer/instruments/feed-records.ts';
import { type BridgeResult, err, ok } from '../bridge-result.ts';
import { FeedLog } from './feed-log.ts';
import type { FeedMaker } from './feeds/feed-for.ts';
import { FeedDemand } from './nmea-demand.ts';
import { type FeedOutput, PinnedFeed } from './pinned-feed.ts';
import { readStoredMode, type StoredInstrumentMode } from './records/instrument-mode.ts';
import type { Platform } from './records/nmea-device.ts';
import { nmeaKindsFor, readSource, readStoredSource, signalKOf } from './records/nmea-source.ts';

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
  /** To every window. */
  output: FeedOutput;
  log(line: string): void;
}

/** What the core process reads of the boat's instruments, and what the user has chosen about it. */
export class InstrumentFeeds {
  readonly #around: FeedSurroundings;
  readonly #log: FeedLog;
  readonly #pinnedFeed: PinnedFeed;
  #choice: Choice;
  #lastChange: Promise<unknown> = Promise.resolve();

  readonly demand = new FeedDemand({
    start: () => this.#pinnedFeed.start(),
    stop: () => {
      this.#around.log('nothing holds the feed now — closing it');
      this.#pinnedFeed.stop();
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
    this.#log = new FeedLog(around.log);
    this.#pinnedFeed = new PinnedFeed(around.feedFor, around.output, this.#log);
    this.#pinnedFeed.point(this.source);
  }

  get platform(): Platform {
    return this.#around.platform;
  }

  get canOffered(): boolean {
    return nmeaKindsFor(this.#around.platform).includes('can');
  }

  get nmeaAutomatic(): boolean {
    return this.#choice.mode.mode === 'automatic';
  }

  /** The one server whose stream pages may open. */
  get signalKServer(): NmeaEndpoint | null {
    return signalKOf(this.source);
  }

  /** The saved source while it is the one to be read. */
  get source(): NmeaSource | null {
    const { mode, saved } = this.#choice;
    return mode.mode === 'pinned' ? saved : null;
  }

  get status(): TaggedFeedStatus {
    return this.#pinnedFeed.status;
  }

  get counters() {
    return this.#pinnedFeed.counters;
  }

  /** Reads this source from now on, whatever the mode was; null forgets the saved one. */
  async setSource(input: unknown): Promise<BridgeResult<NmeaSource | null>> {
    if (input === null || input === undefined) {
      await this.#change('source cleared', (choice) => ({ ...choice, saved: null }));
      return ok(null);
    }
    const read = readSource(input, this.#around.platform);
    if (!read.ok) {
      this.#around.log(`source refused: ${read.reason}`);
      return err(read.reason, 'source refused');
    }
    await this.#change(`source set: ${read.source.kind}`, ({ mode }) => ({
      saved: read.source,
      mode: mode.mode === 'pinned' ? mode : { ...mode, mode: 'pinned' },
    }));
    return ok(read.source);
  }

  dispose(): void {
    this.#pinnedFeed.stop();
    this.#log.dispose();
  }

  /** One change after the other, and each on the disk before it counts. */
  #change(said: string, next: (choice: Choice) => Choice): Promise<void> {
    const changed = this.#lastChange.then(async () => {
      const before = this.#choice;
      const choice = next(before);
      // In this order a failure never leaves the pinned mode without its source.
      if (choice.saved !== before.saved)
        await this.#around.sourceFile.write(choice.saved && JSON.stringify(choice.saved));
      if (choice.mode !== before.mode)
        await this.#around.modeFile.write(JSON.stringify(choice.mode));
      this.#choice = choice;
      this.#around.log(said);
      if (choice.mode.mode !== before.mode.mode) this.#around.log(`mode: ${choice.mode.mode}`);
      this.#pinnedFeed.point(this.source);
      if (this.demand.isHeld) this.#pinnedFeed.start();
    });
    this.#lastChange = changed.catch(() => {});
    return changed;
  }
}

/** What the user chose; both files hold it. */
interface Choice {
  saved: NmeaSource | null;
  mode: StoredInstrumentMode;
}
