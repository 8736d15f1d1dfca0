import type { FileStore } from '../../storage/file-store.ts';
import type { PackRecord } from '../../tiles/packs/pack-record.ts';
import { asOnlyWriter } from './pack-lock.ts';
import { endProgress, publishProgress, readRegionProgress } from './region-progress.ts';

const LOOK_MS = 1000;

interface Surroundings {
  files: Pick<FileStore, 'partialSize'>;
  userId: string;
  /** A download is over: it has ended, or its tab has. */
  onOver(): void;
}

/** Shows the downloads that other tabs run beside this page's own. */
export function otherTabsDownloads({ files, userId, onOver }: Surroundings) {
  const followed = new Map<string, AbortController>();

  async function follow({ region, path, expectedBytes: total }: PackRecord): Promise<void> {
    const left = new AbortController();
    const { signal } = left;
    followed.set(path, left);
    const look = async () => {
      const bytes = await files.partialSize(path);
      if (!signal.aborted) publishProgress({ userId, region, bytes, total, isElsewhere: true });
    };
    void look();
    const timer = setInterval(look, LOOK_MS);
    // The turn to write comes when the other tab is done with it.
    const isOver = await asOnlyWriter(path, signal, async () => true).catch(() => false);
    clearInterval(timer);
    left.abort();
    followed.delete(path);
    if (readRegionProgress().get(region)?.isElsewhere) endProgress(region);
    if (isOver) onOver();
  }

  return {
    /** Is to be told of the user's packs whenever they change. */
    look(packs: readonly PackRecord[]): void {
      for (const pack of packs) {
        const isKnown = followed.has(pack.path) || readRegionProgress().has(pack.region);
        if (pack.state === 'downloading' && !isKnown) void follow(pack);
      }
    },
    end(): void {
      for (const left of followed.values()) left.abort();
    },
  };
}
