import type { BoatRecord } from '../../boats/boat.ts';
import { boatStore, visibleBoats } from '../../boats/boat-store.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { isSentAlike } from './boat-merge.ts';
import { SettingsStore } from './settings-store.ts';

/** The boats that the account doesn't have as they are here. None while settings sync is off. */
export async function unsentBoats(platform: HostPlatform, userId: string): Promise<BoatRecord[]> {
  const store = new SettingsStore(platform);
  const { agreedBoats, heldBoats, garage } = await store.readFacts(userId);
  const settings = await store.list(userId);
  const isSyncOn = [garage, ...settings].some((sent) => typeof sent?.syncedAt === 'number');
  if (!isSyncOn || !agreedBoats) return [];
  const agreed = new Map(agreedBoats.map((boat) => [boat.id, boat]));
  return visibleBoats(await boatStore(platform).list(userId)).filter((boat) => {
    const known = agreed.get(boat.id);
    // As long as the user is asked about her figures, the account keeps its own.
    const isAsked = heldBoats.some(({ id }) => id === boat.id);
    return isAsked || !known || !isSentAlike(boat, known);
  });
}
