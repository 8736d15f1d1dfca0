import type { BoatRecord } from '../../boats/boat.ts';
import {
  boatStampSeconds,
  encodeGarage,
  figureAsSent,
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

/** What a safety depth is made of, and what has to pass under a bridge. */
const FIGURES = ['draftMeters', 'underKeelMarginMeters', 'airDraftMeters'] as const;

export const boatFigures = ({
  draftMeters,
  underKeelMarginMeters,
  airDraftMeters,
}: BoatRecord) => ({
  draftMeters,
  underKeelMarginMeters,
  airDraftMeters,
});

/** As they travel: a draught of 5.3 feet has more digits here than on the account. */
const sameFigures = (one: BoatRecord, other: BoatRecord): boolean =>
  FIGURES.every((figure) => figureAsSent(one[figure]) === figureAsSent(other[figure]));

export interface GaragePlan {
  ledger: GarageLedger;
  /** Boats to store as they are here. */
  adopt: readonly BoatRecord[];
  /** Deletions of boats that still live on this device. */
  remove: readonly GarageTombstone[];
  /** Versions of the boat in force that the user is asked about. */
  held: readonly BoatRecord[];
  /** The boat in force was removed elsewhere, and stays here for as long as her numbers apply. */
  isRemovedInForce: boolean;
}

/**
 * Makes one garage of the one last agreed, the boats on this device and the account's. Nothing changes
 * the safety figures of the boat in force, nor takes her away, but the user of this device.
 */
export function planGarageCycle({
  ledger,
  records,
  activeBoatId,
  remote,
  now,
  deviceId,
}: {
  ledger: GarageLedger | null;
  /** Removed ones included. */
  records: readonly BoatRecord[];
  activeBoatId: string | null;
  /** Null when the account has none. */
  remote: { garage: GarageContent; updatedAt: number; deviceId: string } | null;
  now: number;
  deviceId: string;
}): GaragePlan {
  const base = garageOf(ledger);
  const overlay = (garage: GarageContent) => overlayLocalBoats(records, activeBoatId, garage, now);
  const own = (value: string, previous: number | null): GarageLedger => ({
    value,
    deviceId,
    syncedAt: null,
    updatedAt: nextUpdatedAt(now, previous),
  });
  const local = overlay(base);
  const localText = encodeGarage(local);
  const noted = ledger?.value === localText ? ledger : own(localText, ledger?.updatedAt ?? null);
  if (!remote) {
    // The account has never had one, or has been emptied since.
    return { ledger: { ...noted, syncedAt: null }, ...adoption(local, records, activeBoatId) };
  }
  const merged = mergeGarages(base, remote.garage, now);
  const result = mergeGarages(overlay(merged), remote.garage, now);
  const value = encodeGarage(result);
  const isTheirs = value === encodeGarage(mergeGarages(remote.garage, EMPTY_GARAGE, now));
  const { updatedAt } = remote;
  const agreed = { value, updatedAt, deviceId: remote.deviceId, syncedAt: updatedAt };
  const isNewer = ledger !== null && noted.updatedAt > updatedAt;
  return {
    ledger: !isTheirs
      ? own(value, Math.max(updatedAt, ledger ? noted.updatedAt : 0))
      : isNewer
        ? { ...noted, value, syncedAt: null }
        : agreed,
    ...adoption(result, records, activeBoatId),
  };
}

function adoption(
  garage: GarageContent,
  records: readonly BoatRecord[],
  activeBoatId: string | null,
): Omit<GaragePlan, 'ledger'> {
  const local = new Map(records.map((boat) => [boat.id, boat]));
  const adopt: BoatRecord[] = [];
  const held: BoatRecord[] = [];
  for (const boat of garage.boats) {
    const ours = local.get(boat.id);
    if (ours && ours.deletedAt === null) {
      if (boatStampSeconds(boat) <= boatStampSeconds(ours)) continue;
      if (boat.id === activeBoatId && !sameFigures(boat, ours)) {
        held.push(boat);
        continue;
      }
    }
    adopt.push({ ...boat, deletedAt: null });
  }
  const removed = garage.tombstones.filter(({ id }) => local.get(id)?.deletedAt === null);
  const remove = removed.filter(({ id }) => id !== activeBoatId);
  return { adopt, held, remove, isRemovedInForce: remove.length < removed.length };
}

const garageOf = (ledger: GarageLedger | null): GarageContent =>
  (ledger && parseGarage(ledger.value)) ?? EMPTY_GARAGE;

/** The garage as this device has it. */
function overlayLocalBoats(
  records: readonly BoatRecord[],
  activeBoatId: string | null,
  base: GarageContent,
  now: number,
): GarageContent {
  const agreed = new Map(base.boats.map((boat) => [boat.id, boat]));
  const boats = records
    .filter(({ deletedAt }) => deletedAt === null)
    .map((boat) => {
      const newer = boat.id === activeBoatId ? agreed.get(boat.id) : undefined;
      const isHeld =
        newer && boatStampSeconds(newer) > boatStampSeconds(boat) && !sameFigures(newer, boat);
      // Older figures are never sent over the account's while the question is open.
      return isHeld ? newer : boat;
    });
  const removed = records.flatMap(({ id, deletedAt }) =>
    deletedAt === null ? [] : [{ id, deletedAt, wireDeletedAt: null }],
  );
  const garage = { boats, tombstones: [...base.tombstones, ...removed] };
  return mergeGarages(garage, EMPTY_GARAGE, now);
}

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
