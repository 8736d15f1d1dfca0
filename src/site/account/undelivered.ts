import { reconcileCrew } from '../crew/crew-client.ts';
import { CrewStore } from '../crew/crew-store.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { atWork } from '../sync/sync-worker-client.ts';
import { finishTurningOff } from '../sync/turn-off.ts';
import { CONSENT_DOMAINS } from './deletion/server-deletion.ts';

/** What the user has decided here and the account doesn't know yet: answers about crew, ended syncs. */

export const hasCrewAnswers = async (userId: string): Promise<boolean> =>
  (await new CrewStore(hostPlatform).pushQueue(userId)).length > 0;

/** Sends it, as far as the line lets it. */
export async function deliverDecisions(userId: string): Promise<void> {
  if (await hasCrewAnswers(userId)) await reconcileCrew();
  await atWork(async (session, platform) => {
    for (const { slice } of CONSENT_DOMAINS) await finishTurningOff(slice, session, platform);
  });
}
