import { isRecord, textOrNull } from '../../../lib/unknown-values.ts';
import { loadActiveBoatId } from '../../boats/active-boat.ts';
import type { BoatRecord } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import type { NotFound } from '../../records/account-records.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  type ConsentAct,
  mayUploadUnder,
  parseServerTimestamp,
  toIsoTimestamp,
} from '../consent-acts.ts';
import { readConsentFor, SETTINGS_SLICE, syncHeaders } from '../consent-records.ts';
import type { SyncSession } from '../sync-session.ts';
import { deletedHere, planGarageCycle } from './garage-adopt.ts';
import {
  GARAGE_CLIENT_BYTE_BUDGET,
  GARAGE_WIRE_KEY,
  type GarageContent,
  garageSyncedValueByteCount,
  parseGarage,
} from './garage-wire.ts';
import { readSettingValue } from './setting-values.ts';
import { findSyncedSetting, SettingsCatalogue } from './settings-catalogue.ts';
import {
  settingsWordsCoverBrowserBoats,
  settingsWordsCoverDeviceGroups,
} from './settings-consent-words.ts';
import {
  classifyRemoteKey,
  currentGroupMode,
  type GroupMode,
  syncsUnder,
  wireKeyFor,
} from './settings-groups.ts';
import { mergeSettings, recordLocalChanges, type SettingsMerge } from './settings-merge.ts';
import {
  type GarageLedger,
  needsPush,
  type SettingRecord,
  type SettingsFacts,
  SettingsStore,
} from './settings-store.ts';

export interface SettingsSyncOutcome {
  /** False when it has to be tried again. */
  ok: boolean;
  reason?: string;
  /** Settings changed on this device, and rows sent. */
  applied: number;
  pushed: number;
  boatsAdopted: number;
  boatsRemoved: number;
  /** The boats have changed, and the user agreed to words that didn't speak of them. */
  garageAwaitingConsent: boolean;
  garageTooLarge: boolean;
  /** The boat in force has other safety figures on the account. */
  isAskingForBoat: boolean;
  /** The boat in force was removed on another device. */
  isBoatRemoved: boolean;
}

const NOTHING_DONE: SettingsSyncOutcome = {
  ok: true,
  applied: 0,
  pushed: 0,
  boatsAdopted: 0,
  boatsRemoved: 0,
  garageAwaitingConsent: false,
  garageTooLarge: false,
  isAskingForBoat: false,
  isBoatRemoved: false,
};

/** What the account holds. */
interface AccountSettings {
  settings: SettingRecord[];
  /** Null when there is none, undefined when this release can't read it. */
  garage: { garage: GarageContent; updatedAt: number; deviceId: string } | null | undefined;
}

interface Row {
  key: string;
  value: unknown;
  updatedAt: number;
  deviceId: string;
}

/** One exchange of settings and boats with the account. */
export class SettingsSyncEngine {
  readonly #platform: HostPlatform;
  readonly #store: SettingsStore;
  readonly #mode: GroupMode;

  constructor(platform: HostPlatform, mode = currentGroupMode()) {
    this.#platform = platform;
    this.#store = new SettingsStore(platform);
    this.#mode = mode;
  }

  async sync(session: SyncSession, now = Date.now()): Promise<SettingsSyncOutcome> {
    const consent = await readConsentFor(SETTINGS_SLICE, this.#platform, session, now);
    const { status, acts } = consent;
    if (consent.isRefused) return { ...NOTHING_DONE, ok: false, reason: 'session-refused' };
    if (status === 'unreadable')
      return { ...NOTHING_DONE, ok: false, reason: 'consent-unreadable' };
    if (status === 'off') return { ...NOTHING_DONE, reason: 'not-granted' };
    const answer = await this.#ask(session, 'GET', '?select=key,value,updated_at,device_id');
    if (!answer.ok || !Array.isArray(answer.json)) {
      return { ...NOTHING_DONE, ok: false, reason: `pull-failed-${answer.status}` };
    }
    const { settings, garage } = this.#read(answer.json);
    const { userId } = session;
    const who = { now, deviceId: await readDeviceId(this.#platform.kv) };
    const facts = await this.#store.readFacts(userId);
    const merge = await this.#merge(userId, settings, facts, who);
    const boats = await this.#exchangeBoats(userId, garage, facts.garage, who);
    await this.#store.changeFacts(userId, {
      seeded: [...new Set([...facts.seeded, ...this.#scopes()])],
      reviews: merge.reviews,
      ...(boats && { heldBoats: boats.held, garage: boats.ledger }),
    });
    const done = {
      ...NOTHING_DONE,
      applied: merge.apply.size,
      boatsAdopted: boats?.adopted ?? 0,
      boatsRemoved: boats?.removed ?? 0,
      isAskingForBoat: (boats?.held ?? facts.heldBoats).length > 0,
      isBoatRemoved: boats?.isRemovedInForce ?? false,
    };
    return this.#push(
      session,
      acts,
      [...merge.ledger.values()],
      boats?.ledger ?? facts.garage,
      done,
    );
  }

  /** Each has its own first run, in which the account's values win. */
  #scopes(): string[] {
    const mode = this.#mode;
    return ['account', ...(mode.kind === 'grouped' && mode.group ? [mode.group] : [])];
  }

  #read(rows: readonly unknown[]): AccountSettings {
    const settings = new Map<string, SettingRecord>();
    let garage: AccountSettings['garage'] = null;
    for (const { key, value, updatedAt, deviceId } of rows.flatMap((row) => readRow(row) ?? [])) {
      if (key === GARAGE_WIRE_KEY) {
        const content = typeof value === 'string' ? parseGarage(value) : null;
        garage = content ? { garage: content, updatedAt, deviceId } : undefined;
        continue;
      }
      const remote = classifyRemoteKey(key, this.#mode);
      const known = readSettingValue(value);
      if (remote.kind !== 'mine' || known === undefined) continue;
      const { key: id } = remote;
      settings.set(id, { id, value: known, updatedAt, deviceId, syncedAt: updatedAt });
    }
    return { settings: [...settings.values()], garage };
  }

  async #merge(
    userId: string,
    remote: readonly SettingRecord[],
    facts: SettingsFacts,
    who: { now: number; deviceId: string },
  ): Promise<SettingsMerge> {
    const mode = this.#mode;
    const isSeeded = ({ scope }: { scope: 'account' | 'group' }) =>
      facts.seeded.includes(
        scope === 'group' && mode.kind === 'grouped' ? String(mode.group) : 'account',
      );
    const kept = (await this.#store.list(userId)).filter(({ id }) => {
      const setting = findSyncedSetting(id);
      return setting && syncsUnder(setting, mode) && isSeeded(setting);
    });
    // From here on nothing waits, so that no choice can be made between reading and applying.
    const travelling = SettingsCatalogue.filter((setting) => syncsUnder(setting, mode));
    const valuesOf = (settings: typeof travelling) =>
      new Map(settings.map((setting) => [setting.key, setting.readLocal()]));
    const before = new Map(kept.map((record) => [record.id, record]));
    const { ledger, changed } = recordLocalChanges(
      before,
      valuesOf(travelling.filter(isSeeded)),
      who,
    );
    const merge = mergeSettings({
      ledger,
      remote,
      ...who,
      localValues: valuesOf(travelling),
      pendingReviews: facts.reviews.filter(({ key }) => !changed.has(key)),
    });
    const next = new Map(merge.ledger);
    const apply = new Map(merge.apply);
    for (const [key, value] of merge.apply) {
      const setting = findSyncedSetting(key)!;
      const applied = setting.applyInbound(value);
      // What this release doesn't know is neither applied nor sent over.
      if (applied === undefined) apply.delete(key);
      next.set(key, { ...next.get(key)!, value: applied ?? setting.readLocal() });
    }
    await this.#store.putMany(userId, [...next.values()]);
    return { ...merge, ledger: next, apply };
  }

  /** Null when the account's garage can't be read: then everything stays as it is. */
  async #exchangeBoats(
    userId: string,
    remote: AccountSettings['garage'],
    ledger: GarageLedger | null,
    who: { now: number; deviceId: string },
  ) {
    if (remote === undefined) return null;
    const store = boatStore(this.#platform);
    const records = await store.list(userId);
    const activeBoatId = await loadActiveBoatId(this.#platform, userId);
    const plan = planGarageCycle({ ledger, records, activeBoatId, remote, ...who });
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
    const adopted = new Map(plan.adopt.map((boat) => [boat.id, boat]));
    await change(plan.adopt, ({ id }) => adopted.get(id)!);
    await store.putMany(
      userId,
      plan.adopt.filter(({ id }) => !planned.has(id)),
    );
    const deletions = new Map(plan.remove.map((tombstone) => [tombstone.id, tombstone]));
    const removed = await change(plan.remove, (boat) => deletedHere(boat, deletions.get(boat.id)!));
    const { held, isRemovedInForce } = plan;
    return { ledger: plan.ledger, held, isRemovedInForce, adopted: plan.adopt.length, removed };
  }

  async #push(
    session: SyncSession,
    acts: readonly ConsentAct[],
    records: readonly SettingRecord[],
    garage: GarageLedger | null,
    done: SettingsSyncOutcome,
  ): Promise<SettingsSyncOutcome> {
    const { userId } = session;
    const coversGroups = mayUploadUnder(acts, settingsWordsCoverDeviceGroups);
    const settings = records.filter(needsPush).flatMap((record) => {
      const setting = findSyncedSetting(record.id);
      const key = setting && wireKeyFor(setting, this.#mode);
      return key && (key === record.id || coversGroups) ? [{ record, key }] : [];
    });
    const isPending = garage !== null && needsPush(garage);
    const coversBoats = mayUploadUnder(acts, settingsWordsCoverBrowserBoats);
    const isTooLarge =
      isPending && garageSyncedValueByteCount(garage.value) > GARAGE_CLIENT_BYTE_BUDGET;
    const sent = isPending && coversBoats && !isTooLarge ? garage : null;
    const outcome = {
      ...done,
      garageAwaitingConsent: isPending && !coversBoats,
      garageTooLarge: coversBoats && isTooLarge,
    };
    const rows = [
      ...settings.map(({ record, key }) => rowOf(userId, key, record)),
      ...(sent ? [rowOf(userId, GARAGE_WIRE_KEY, sent)] : []),
    ];
    if (rows.length === 0) return outcome;
    const answer = await this.#ask(session, 'POST', '?on_conflict=user_id,key', rows);
    if (!answer.ok) return { ...outcome, ok: false, reason: `push-failed-${answer.status}` };
    await this.#store.putMany(
      userId,
      settings.map(({ record }) => ({ ...record, syncedAt: record.updatedAt })),
    );
    if (sent) {
      await this.#store.changeFacts(userId, { garage: { ...sent, syncedAt: sent.updatedAt } });
    }
    return { ...outcome, pushed: rows.length };
  }

  #ask(session: SyncSession, method: 'GET' | 'POST', query: string, rows?: readonly object[]) {
    return this.#platform.net.request({
      url: `${session.restUrl}user_setting${query}`,
      method,
      headers: {
        ...syncHeaders(session),
        ...(rows && { Prefer: 'resolution=merge-duplicates,return=minimal' }),
      },
      ...(rows && { body: JSON.stringify(rows) }),
    });
  }
}

const rowOf = (
  user_id: string,
  key: string,
  { value, updatedAt, deviceId }: Pick<SettingRecord, 'value' | 'updatedAt' | 'deviceId'>,
) => ({ user_id, key, value, updated_at: toIsoTimestamp(updatedAt), device_id: deviceId });

function readRow(row: unknown): Row | null {
  if (!isRecord(row)) return null;
  const { key, value = null, updated_at, device_id } = row;
  const updatedAt = parseServerTimestamp(updated_at);
  if (typeof key !== 'string' || updatedAt === null) return null;
  return { key, value, updatedAt, deviceId: textOrNull(device_id) ?? '' };
}
