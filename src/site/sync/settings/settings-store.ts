import * as v from 'valibot';
import {
  eachOf,
  eachOfList,
  finite,
  keyed,
  orNull,
  readerOf,
  record,
} from '../../../lib/schema.ts';
import { KEPT_BOAT } from '../../boats/boat.ts';
import { type AccountStore, accountRecords } from '../../records/account-records.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { SETTING_VALUE } from './setting-values.ts';

const VERSION = {
  /** When it was chosen, by the clock of the device that chose. */
  updatedAt: finite,
  deviceId: v.string(),
  /** The time of the version that the account holds. */
  syncedAt: v.nullable(finite),
};

/** Its id is its key in the catalogue. */
const SETTING = record({
  id: v.string(),
  value: SETTING_VALUE,
  ...VERSION,
  /** When the last choice was made on this device that this takes in. */
  choiceAt: v.optional(finite),
});
const GARAGE = record({ value: v.string(), ...VERSION });

const REVIEW = record({
  key: v.string(),
  localValue: SETTING_VALUE,
  remoteValue: SETTING_VALUE,
  remoteUpdatedAt: finite,
  remoteDeviceId: v.fallback(v.string(), ''),
});

const FACTS_ID = '#facts';

const FACTS = record({
  id: v.literal(FACTS_ID),
  /** Until then the account's values win; by kind of device, too. */
  seeded: v.pipe(eachOf(v.string()), v.readonly()),
  /**
   * When each setting had been chosen as this device first looked at the account's: that may have been
   * somebody else's choice.
   */
  foundChoices: orNull(keyed(finite)),
  reviews: v.pipe(eachOf(REVIEW), v.readonly()),
  /** The account's versions of the boat in force whose safety figures differ: the user decides. */
  heldBoats: v.pipe(eachOf(KEPT_BOAT), v.readonly()),
  /** Each boat as the account and this device last both had her; null where an earlier release kept none. */
  agreedBoats: orNull(v.pipe(eachOfList(KEPT_BOAT), v.readonly())),
  /** As this device had them when it last sent them, should the answer have been lost. */
  sentBoats: v.pipe(eachOf(KEPT_BOAT), v.readonly()),
  /** What they were before that. */
  pastBoats: v.pipe(eachOf(KEPT_BOAT), v.readonly()),
  /** The last "off" that this device knows of, which emptied the account. */
  emptiedAt: v.fallback(finite, 0),
  garage: orNull(GARAGE),
});

/** A setting as last agreed with the account. */
export type SettingRecord = v.InferOutput<typeof SETTING>;

/** The garage as it was last to be sent, as one text. */
export type GarageLedger = v.InferOutput<typeof GARAGE>;

/** A safety setting that differs elsewhere: the user decides. */
export type SettingReview = v.InferOutput<typeof REVIEW>;

/** What is kept beside the settings. */
export type SettingsFacts = v.InferOutput<typeof FACTS>;

export const needsPush = ({ updatedAt, syncedAt }: Pick<SettingRecord, 'updatedAt' | 'syncedAt'>) =>
  syncedAt !== updatedAt;

const NO_FACTS: SettingsFacts = {
  id: FACTS_ID,
  seeded: [],
  foundChoices: null,
  reviews: [],
  heldBoats: [],
  agreedBoats: null,
  sentBoats: [],
  pastBoats: [],
  emptiedAt: 0,
  garage: null,
};

const ledgerOf = accountRecords('user_setting', readerOf(SETTING));
const factsOf = accountRecords('user_setting', readerOf(FACTS));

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

  /** The same, with a note of what is there when that is first asked. */
  async beginFor(userId: string, choices: () => Record<string, number>): Promise<SettingsFacts> {
    const facts = await this.readFacts(userId);
    if (facts.foundChoices) return facts;
    await this.changeFacts(userId, { foundChoices: choices() });
    return this.readFacts(userId);
  }

  async changeFacts(userId: string, change: Partial<SettingsFacts>): Promise<void> {
    await this.#facts.put(userId, { ...(await this.readFacts(userId)), ...change });
  }

  /** The account has none of it any more. When each was chosen still counts, should it be filled again. */
  async forgetCopies(userId: string): Promise<void> {
    const records = await this.list(userId);
    await this.putMany(
      userId,
      records.map((record) => ({ ...record, syncedAt: null })),
    );
    const { garage } = await this.readFacts(userId);
    const unsent = garage && { ...garage, syncedAt: null };
    await this.changeFacts(userId, { reviews: [], heldBoats: [], garage: unsent });
  }
}

/** Whether the value of a setting was chosen on another device of the account. */
export async function isSetElsewhere(
  platform: Pick<HostPlatform, 'kv' | 'records'>,
  userId: string,
  key: string,
): Promise<boolean> {
  const kept = await ledgerOf(platform).get(userId, key);
  return kept !== null && kept.updatedAt > 0 && kept.deviceId !== (await readDeviceId(platform.kv));
}
