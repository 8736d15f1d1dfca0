import type {
  DiscoveryResult,
  FeedLineBatch,
  TaggedFeedStatus,
} from '../../../src/instruments/feeds/feed-records.ts';
import type { DetectionDeps } from './detection/instrument-detect.ts';
import type { FeedEvents, InstrumentFeed } from './feeds/retrying-feed.ts';
import { InstrumentFeeds, type KeptText } from './instrument-feeds.ts';

/** A state file in memory that can be full. */
export class Kept implements KeptText {
  isFull = false;
  text: string | null;

  constructor(text: string | null) {
    this.text = text;
  }

  async read() {
    return this.text;
  }

  async write(text: string | null) {
    if (this.isFull) throw new Error('no space left on device');
    this.text = text;
  }
}

/** A feed that does what the check says. */
export class TrialFeed implements InstrumentFeed {
  status: InstrumentFeed['status'] = { kind: 'off' };
  readonly counters = {};
  readonly source: unknown;
  readonly events: FeedEvents;

  constructor(source: unknown, events: FeedEvents) {
    this.source = source;
    this.events = events;
  }

  say(status: InstrumentFeed['status']) {
    this.status = status;
    this.events.onStatus(status);
  }

  start() {
    if (this.status.kind === 'off') this.say({ kind: 'connecting', attempt: 1 });
  }

  stop() {
    if (this.status.kind !== 'off') this.say({ kind: 'off' });
  }
}

export const NO_FINDS: DiscoveryResult = {
  networks: [],
  candidates: [],
  checked: 0,
  notChecked: 0,
  refusedByThisMachine: 0,
  announcementsDropped: 0,
  candidatesDropped: 0,
  durationMs: 0,
  ended: 'complete',
};

const NOTHING_FOUND: Omit<DetectionDeps, 'excluded' | 'live'> = {
  listCan: async () => [],
  listSerial: async () => [],
  probeSerial: async () => ({ state: 'silent' }),
  probeUdp: async () => [],
  searchNetwork: async () => NO_FINDS,
};

/** The instrument feeds of a launch on Linux, and all that comes out of them. */
export async function launched(
  sourceFile: Kept,
  modeFile: Kept,
  machine: Partial<typeof NOTHING_FOUND> = {},
) {
  const made: TrialFeed[] = [];
  const told: (TaggedFeedStatus | FeedLineBatch)[] = [];
  const log: string[] = [];
  const feeds = await InstrumentFeeds.restore({
    platform: 'linux',
    sourceFile,
    modeFile,
    feedFor(source, events) {
      made.push(new TrialFeed(source, events));
      return made.at(-1)!;
    },
    machine: { ...NOTHING_FOUND, ...machine },
    watchedKeys: [
      { scope: 'can', everyMs: 2000, read: async () => '' },
      { scope: 'serial', everyMs: 2000, read: async () => '' },
    ],
    log: (line) => log.push(line),
  });
  feeds.news.on('status', (status) => told.push(status));
  feeds.news.on('lines', (lines) => told.push(lines));
  return { feeds, made, told, log };
}
