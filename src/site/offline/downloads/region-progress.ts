import { createValueStore } from '../../../lib/value-store.ts';

/** How far a region's download has come. */
export interface RegionProgress {
  userId: string;
  region: string;
  /** On the device so far, with what was there before. */
  bytes: number;
  /** 0 until it is known. */
  total: number;
  /** Waits for its turn. */
  queued?: true;
  /** That turn comes when there is a line again. */
  isCutOff?: true;
  /** Another tab downloads it. */
  isElsewhere?: true;
}

const progress = createValueStore<ReadonlyMap<string, RegionProgress>>(new Map());

export const readRegionProgress = progress.get;
export const subscribeRegionProgress = progress.subscribe;

export function publishProgress(entry: RegionProgress): void {
  progress.set(new Map(progress.get()).set(entry.region, entry));
}

export function endProgress(region: string): void {
  const next = new Map(progress.get());
  if (next.delete(region)) progress.set(next);
}
