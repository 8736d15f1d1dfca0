import type { NotFound } from '../records/account-records.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { loadActiveBoatId, saveActiveBoatId } from './active-boat.ts';
import {
  BOAT_NAME_MAX,
  type BoatParticulars,
  type BoatRecord,
  createBoat,
  deleteBoat,
  editBoat,
  normaliseBoatText,
} from './boat.ts';
import { boatStore, visibleBoats } from './boat-store.ts';
import { announceGarageChange } from './garage-events.ts';

/** What to set; a member that is absent leaves the boat's own as it is, null clears a measure. */
export type BoatFields = Partial<BoatParticulars>;

type EmptyName = { kind: 'empty-name' };

export async function createLocalBoat(
  platform: HostPlatform,
  userId: string,
  fields: BoatFields & { name: string },
  now = Date.now(),
): Promise<ActionResult<BoatRecord, EmptyName>> {
  const name = normaliseBoatText(fields.name, BOAT_NAME_MAX);
  if (name === '') return refused({ kind: 'empty-name' });
  const boat = editBoat(createBoat({ id: mintRowId(), name }, now), now, { ...fields, name });
  await boatStore(platform).put(userId, boat);
  announceGarageChange();
  return { ok: true, record: boat };
}

export async function updateLocalBoat(
  platform: HostPlatform,
  userId: string,
  boatId: string,
  fields: BoatFields,
  now = Date.now(),
): Promise<ActionResult<BoatRecord, EmptyName | NotFound>> {
  if (fields.name !== undefined && normaliseBoatText(fields.name, BOAT_NAME_MAX) === '') {
    return refused({ kind: 'empty-name' });
  }
  return changeBoat(platform, userId, boatId, (boat) =>
    boat.deletedAt === null ? editBoat(boat, now, fields) : null,
  );
}

export async function deleteLocalBoat(
  platform: HostPlatform,
  userId: string,
  boatId: string,
  now = Date.now(),
): Promise<ActionResult<BoatRecord, NotFound>> {
  const answer = await changeBoat(platform, userId, boatId, (boat) => deleteBoat(boat, now));
  const activeId = await loadActiveBoatId(platform, userId).catch(() => null);
  if (answer.ok && activeId === boatId) {
    await saveActiveBoatId(platform, userId, null);
  }
  return answer;
}

/** Puts a boat's numbers in force, or nobody's. A boat that is gone changes nothing. */
export async function setActiveBoat(
  platform: HostPlatform,
  userId: string,
  boatId: string | null,
): Promise<void> {
  if (boatId !== null) {
    const boat = await boatStore(platform).get(userId, boatId);
    if (boat?.deletedAt !== null) return;
  }
  await saveActiveBoatId(platform, userId, boatId);
  // One that was removed on another device was kept for her numbers only.
  announceGarageChange();
}

export const listLocalBoats = async (
  platform: HostPlatform,
  userId: string,
): Promise<BoatRecord[]> => visibleBoats(await boatStore(platform).list(userId));

/** Null from the change refuses a boat that was removed. */
async function changeBoat(
  platform: HostPlatform,
  userId: string,
  boatId: string,
  change: (boat: BoatRecord) => BoatRecord | null,
): Promise<ActionResult<BoatRecord, NotFound>> {
  let changed = false;
  const answer = await boatStore(platform).edit<NotFound>(userId, boatId, (boat) => {
    const record = change(boat);
    if (!record) return refused({ kind: 'not-found' });
    changed = record !== boat;
    return { ok: true, record };
  });
  if (changed) announceGarageChange();
  return answer;
}
