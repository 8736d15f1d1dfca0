import { loadActiveBoatId } from '../../boats/active-boat.ts';
import { type BoatRecord, sameBoatContent } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import type { AccountStore, NotFound } from '../../records/account-records.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { type BoatMerge, mergeBoat } from './boat-merge.ts';
import { deletedHere, type GaragePlan, planGarageCycle } from './garage-adopt.ts';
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
  facts: Omit<SettingsFacts, 'id' | 'seeded' | 'foundChoices' | 'reviews' | 'garage'> & {
    garage: GarageLedger;
  };
  /** What is true as soon as the account has taken the garage. */
  onceSent: Pick<SettingsFacts, 'agreedBoats' | 'emptiedAt'>;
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
  const agreed = facts.agreedBoats ?? boatsAgreedBefore(facts);
  const known = { ...facts, agreedBoats: agreed, pastBoats: withPast(facts.pastBoats, agreed) };
  const merges = await mergeShared(store, userId, remote, known, {
    activeBoatId,
    wasEmptied: emptiedAt > facts.emptiedAt,
    now: who.now,
  });
  const records = await store.list(userId);
  const ledger = facts.garage;
  const plan = planGarageCycle({ ledger, records, merges, activeBoatId, remote, ...who });
  await storePlan(store, userId, records, plan);
  const live = records.filter(({ deletedAt }) => deletedAt === null);
  const merged = [...merges.values()];
  const before = byId(agreed);
  const here = [...live.map((boat) => merges.get(boat.id)?.here ?? boat), ...plan.adopt];
  return {
    facts: {
      heldBoats: merged.flatMap(({ isAsking, there }) => (isAsking ? there : [])),
      agreedBoats: [
        ...live.flatMap(({ id }) => merges.get(id)?.agreed ?? before.get(id) ?? []),
        ...plan.adopt,
      ],
      sentBoats: here,
      pastBoats: known.pastBoats,
      // Until something is there again, older versions may still come first.
      emptiedAt: remote ? emptiedAt : facts.emptiedAt,
      garage: plan.ledger,
    },
    onceSent: { agreedBoats: here, emptiedAt },
    seen: remote,
    isRemovedInForce: plan.isRemovedInForce,
    adopted: merged.filter(({ isChanged }) => isChanged).length + plan.adopt.length,
    removed: plan.remove.length,
  };
}

/** Makes one of each boat that is here and on the account, in one step that no edit can come between. */
async function mergeShared(
  store: AccountStore<BoatRecord>,
  userId: string,
  remote: AccountGarage | null,
  facts: SettingsFacts,
  now: { activeBoatId: string | null; wasEmptied: boolean; now: number },
): Promise<ReadonlyMap<string, BoatMerge>> {
  // What the user was asked about stands for an account that was emptied since.
  const theirs = byId(remote?.garage.boats ?? facts.heldBoats);
  const agreed = byId(facts.agreedBoats ?? []);
  const asked = byId(facts.heldBoats);
  const sent = byId(facts.sentBoats);
  const merges = new Map<string, BoatMerge>();
  await store.editMany<NotFound>(userId, [...theirs.keys()], (ours) => {
    const { id, deletedAt } = ours;
    if (deletedAt !== null) return { ok: true, record: ours };
    const merge = mergeBoat(ours, theirs.get(id)!, {
      agreed: agreed.get(id),
      sent: sent.get(id),
      past: facts.pastBoats.filter((boat) => boat.id === id),
      asked: asked.get(id),
      isInForce: id === now.activeBoatId,
      ...now,
    });
    merges.set(id, merge);
    return { ok: true, record: merge.here };
  });
  return merges;
}

/** A boat that was edited since she was read is left to the next run. */
async function storePlan(
  store: AccountStore<BoatRecord>,
  userId: string,
  records: readonly BoatRecord[],
  { adopt, remove }: GaragePlan,
): Promise<void> {
  const known = byId(records);
  const adopted = byId(adopt);
  const deletions = new Map(remove.map((tombstone) => [tombstone.id, tombstone]));
  const changed = [...adopt, ...remove].map(({ id }) => id).filter((id) => known.has(id));
  await store.editMany<NotFound>(userId, changed, (boat) => {
    if (boat.updatedAt !== known.get(boat.id)?.updatedAt) return { ok: true, record: boat };
    const deletion = deletions.get(boat.id);
    return { ok: true, record: deletion ? deletedHere(boat, deletion) : adopted.get(boat.id)! };
  });
  const unknown = adopt.filter(({ id }) => !known.has(id));
  await store.putMany(userId, unknown);
}

/** The last ones, each once. */
const withPast = (past: readonly BoatRecord[], agreed: readonly BoatRecord[]): BoatRecord[] => {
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
