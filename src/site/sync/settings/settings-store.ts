import {
  isFiniteNumber,
  isRecord,
  listOf,
  membersOf,
  readEach,
  textOrNull,
} from '../../../lib/unknown-values.ts';
import { type BoatRecord, parseBoat } from '../../boats/boat.ts';
import { type AccountStore, accountRecords } from '../../records/account-records.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { readSettingValue, type SettingValue } from './setting-values.ts';

/** A setting as last agreed with the account. */
export interface SettingRecord {
  /** Its key in the catalogue. */
  id: string;
  value: SettingValue;
  /** When it was chosen, by the clock of the device that chose. */
  updatedAt: number;
  deviceId: string;
  /** The time of the version that the account holds. */
  syncedAt: number | null;
}

export const needsPush = ({ updatedAt, syncedAt }: Pick<SettingRecord, 'updatedAt' | 'syncedAt'>) =>
  syncedAt !== updatedAt;

/** A safety setting that differs elsewhere: the user decides. */
export interface SettingReview {
  key: string;
  localValue: SettingValue;
  remoteValue: SettingValue;
  remoteUpdatedAt: number;
  remoteDeviceId: string;
}

/** The garage as last agreed, as one text. */
export interface GarageLedger extends Omit<SettingRecord, 'id' | 'value'> {
  value: string;
}

/** What is kept beside the settings. */
export interface SettingsFacts {
  id: typeof FACTS_ID;
  /** Until then the account's values win; by kind of device, too. */
  seeded: readonly string[];
  reviews: readonly SettingReview[];
  /** The account's versions of the boat in force whose safety figures differ: the user decides. */
  heldBoats: readonly BoatRecord[];
  garage: GarageLedger | null;
}

const FACTS_ID = '#facts';
const NO_FACTS: SettingsFacts = {
  id: FACTS_ID,
  seeded: [],
  reviews: [],
  heldBoats: [],
  garage: null,
};

const ledgerOf = accountRecords('user_setting', readSetting);
const factsOf = accountRecords('user_setting', readFacts);

/** What this device knows of the account's settings. The settings themselves are the device's own. */
export class SettingsStore {
  readonly #ledger: AccountStore<SettingRecord>;
  readonly #facts: AccountStore<SettingsFacts>;

  constructor(platform: Pick<HostPlatform, 'records'>) {
    this.#ledger = ledgerOf(platform);
    this.#facts = factsOf(platform);
  }

  list(userId: string): Promise<SettingRecord[]> {
    return this.#ledger.list(userId);
  }

  putMany(userId: string, records: readonly SettingRecord[]): Promise<void> {
    return this.#ledger.putMany(userId, records);
  }

  readonly noFacts = NO_FACTS;

  /** Tells them now and after every change, in any tab, until the returned function is called. */
  readonly watchFacts = (userId: string, tell: (facts: SettingsFacts) => void): (() => void) =>
    this.#facts.watch(userId, ({ records }) => tell(records[0] ?? NO_FACTS));

  async readFacts(userId: string): Promise<SettingsFacts> {
    return (await this.#facts.get(userId, FACTS_ID)) ?? NO_FACTS;
  }

  async changeFacts(userId: string, change: Partial<SettingsFacts>): Promise<void> {
    await this.#facts.put(userId, { ...(await this.readFacts(userId)), ...change });
  }

  clearForAccount(userId: string): Promise<void> {
    return this.#ledger.clearAccount(userId);
  }
}

/** Whether the value of a setting was chosen on another device of the account. */
export async function isSetElsewhere(
  platform: Pick<HostPlatform, 'kv' | 'records'>,
  userId: string,
  key: string,
): Promise<boolean> {
  const kept = await ledgerOf(platform).get(userId, key);
  return kept !== null && kept.deviceId !== (await readDeviceId(platform.kv));
}

function readSetting(value: unknown): SettingRecord | null {
  const { id, value: json } = membersOf(value);
  const version = readVersion(value);
  const setting = readSettingValue(json);
  return typeof id === 'string' && version && setting !== undefined
    ? { id, value: setting, ...version }
    : null;
}

function readFacts(value: unknown): SettingsFacts | null {
  if (!isRecord(value) || value.id !== FACTS_ID) return null;
  const garage = membersOf(value.garage);
  const version = readVersion(garage);
  return {
    id: FACTS_ID,
    seeded: listOf(value.seeded).filter((each) => typeof each === 'string'),
    reviews: readEach(value.reviews, readReview),
    heldBoats: readEach(value.heldBoats, parseBoat),
    garage:
      typeof garage.value === 'string' && version ? { value: garage.value, ...version } : null,
  };
}

function readVersion(
  value: unknown,
): Pick<SettingRecord, 'updatedAt' | 'deviceId' | 'syncedAt'> | null {
  const { updatedAt, deviceId, syncedAt } = membersOf(value);
  if (!isFiniteNumber(updatedAt) || typeof deviceId !== 'string') return null;
  if (syncedAt !== null && !isFiniteNumber(syncedAt)) return null;
  return { updatedAt, deviceId, syncedAt };
}

function readReview(value: unknown): SettingReview | null {
  const { key, remoteUpdatedAt, remoteDeviceId, ...values } = membersOf(value);
  const localValue = readSettingValue(values.localValue);
  const remoteValue = readSettingValue(values.remoteValue);
  if (typeof key !== 'string' || !isFiniteNumber(remoteUpdatedAt)) return null;
  if (localValue === undefined || remoteValue === undefined) return null;
  return {
    key,
    localValue,
    remoteValue,
    remoteUpdatedAt,
    remoteDeviceId: textOrNull(remoteDeviceId) ?? '',
  };
}
