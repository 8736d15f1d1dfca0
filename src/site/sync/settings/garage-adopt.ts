import type { BoatRecord } from '../../boats/boat.ts';
import type { BoatMerge } from './boat-merge.ts';
import {
  boatStampSeconds,
  encodeGarage,
  type GarageContent,
  type GarageTombstone,
  parseGarage,
  tombstoneStampSeconds,
} from './garage-wire.ts';
import { nextUpdatedAt } from './settings-merge.ts';
import type { GarageLedger } from './settings-store.ts';

const TOMBSTONE_MAX_AGE_S = 365 * 24 * 3_600;
const TOMBSTONE_LIMIT = 32;
const EMPTY_GARAGE: GarageContent = { boats: [], tombstones: [] };

export interface GaragePlan {
  ledger: GarageLedger;
  /** Boats that this device doesn't have, or had removed before they were changed elsewhere. */
  adopt: readonly BoatRecord[];
  /** Deletions of boats that still live on this device. */
  remove: readonly GarageTombstone[];
  /** The boat in force was removed elsewhere, and stays here for as long as her numbers apply. */
  isRemovedInForce: boolean;
}

/**
 * Makes one garage of the boats on this device and the account's. Nothing takes away the boat in force but
 * the user of this device.
 */
export function planGarageCycle({
  ledger,
  records,
  merges,
  activeBoatId,
  remote,
  now,
  deviceId,
}: {
  /** The garage as it was last to be sent. */
  ledger: GarageLedger | null;
  /** Removed ones included. */
  records: readonly BoatRecord[];
  /** What was made of the boats that both have. */
  merges: ReadonlyMap<string, BoatMerge>;
  activeBoatId: string | null;
  /** Null when the account has none: it has never had one, or has been emptied since. */
  remote: { garage: GarageContent; updatedAt: number; deviceId: string } | null;
  now: number;
  deviceId: string;
}): GaragePlan {
  // By a slower clock she goes at the time of her last change, which may have more digits.
  const removed = records.flatMap((boat) =>
    boat.deletedAt === null
      ? []
      : [{ id: boat.id, deletedAt: boat.deletedAt, wireDeletedAt: boatStampSeconds(boat) }],
  );
  const local = {
    boats: records
      .filter(({ deletedAt }) => deletedAt === null)
      .map((boat) => merges.get(boat.id)?.there ?? boat),
    tombstones: [...garageOf(ledger).tombstones, ...removed],
  };
  const theirs = mergeGarages(remote?.garage ?? EMPTY_GARAGE, EMPTY_GARAGE, now);
  const result = mergeGarages(local, theirs, now);
  const value = encodeGarage(result);
  const isNoted = ledger?.value === value && ledger.updatedAt > (remote?.updatedAt ?? 0);
  const latest = Math.max(ledger?.updatedAt ?? 0, remote?.updatedAt ?? 0);
  const own = { value, deviceId, syncedAt: null, updatedAt: nextUpdatedAt(now, latest) };
  const agreed = remote && { value, updatedAt: remote.updatedAt, deviceId: remote.deviceId };
  const isAgreed = agreed?.updatedAt === latest && value === encodeGarage(theirs);
  const live = new Set(records.flatMap(({ id, deletedAt }) => (deletedAt === null ? id : [])));
  const gone = result.tombstones.filter(({ id }) => live.has(id));
  const remove = gone.filter(({ id }) => id !== activeBoatId);
  return {
    ledger: isAgreed
      ? { ...agreed, syncedAt: agreed.updatedAt }
      : isNoted
        ? { ...ledger, syncedAt: null }
        : own,
    adopt: result.boats.filter(({ id }) => !live.has(id)),
    remove,
    isRemovedInForce: remove.length < gone.length,
  };
}

const garageOf = (ledger: GarageLedger | null): GarageContent =>
  (ledger && parseGarage(ledger.value)) ?? EMPTY_GARAGE;

/** The later version of each boat, unless she was removed since. */
export function mergeGarages(a: GarageContent, b: GarageContent, now: number): GarageContent {
  const boats = latest([...a.boats, ...b.boats], boatStampSeconds);
  const tombstones = latest([...a.tombstones, ...b.tombstones], tombstoneStampSeconds);
  for (const [id, tombstone] of tombstones) {
    const boat = boats.get(id);
    if (!boat) continue;
    if (boatStampSeconds(boat) > tombstoneStampSeconds(tombstone)) tombstones.delete(id);
    else boats.delete(id);
  }
  const kept = [...tombstones.values()]
    .filter((each) => now / 1000 - tombstoneStampSeconds(each) < TOMBSTONE_MAX_AGE_S)
    .sort((one, other) => tombstoneStampSeconds(other) - tombstoneStampSeconds(one))
    .slice(0, TOMBSTONE_LIMIT);
  return { boats: [...boats.values()], tombstones: kept };
}

function latest<Item extends { id: string }>(
  items: readonly Item[],
  stamp: (item: Item) => number,
): Map<string, Item> {
  const found = new Map<string, Item>();
  for (const item of items) {
    const known = found.get(item.id);
    if (!known || stamp(item) > stamp(known)) found.set(item.id, item);
  }
  return found;
}

/** The boat as removed at the time of the deletion. */
export const deletedHere = (boat: BoatRecord, tombstone: GarageTombstone): BoatRecord => {
  const deletedAt = Math.floor(tombstoneStampSeconds(tombstone) * 1000);
  return { ...boat, deletedAt, updatedAt: Math.max(boat.updatedAt, deletedAt) };
};
