/*
 * A run pulls the account's settings and boats, merges them with what this device holds, and sends
 * back what the account lacks. Consent is read first and decides whether anything is pulled at
 * all; the consent acts are then weighed again for what may be sent. Pulled rows split into
 * settings, merged key by key, and one garage row, exchanged as a whole. The merged state is
 * stored before anything is sent, so a failed send leaves records that still count as unsent and
 * go out on a later run.
 */
import { isRecord, listOf, textOrNull } from '../../../lib/unknown-values.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  type ConsentAct,
  lastWithdrawal,
  mayUploadUnder,
  parseServerTimestamp,
  toIsoTimestamp,
} from '../consent-acts.ts';
import { readConsentFor, SETTINGS_SLICE, syncHeaders } from '../consent-records.ts';
import type { SyncSession } from '../sync-session.ts';
import { type AccountGarage, type BoatsExchange, exchangeBoats } from './garage-exchange.ts';
import {
  GARAGE_CLIENT_BYTE_BUDGET,
  GARAGE_WIRE_KEY,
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

/** Another device has sent its boats since this one has read them: both have to be weighed again. */
const BOATS_CHANGED = 'boats-changed';
const RUNS_MAX = 3;

/** What the account holds. */
interface AccountSettings {
  settings: SettingRecord[];
  /** Null when there is none, undefined when this release can't read it. */
  garage: AccountGarage | null | undefined;
}

interface Row {
  key: string;
  value: unknown;
  updatedAt: number;
  /**
   * The server's own text for `updatedAt`. The garage's PATCH matches on it, so the match doesn't
   * depend on parsing and formatting giving the same text back.
   */
  stamp: string;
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

  /**
   * Only `BOATS_CHANGED` leads to another run, which starts over from consent and a fresh pull;
   * any other outcome is returned at once. The third run's outcome is returned whatever it is.
   */
  async sync(session: SyncSession, now = Date.now()): Promise<SettingsSyncOutcome> {
    for (let run = 1; ; run += 1) {
      const outcome = await this.#syncOnce(session, now);
      if (outcome.reason !== BOATS_CHANGED || run === RUNS_MAX) return outcome;
    }
  }

  async #syncOnce(session: SyncSession, now: number): Promise<SettingsSyncOutcome> {
    const consent = await readConsentFor(SETTINGS_SLICE, this.#platform, session, now);
    const { status, acts } = consent;
    if (consent.isRefused) return { ...NOTHING_DONE, ok: false, reason: 'session-refused' };
    if (status === 'unreadable')
      return { ...NOTHING_DONE, ok: false, reason: 'consent-unreadable' };
    const { userId } = session;
    // This comes before the check for "off" so that the times of the choices found here are noted
    // even while nothing syncs. A theme found with time 100 later gives way to an account row of
    // time 50; chosen again at 200, it counts as a new choice and wins.
    const facts = await this.#store.beginFor(userId, choiceTimes);
    if (status === 'off') return { ...NOTHING_DONE, reason: 'not-granted' };
    const answer = await this.#ask(session, 'GET', '?select=key,value,updated_at,device_id');
    if (!answer.ok || !Array.isArray(answer.json)) {
      return { ...NOTHING_DONE, ok: false, reason: `pull-failed-${answer.status}` };
    }
    const { settings, garage } = this.#read(answer.json);
    const who = { now, deviceId: await readDeviceId(this.#platform.kv) };
    const merge = await this.#merge(userId, settings, facts, who);
    // Boats that this release can't read stay as they are.
    const boats =
      garage === undefined
        ? null
        : await exchangeBoats(this.#platform, userId, garage, facts, lastWithdrawal(acts), who);
    // A scope counts as seeded only once its merge is through, so a run that breaks off earlier is
    // still a first run next time. When `boats` is null, the spread adds nothing and the kept boat
    // facts stand.
    await this.#store.changeFacts(userId, {
      seeded: [...new Set([...facts.seeded, ...this.#scopes()])],
      reviews: merge.reviews,
      ...boats?.facts,
    });
    const done = {
      ...NOTHING_DONE,
      applied: merge.apply.size,
      boatsAdopted: boats?.adopted ?? 0,
      boatsRemoved: boats?.removed ?? 0,
      isAskingForBoat: (boats?.facts ?? facts).heldBoats.length > 0,
      isBoatRemoved: boats?.isRemovedInForce ?? false,
    };
    return this.#push(session, acts, [...merge.ledger.values()], boats, done);
  }

  /** Each has its own first run, in which the account's values win. */
  #scopes(): string[] {
    // A browser in grouped mode gives 'account' and 'web'; shared mode, or a device of unknown
    // kind, gives 'account' alone.
    const mode = this.#mode;
    return ['account', ...(mode.kind === 'grouped' && mode.group ? [mode.group] : [])];
  }

  #read(rows: readonly unknown[]): AccountSettings {
    // Keyed by id, because the merge expects one record for each key; a later row for the same key
    // replaces an earlier one.
    const settings = new Map<string, SettingRecord>();
    let garage: AccountSettings['garage'] = null;
    for (const row of rows.flatMap((given) => readRow(given) ?? [])) {
      const { key, value, updatedAt, stamp, deviceId } = row;
      if (key === GARAGE_WIRE_KEY) {
        const content = typeof value === 'string' ? parseGarage(value) : null;
        // A garage that can't be parsed becomes undefined and not null: null would tell the
        // exchange that the account has no boats.
        garage = content ? { garage: content, updatedAt, stamp, deviceId } : undefined;
        continue;
      }
      const remote = classifyRemoteKey(key, this.#mode);
      const known = readSettingValue(value);
      if (remote.kind !== 'mine' || known === undefined) continue;
      const { key: id } = remote;
      // `syncedAt` equals `updatedAt`, so a record taken over from the account doesn't count as
      // waiting to be sent.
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
    // Records of a scope that isn't seeded are left out, so the merge treats those settings as
    // never shared and lets the account's values win.
    const kept = (await this.#store.list(userId)).filter(({ id }) => {
      const setting = findSyncedSetting(id);
      return setting && syncsUnder(setting, mode) && isSeeded(setting);
    });
    // From here on nothing waits, so that no choice can be made between reading and applying.
    const travelling = SettingsCatalogue.filter((setting) => syncsUnder(setting, mode));
    const choicesOf = (settings: typeof travelling) =>
      new Map(settings.map((setting) => [setting.key, setting.readLocal()]));
    const before = new Map(kept.map((record) => [record.id, record]));
    // Only seeded settings are compared here. On a first run there is no record to compare with,
    // so each local value would be noted as a fresh choice with its own time and could beat the
    // account's.
    const { ledger, changed } = recordLocalChanges(
      before,
      choicesOf(travelling.filter(isSeeded)),
      who.deviceId,
    );
    // An open question is dropped when the user has since chosen that setting here. The merge asks
    // again if the account's version is later still.
    const merge = mergeSettings({
      ledger,
      remote,
      ...who,
      localChoices: choicesOf(travelling),
      foundChoices: facts.foundChoices ?? {},
      pendingReviews: facts.reviews.filter(({ key }) => !changed.has(key)),
    });
    // A copy, because refused values are taken out below, and its size is reported as the number
    // of settings applied.
    const apply = new Map(merge.apply);
    for (const [key, value] of merge.apply) {
      const chosenAt = merge.ledger.get(key)!.updatedAt;
      // What this release doesn't know is neither applied nor sent over.
      if (findSyncedSetting(key)!.applyInbound(value, chosenAt) === undefined) apply.delete(key);
    }
    // Values are read back after applying, so a refused one is recorded as the device really has
    // it, yet with the account's times, which keeps it from being sent. `choiceAt` lets the next
    // run tell an applied value from a new choice: only a later `chosenAt` counts as one.
    const next = [...merge.ledger.values()].map((record) => {
      const { value, chosenAt } = findSyncedSetting(record.id)!.readLocal();
      return { ...record, value, choiceAt: chosenAt };
    });
    await this.#store.putMany(userId, next);
    return { ...merge, ledger: new Map(next.map((record) => [record.id, record])), apply };
  }

  async #push(
    session: SyncSession,
    acts: readonly ConsentAct[],
    records: readonly SettingRecord[],
    boats: BoatsExchange | null,
    done: SettingsSyncOutcome,
  ): Promise<SettingsSyncOutcome> {
    const { userId } = session;
    // A key that differs from the record's id, such as 'chart.theme@web', goes out only if the
    // words agreed to cover kinds of device. Others stay unsent in the store.
    const coversGroups = mayUploadUnder(acts, settingsWordsCoverDeviceGroups);
    const settings = records.filter(needsPush).flatMap((record) => {
      const setting = findSyncedSetting(record.id);
      const key = setting && wireKeyFor(setting, this.#mode);
      return key && (key === record.id || coversGroups) ? [{ record, key }] : [];
    });
    const garage = boats?.facts.garage;
    const isPending = garage !== undefined && needsPush(garage);
    const coversBoats = mayUploadUnder(acts, settingsWordsCoverBrowserBoats);
    // A garage of exactly the budget still goes; one byte more holds it back.
    const isTooLarge =
      isPending && garageSyncedValueByteCount(garage.value) > GARAGE_CLIENT_BYTE_BUDGET;
    // The two garage flags are never both true: size is reported only once consent covers the
    // boats.
    const outcome = {
      ...done,
      garageAwaitingConsent: isPending && !coversBoats,
      garageTooLarge: coversBoats && isTooLarge,
    };
    // Settings go before boats, and a failure here ends the push with the garage still pending.
    if (settings.length > 0) {
      const rows = settings.map(({ record, key }) => rowOf(userId, key, record));
      const prefer = 'resolution=merge-duplicates,return=minimal';
      const answer = await this.#ask(session, 'POST', ON_CONFLICT, { prefer, body: rows });
      if (!answer.ok) return { ...outcome, ok: false, reason: `push-failed-${answer.status}` };
      // Marked as sent only after the account has accepted them, and before the garage is tried,
      // so a garage failure doesn't send them again. If the answer is lost, the same rows are sent
      // once more, which merging duplicates allows.
      await this.#store.putMany(
        userId,
        settings.map(({ record }) => ({ ...record, syncedAt: record.updatedAt })),
      );
      outcome.pushed += settings.length;
    }
    // A garage held back for consent or size is no failure: `ok` stays true, and its ledger
    // remains unsent.
    if (!isPending || !coversBoats || isTooLarge) return outcome;
    const reason = await this.#sendGarage(session, garage, boats?.seen ?? null);
    if (reason !== null) return { ...outcome, ok: false, reason };
    // `onceSent` holds facts that become true only when the account has taken the garage, so they
    // are kept apart from those stored before the push.
    await this.#store.changeFacts(userId, {
      garage: { ...garage, syncedAt: garage.updatedAt },
      ...boats?.onceSent,
    });
    return { ...outcome, pushed: outcome.pushed + 1 };
  }

  /** The garage replaces the one that it was made from, and no other. Answers why it failed, or null. */
  async #sendGarage(session: SyncSession, garage: GarageLedger, seen: AccountGarage | null) {
    const row = rowOf(session.userId, GARAGE_WIRE_KEY, garage);
    const prefer = 'return=representation';
    // With a garage seen, the PATCH matches only while its time is unchanged. With none seen, the
    // POST ignores duplicates, so a garage that arrived meanwhile is left alone. The stamp is
    // encoded because a plus sign, as in '+00:00', would be read as a space in a query.
    const answer = seen
      ? await this.#ask(
          session,
          'PATCH',
          `?key=eq.${GARAGE_WIRE_KEY}&updated_at=eq.${encodeURIComponent(seen.stamp)}&select=key`,
          { prefer, body: row },
        )
      : await this.#ask(session, 'POST', `${ON_CONFLICT}&select=key`, {
          prefer: `resolution=ignore-duplicates,${prefer}`,
          body: [row],
        });
    if (!answer.ok) return `push-failed-${answer.status}`;
    // Either request can succeed without touching a row. The returned rows tell: an empty list
    // means that another garage was there, and `sync` runs again.
    return listOf(answer.json).length > 0 ? null : BOATS_CHANGED;
  }

  #ask(
    session: SyncSession,
    method: 'GET' | 'POST' | 'PATCH',
    query: string,
    sent?: { prefer: string; body: object },
  ) {
    return this.#platform.net.request({
      url: `${session.restUrl}user_setting${query}`,
      method,
      headers: { ...syncHeaders(session), ...(sent && { Prefer: sent.prefer }) },
      ...(sent && { body: JSON.stringify(sent.body) }),
    });
  }
}

/**
 * Covers the whole catalogue, not just what travels under the present mode, because the store
 * notes these times only once for each account.
 */
const choiceTimes = () =>
  Object.fromEntries(SettingsCatalogue.map(({ key, readLocal }) => [key, readLocal().chosenAt]));

/**
 * Names the pair that identifies a row. What happens when it exists already is up to the `Prefer`
 * header: settings overwrite, the garage doesn't.
 */
const ON_CONFLICT = '?on_conflict=user_id,key';

/**
 * The time sent is that of the choice, not of the sending, since devices compare choices by it.
 */
const rowOf = (
  user_id: string,
  key: string,
  { value, updatedAt, deviceId }: Pick<SettingRecord, 'value' | 'updatedAt' | 'deviceId'>,
) => ({ user_id, key, value, updated_at: toIsoTimestamp(updatedAt), device_id: deviceId });

function readRow(row: unknown): Row | null {
  if (!isRecord(row)) return null;
  const { key, value = null, updated_at, device_id } = row;
  // A row without a readable time is dropped, as it couldn't be ranked against a local choice. A
  // missing device id becomes an empty text, which loses a tie between equal times.
  const updatedAt = parseServerTimestamp(updated_at);
  if (typeof key !== 'string' || updatedAt === null) return null;
  return {
    key,
    value,
    updatedAt,
    stamp: String(updated_at),
    deviceId: textOrNull(device_id) ?? '',
  };
}
