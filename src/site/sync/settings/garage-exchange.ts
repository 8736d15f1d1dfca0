import { loadActiveBoatId } from '../../boats/active-boat.ts';
import { type BoatRecord, sameBoatContent } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import type { NotFound } from '../../records/account-records.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { type BoatMerge, mergeBoat } from './boat-merge.ts';
import { deletedHere, planGarageCycle } from './garage-adopt.ts';
import { type GarageContent, parseGarage } from './garage-wire.ts';
import { type GarageLedger, needsPush, type SettingsFacts } from './settings-store.ts';

const PAST_MAX = 100;

export interface AccountGarage {
  garage: GarageContent;
  updatedAt: number;
  /** The same time, with all its digits. */
  stamp: string;
  deviceId: string;
}

export interface BoatsExchange {
  facts: Pick<SettingsFacts, 'heldBoats' | 'agreedBoats' | 'pastBoats' | 'emptiedAt'> & {
    garage: GarageLedger;
  };
  /** The boats as the account and this device both have them once it has taken the garage. */
  agreedOnceSent: readonly BoatRecord[];
  /** What the account held until then. */
  seen: AccountGarage | null;
  adopted: number;
  removed: number;
  isRemovedInForce: boolean;
}

/** Makes one garage of the account's and this device's, and stores what changes here. */
export async function exchangeBoats(
  platform: HostPlatform,
  userId: string,
  /** Null when the account has none. */
  remote: AccountGarage | null,
  facts: SettingsFacts,
  /** When the account was last emptied. */
  emptiedAt: number,
  who: { now: number; deviceId: string },
): Promise<BoatsExchange> {
  const store = boatStore(platform);
  const activeBoatId = await loadActiveBoatId(platform, userId);
  // What the user was asked about stands for an account that was emptied since.
  const theirs = byId(remote?.garage.boats ?? facts.heldBoats);
  const agreed = byId(facts.agreedBoats ?? boatsAgreedBefore(facts));
  const asked = byId(facts.heldBoats);
  const past = pastVersions(facts.pastBoats, [...agreed.values()]);
  const { garage } = facts;
  const sent = byId((garage && needsPush(garage) && parseGarage(garage.value)?.boats) || []);
  const merges = new Map<string, BoatMerge>();
  let adopted = 0;
  await store.editMany<NotFound>(userId, [...theirs.keys()], (ours) => {
    const { id, deletedAt } = ours;
    if (deletedAt !== null) return { ok: true, record: ours };
    const merge = mergeBoat(ours, theirs.get(id)!, {
      agreed: agreed.get(id),
      sent: sent.get(id),
      past: past.filter((boat) => boat.id === id),
      wasEmptied: emptiedAt > facts.emptiedAt,
      asked: asked.get(id),
      isInForce: id === activeBoatId,
      now: who.now,
    });
    merges.set(id, merge);
    if (!sameBoatContent(merge.here, ours)) adopted += 1;
    return { ok: true, record: merge.here };
  });
  const records = await store.list(userId);
  const plan = planGarageCycle({
    ledger: facts.garage,
    records,
    merges,
    activeBoatId,
    remote,
    ...who,
  });
  const planned = new Map(records.map((boat) => [boat.id, boat.updatedAt]));
  const change = async (
    boats: readonly { id: string }[],
    make: (boat: BoatRecord) => BoatRecord,
  ) => {
    const ids = boats.map(({ id }) => id).filter((id) => planned.has(id));
    const answers = await store.editMany<NotFound>(userId, ids, (boat) => ({
      ok: true,
      // Edited since she was read: the next run weighs her again.
      record: boat.updatedAt === planned.get(boat.id) ? make(boat) : boat,
    }));
    return answers.length;
  };
  const adopt = byId(plan.adopt);
  await change(plan.adopt, ({ id }) => adopt.get(id)!);
  await store.putMany(
    userId,
    plan.adopt.filter(({ id }) => !planned.has(id)),
  );
  const deletions = new Map(plan.remove.map((tombstone) => [tombstone.id, tombstone]));
  const removed = await change(plan.remove, (boat) => deletedHere(boat, deletions.get(boat.id)!));
  const live = records.filter(({ deletedAt }) => deletedAt === null);
  const merged = [...merges.values()];
  return {
    facts: {
      heldBoats: merged.flatMap(({ isAsking, there }) => (isAsking ? there : [])),
      agreedBoats: [
        ...live.flatMap(({ id }) => merges.get(id)?.agreed ?? agreed.get(id) ?? []),
        ...plan.adopt,
      ],
      pastBoats: past,
      emptiedAt,
      garage: plan.ledger,
    },
    agreedOnceSent: [...live.map((boat) => merges.get(boat.id)?.here ?? boat), ...plan.adopt],
    seen: remote,
    isRemovedInForce: plan.isRemovedInForce,
    adopted: adopted + plan.adopt.length,
    removed,
  };
}

/** The last ones, each once. */
const pastVersions = (past: readonly BoatRecord[], agreed: readonly BoatRecord[]): BoatRecord[] => {
  const isNew = (boat: BoatRecord) =>
    !past.some((version) => version.id === boat.id && sameBoatContent(version, boat));
  const versions = agreed.filter(isNew).map(({ wireRaw: _raw, ...boat }) => boat);
  return [...past, ...versions].slice(-PAST_MAX);
};

const byId = (boats: readonly BoatRecord[]): ReadonlyMap<string, BoatRecord> =>
  new Map(boats.map((boat) => [boat.id, boat]));

/** From an earlier release, which kept the garage alone. */
function boatsAgreedBefore({ garage, heldBoats }: SettingsFacts): readonly BoatRecord[] {
  if (!garage || needsPush(garage)) return [];
  const held = byId(heldBoats);
  return parseGarage(garage.value)?.boats.filter(({ id }) => !held.has(id)) ?? [];
}
