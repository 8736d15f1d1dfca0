import type { BridgeResult } from '../../../desktop-bridge/desktop-bridge.ts';
import {
  type OvernightPageSnapshot,
  readOvernightSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import { packId } from '../../tiles/packs/pack-record.ts';

/** What the core process last said of its own downloads; null until then. */
const snapshots = createValueStore<OvernightPageSnapshot | null>(null);

export const currentOvernightSnapshot = snapshots.get;
export const subscribeOvernightSnapshot = snapshots.subscribe;
export const setOvernightSnapshot = snapshots.set;

/** Takes up the answer to a request; one that can't be read changes nothing. */
export function storeOvernightResult(result: BridgeResult): void {
  const snapshot = result.status === 'ok' ? readOvernightSnapshot(result.value) : null;
  if (snapshot) snapshots.set(snapshot);
}

/** The packs that the core process is still at. */
export function overnightPackIds(userId: string): Set<string> {
  const jobs = snapshots.get()?.jobs ?? [];
  const isOver = (phase: string) => phase === 'verified' || phase === 'failed';
  return new Set(
    jobs.flatMap(({ userId: owner, bundle, buildId, phase }) =>
      owner === userId && buildId && !isOver(phase) ? packId(bundle, buildId) : [],
    ),
  );
}
