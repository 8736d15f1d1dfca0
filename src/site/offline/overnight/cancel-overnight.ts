import {
  type OvernightBridge,
  readOvernightBridge,
} from '../../../desktop-bridge/desktop-bridge.ts';
import {
  type OvernightPageJob,
  readOvernightSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { markPartial } from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { storeOvernightResult } from './overnight-snapshots.ts';

/** Takes a region out of the queue. What there is of it stays, and its record tells how much that is. */
export async function removeFromQueue(
  { id, userId, bundle, buildId }: OvernightPageJob,
  bridge: Pick<OvernightBridge, 'cancel'>,
  platform: Pick<HostPlatform, 'records' | 'files'> = hostPlatform,
): Promise<void> {
  const answer = await bridge.cancel(id);
  const store = new PackStore(platform);
  const record = buildId === null ? null : await store.get(userId, bundle, buildId);
  if (answer.status === 'ok' && record?.state === 'partial') {
    const kept = await platform.files.partialSize(record.path);
    if (kept === 0) await store.removeById(userId, record.id);
    else await store.change(userId, record.id, (now) => markPartial(now, kept, null, Date.now()));
  }
  storeOvernightResult(answer);
}

/** Ends the application's own downloads for an account that leaves the device. */
export async function cancelOvernight(
  userId: string,
  bridge: Pick<OvernightBridge, 'snapshot' | 'cancel'> | null = readOvernightBridge(),
): Promise<void> {
  const answer = await bridge?.snapshot();
  const jobs = answer?.status === 'ok' ? readOvernightSnapshot(answer.value)?.jobs : null;
  for (const job of jobs ?? []) if (job.userId === userId) await bridge?.cancel(job.id);
}
