import type {
  FeedLineBatch,
  NmeaFeedStatus,
} from '../../../../src/instruments/feeds/feed-records.ts';
import type { FeedEvents } from './retrying-feed.ts';

/** What a feed under test has told, while the check runs its timers by hand. */
export function listening() {
  const told: (NmeaFeedStatus | FeedLineBatch)[] = [];
  const events: FeedEvents = {
    onStatus: (status) => told.push(status),
    onLines: (lines) => told.push(lines),
  };
  const drained = () => told.splice(0);
  return { events, told, drained };
}

/** Programs start slowly on a machine that runs every check at once. */
export const PATIENCE_MS = 20_000;

/** Lets sockets, files and processes work until something holds; the check's clock stands still. */
export async function until(holds: () => boolean): Promise<void> {
  const deadline = performance.now() + PATIENCE_MS;
  while (!holds()) {
    if (performance.now() > deadline) throw new Error(`never came true: ${holds}`);
    await new Promise((resolve) => setImmediate(resolve));
  }
}
