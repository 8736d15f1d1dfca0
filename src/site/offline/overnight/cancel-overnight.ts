import {
  type OvernightBridge,
  readOvernightBridge,
} from '../../../desktop-bridge/desktop-bridge.ts';
import { readOvernightSnapshot } from '../../../desktop-bridge/overnight-jobs.ts';

/** Ends the application's own downloads for an account that leaves the device. */
export async function cancelOvernight(
  userId: string,
  bridge: Pick<OvernightBridge, 'snapshot' | 'cancel'> | null = readOvernightBridge(),
): Promise<void> {
  const answer = await bridge?.snapshot();
  const jobs = answer?.status === 'ok' ? readOvernightSnapshot(answer.value)?.jobs : null;
  for (const job of jobs ?? []) if (job.userId === userId) await bridge?.cancel(job.id);
}
