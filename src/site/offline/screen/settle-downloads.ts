import { hostPlatform } from '../../storage/host-platform.ts';
import { packIdsInFlight } from '../downloads/region-downloads.ts';
import { settleInterrupted } from '../downloads/settle-interrupted.ts';
import { overnightPackIds } from '../overnight/overnight-snapshots.ts';

/** Settles what pages that have ended left half done. What can't be settled now is next time. */
export async function settleDownloads(userId: string): Promise<void> {
  const inFlight = new Set([...packIdsInFlight(userId), ...overnightPackIds(userId)]);
  await settleInterrupted(hostPlatform, userId, { inFlight }).catch(() => undefined);
}
