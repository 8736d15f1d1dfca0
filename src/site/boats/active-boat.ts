import { isFilledText, membersOf, parseJson } from '../../lib/unknown-values.ts';
import { forgetOwnKey } from '../records/forget-own-key.ts';
import { announceRecordChange, onRecordChange } from '../records/record-changes.ts';
import type { HostPlatform } from '../storage/platform.ts';
import type { BoatRecord } from './boat.ts';
import { boatStore } from './boat-store.ts';

/**
 * The boat whose numbers are in force. The choice is this device's own and never travels with the
 * account; made for one account, it counts for no other.
 */
export const ACTIVE_BOAT_KEY = 'dudariva.boat.active';

/** What can't be read, on a full disk for one, is asked for again until it can. */
const RETRY_MS = 10_000;

/** Fails when the device can't say. */
export async function loadActiveBoat(
  platform: HostPlatform,
  userId: string,
): Promise<BoatRecord | null> {
  const boatId = await loadActiveBoatId(platform, userId);
  const boat = boatId === null ? null : await boatStore(platform).get(userId, boatId);
  return boat?.deletedAt === null ? boat : null;
}

/** The id of the chosen boat. Fails when the device can't say: nobody may take that for "none". */
export async function loadActiveBoatId(
  platform: HostPlatform,
  userId: string,
): Promise<string | null> {
  const pointer = membersOf(parseJson(await platform.kv.get(ACTIVE_BOAT_KEY)));
  return pointer.userId === userId && isFilledText(pointer.boatId) ? pointer.boatId : null;
}

export async function saveActiveBoatId(
  platform: HostPlatform,
  userId: string,
  boatId: string | null,
): Promise<void> {
  await platform.kv.set(ACTIVE_BOAT_KEY, JSON.stringify({ userId, boatId }));
  await announceChoice(userId);
}

/** Leaves the choice of another account, whose chart would lose its safety depth. */
export async function clearActiveBoat(platform: HostPlatform, userId: string): Promise<void> {
  await forgetOwnKey(platform, ACTIVE_BOAT_KEY, userId);
  await announceChoice(userId);
}

/**
 * Tells the boat in force now, and again whenever she is edited or removed or another one is chosen,
 * in any tab. Returns the function that ends it.
 */
export function watchActiveBoat(
  platform: HostPlatform,
  userId: string,
  tell: (boat: BoatRecord | null) => void,
): () => void {
  let newest = 0;
  let wasRead = false;
  let retrying: ReturnType<typeof setTimeout> | undefined;
  async function read(): Promise<void> {
    const asked = ++newest;
    clearTimeout(retrying);
    const boat = await loadActiveBoat(platform, userId).catch(() => undefined);
    if (asked !== newest) return;
    if (boat === undefined) retrying = setTimeout(read, RETRY_MS);
    // Once known, she stays in force until the device says something else.
    if (boat !== undefined || !wasRead) tell(boat ?? null);
    wasRead ||= boat !== undefined;
  }
  const endChanges = onRecordChange(({ namespace, userId: changedUser, ids }) => {
    const boats = namespace === 'boat' && changedUser === userId;
    const choice = namespace === 'kv' && ids?.includes(ACTIVE_BOAT_KEY);
    return boats || choice ? read() : undefined;
  });
  void read();
  return () => {
    newest += 1;
    clearTimeout(retrying);
    endChanges();
  };
}

const announceChoice = (userId: string) =>
  announceRecordChange({ namespace: 'kv', userId, ids: [ACTIVE_BOAT_KEY] });
