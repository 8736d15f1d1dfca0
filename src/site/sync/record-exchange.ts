import * as v from 'valibot';
import { eachOfList, readerOf, record } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import type { AccountStore, NotFound } from '../records/account-records.ts';
import {
  editedRev,
  forgetSync,
  isUnsynced,
  pastWith,
  type SyncedRecord,
} from '../records/synced-record.ts';
import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { Sha256 } from '../storage/sha256.ts';
import { parseServerTimestamp, rowId } from './consent-acts.ts';
import { syncHeaders } from './consent-records.ts';
import { toConditionalRow } from './row-forms.ts';
import { pulledSince, type SyncCursor } from './sync-cursor.ts';
import type { SyncSession } from './sync-session.ts';
import { basedOn, resolveRemote, type SyncedKind } from './synced-kind.ts';

const PULL_PAGE_SIZE = 1_000;
const PUSH_BATCH_SIZE = 500;
/** Sent revisions whose answer was lost, for each record. */
const SENT_MAX = 5;

const PUSH_OUTCOME = record({
  id: rowId,
  outcome: v.picklist(['applied', 'stale', 'absent', 'refused']),
  server_row: v.optional(v.unknown()),
});

type PushOutcome = v.InferOutput<typeof PUSH_OUTCOME>;

const decodePushOutcomes = readerOf(eachOfList(PUSH_OUTCOME));

/**
 * One run between this device's records and the account's: what changed elsewhere is taken, then what
 * changed here is sent, as long as the account still has the version that the change was based on.
 */
export class RecordExchange<Kept extends SyncedRecord> {
  readonly counts = { pulled: 0, applied: 0, skipped: 0, pushed: 0 };
  readonly #kind: SyncedKind<Kept>;
  readonly #platform: HostPlatform;
  readonly #session: SyncSession;
  readonly #store: AccountStore<Kept>;
  /** Changed as the run goes on; the caller keeps it. */
  readonly #cursor: SyncCursor;
  /** The account's revisions, as this run knows them. */
  readonly #revs = new Map<string, number>();
  /** Some records are beyond the account's limits; it took the others. */
  #hasRefused = false;
  /** What records say of the account's revisions was true of the account before it was emptied. */
  #isEmptied = false;

  constructor(
    kind: SyncedKind<Kept>,
    platform: HostPlatform,
    session: SyncSession,
    cursor: SyncCursor,
  ) {
    this.#kind = kind;
    this.#platform = platform;
    this.#session = session;
    this.#store = kind.store(platform);
    this.#cursor = cursor;
  }

  /**
   * Another device may have filled the emptied account with older versions and gone on from them. What
   * was last written here counts as unsent, so that it is weighed against those.
   */
  async forgetOwn(): Promise<void> {
    this.#isEmptied = true;
    const deviceId = await readDeviceId(this.#platform.kv);
    const records = await this.#store.list(this.#session.userId);
    const own = records.filter((record) => record.deviceId === deviceId);
    await this.#forget(own.map(({ id }) => id));
  }

  /** Answers why it failed, or null. */
  async pull(now: number): Promise<string | null> {
    const { lastPulledAt } = this.#cursor;
    const shown = new Set<string>();
    let newest = lastPulledAt;
    let from = pulledSince(this.#cursor);
    for (;;) {
      const path = `${this.#kind.table}?order=updated_at.asc,id.asc&limit=${PULL_PAGE_SIZE}${from}`;
      const answer = await this.#ask('GET', path);
      if (!answer.ok || !Array.isArray(answer.json)) return `pull-failed-${answer.status}`;
      const rows = answer.json.map(membersOf);
      for (const { id, updated_at } of rows) {
        shown.add(String(id).toLowerCase());
        newest = Math.max(newest ?? 0, parseServerTimestamp(updated_at) ?? 0);
      }
      this.counts.pulled += rows.length;
      await this.#take(rows);
      const last = rows.at(-1);
      if (!last || rows.length < PULL_PAGE_SIZE) break;
      // The time as it was written: rows may lie microseconds apart, or share one.
      const time = `"${last.updated_at}"`;
      const after = `(updated_at.gt.${time},and(updated_at.eq.${time},id.gt.${last.id}))`;
      from = `&or=${encodeURIComponent(after)}`;
    }
    // The user may have settled these since, whether or not the account has changed.
    await this.#take(
      this.#cursor.held.flatMap(({ id, theirs }) => (this.#revs.has(id) ? [] : [theirs])),
    );
    if (lastPulledAt === null) {
      // Also those just settled against a version that has left the account since it was held.
      await this.#forgetMissing(shown);
      this.#cursor.lastFullPulledAt = now;
    }
    this.#cursor.lastPulledAt = newest;
    return null;
  }

  /**
   * Sends what is pending, and once more what had to be weighed against a newer version. `keepCursor`
   * is awaited before anything leaves. Answers why it failed, or null.
   */
  async push(keepCursor: () => Promise<void>): Promise<string | null> {
    const pending = (await this.#store.list(this.#session.userId)).filter(isUnsynced);
    let due: readonly string[] = pending.map(({ id }) => id);
    for (let pass = 0; pass < 2 && due.length > 0; pass += 1) {
      const records = await this.#readyToSend(due);
      for (const { id, rev } of records) {
        const sent = this.#cursor.sent[id] ?? [];
        this.#cursor.sent[id] = [...sent.filter((each) => each !== rev), rev].slice(-SENT_MAX);
      }
      if (records.length > 0) await keepCursor();
      const again: string[] = [];
      for (let at = 0; at < records.length; at += PUSH_BATCH_SIZE) {
        const failure = await this.#send(records.slice(at, at + PUSH_BATCH_SIZE), again);
        if (failure) return failure;
      }
      due = again;
    }
    return this.#hasRefused ? 'rows-refused' : null;
  }

  /** Stores what wins over this device's version, and holds what neither may win. */
  async #take(rows: readonly unknown[]): Promise<void> {
    const { userId } = this.#session;
    const deviceId = await readDeviceId(this.#platform.kv);
    const remotes = new Map<string, { record: Kept; row: unknown }>();
    for (const row of rows) {
      const record = this.#kind.decode(row);
      if (record) remotes.set(record.id, { record, row });
      else this.counts.skipped += 1;
    }
    const edited: Kept[] = [];
    const ids = [...remotes.keys()];
    const answers = await this.#store.editMany<NotFound>(userId, ids, (kept) => {
      const { record: remote, row } = remotes.get(kept.id)!;
      const whole = withLaterMembers(kept, remote);
      // The user may have edited it since this run began.
      const isOutdated = this.#isEmptied && isUnsynced(kept) && !this.#revs.has(kept.id);
      const local = isOutdated ? forgetSync(whole) : whole;
      const held = this.#cursor.held.find(({ id }) => id === local.id);
      const resolution = resolveRemote(local, remote, {
        isSame: this.#kind.sameContent(local, remote),
        saysLess: this.#kind.saysLess?.(remote, local) ?? false,
        isNew: local.createdAt > this.#cursor.lastWithdrawalSeenAt,
        isOurs:
          remote.deviceId === deviceId &&
          this.#cursor.sent[local.id]?.includes(remote.rev) === true,
        sentRev: this.#cursor.sent[local.id]?.[0] ?? null,
        isHeld: held !== undefined,
        wroteLast: local.deviceId === deviceId,
      });
      if (resolution.kind === 'take-remote') this.counts.applied += 1;
      if (resolution.kind === 'conflict' && held && editedRev(local) > held.rev)
        edited.push(remote);
      else this.#release(local.id);
      if (resolution.kind === 'conflict' && !edited.includes(remote)) {
        this.#cursor.held.push({ id: local.id, rev: local.rev, theirs: row });
      }
      return { ok: true, record: resolution.record };
    });
    const unknown = ids.filter((_id, index) => !answers[index]!.ok);
    await this.#store.putMany(
      userId,
      unknown.map((id) => remotes.get(id)!.record),
    );
    this.counts.applied += unknown.length;
    for (const [id, { record }] of remotes) this.#revs.set(id, record.rev);
    await this.#settle(edited, deviceId);
  }

  /**
   * The user has edited a held record once more: that version counts from now on, and the account's
   * stays beside it as a record of its own. Several devices that settle it make the same one.
   */
  async #settle(theirs: readonly Kept[], deviceId: string): Promise<void> {
    const { userId } = this.#session;
    for (const remote of theirs) {
      const id = besideId(remote, this.#kind.contentOf(remote));
      if (await this.#store.get(userId, id)) continue;
      await this.#store.put(userId, { ...remote, id, deviceId, rev: 1, syncedRev: null });
    }
    const byId = new Map(theirs.map((remote) => [remote.id, remote]));
    await this.#store.editMany<NotFound>(userId, [...byId.keys()], (local) => {
      const remote = byId.get(local.id)!;
      // Should that version come again, from a device that has heard of nothing, it is answered for.
      const past = pastWith({ ...remote, past: local.past });
      return { ok: true, record: basedOn({ ...local, past }, remote) };
    });
    for (const id of byId.keys()) this.#release(id);
  }

  #release(id: string): void {
    this.#cursor.held = this.#cursor.held.filter((each) => each.id !== id);
  }

  /** What a whole reading of the table hasn't shown, the account has never had, or has no longer. */
  async #forgetMissing(shown: ReadonlySet<string>): Promise<void> {
    const { userId } = this.#session;
    const missing = (await this.#store.list(userId)).filter(
      ({ id, syncedRev }) => syncedRev !== null && !shown.has(id),
    );
    await this.#forget(missing.map(({ id }) => id));
  }

  async #forget(ids: readonly string[]): Promise<void> {
    await this.#store.editMany<NotFound>(this.#session.userId, ids, (record) => ({
      ok: true,
      record: record.syncedRev === null ? record : forgetSync(record),
    }));
    for (const id of ids) this.#revs.delete(id);
  }

  /** The pending ones of these that may go, each with a revision above the one it replaces. */
  async #readyToSend(ids: readonly string[]): Promise<Kept[]> {
    const held = new Set(this.#cursor.held.map(({ id }) => id));
    const answers = await this.#store.editMany<NotFound>(
      this.#session.userId,
      ids.filter((id) => !held.has(id)),
      (record) => {
        const rev = (this.#expectedRev(record) ?? 0) + 1;
        const isLow = isUnsynced(record) && record.rev < rev;
        return { ok: true, record: isLow ? { ...record, rev } : record };
      },
    );
    return answers.flatMap((answer) =>
      answer.ok && isUnsynced(answer.record) && this.#kind.isPushable(answer.record)
        ? [answer.record]
        : [],
    );
  }

  #expectedRev({ id, syncedRev }: SyncedRecord): number | null {
    return this.#revs.get(id) ?? syncedRev;
  }

  async #send(batch: readonly Kept[], again: string[]): Promise<string | null> {
    const { userId } = this.#session;
    const rows = batch.map((record) =>
      toConditionalRow(this.#kind, record, userId, this.#expectedRev(record)),
    );
    const answer = await this.#ask('POST', this.#kind.pushPath, { p_rows: rows });
    const told = answer.ok ? decodePushOutcomes(answer.json) : null;
    if (!told) return `push-failed-${answer.status}`;
    const outcomes = new Map(told.map((each) => [each.id, each]));
    const idsOf = (wanted: PushOutcome['outcome']) =>
      batch.map(({ id }) => id).filter((id) => outcomes.get(id)?.outcome === wanted);
    const sentRevs = new Map(batch.map(({ id, rev }) => [id, rev]));
    const applied = idsOf('applied');
    await this.#store.editMany<NotFound>(userId, applied, (record) => ({
      ok: true,
      record: confirmPushedRev(record, sentRevs.get(record.id)!),
    }));
    for (const id of applied) {
      this.#revs.set(id, sentRevs.get(id)!);
      delete this.#cursor.sent[id];
    }
    this.counts.pushed += applied.length;

    if (idsOf('refused').length > 0) this.#hasRefused = true;
    const absent = idsOf('absent');
    await this.#forget(absent);
    // Whatever emptied the table took others along that nobody has edited here since.
    if (absent.length > 0) this.#cursor.lastFullPulledAt = null;
    const stale = idsOf('stale');
    await this.#take(stale.map((id) => outcomes.get(id)!.server_row));
    again.push(...absent, ...stale);
    return null;
  }

  #ask(method: 'GET' | 'POST', path: string, body?: object) {
    const { restUrl } = this.#session;
    const headers = syncHeaders(this.#session);
    const url = restUrl + path;
    return this.#platform.net.request({
      url,
      method,
      headers,
      ...(body && { body: JSON.stringify(body) }),
    });
  }
}

/** An earlier release kept the record without the members that it didn't know: they are the account's. */
const withLaterMembers = <Kept extends SyncedRecord>(kept: Kept, remote: Kept): Kept =>
  Object.keys(remote).every((member) => Object.hasOwn(kept, member))
    ? kept
    : { ...remote, ...kept };

/** A record that was edited while it was being sent stays pending. */
const confirmPushedRev = <Kept extends SyncedRecord>(record: Kept, pushed: number): Kept =>
  pushed > record.rev ? record : { ...record, syncedRev: Math.max(record.syncedRev ?? 0, pushed) };

/**
 * The same on every device, for the same version. The revision alone doesn't tell versions apart: an
 * account that was emptied counts through the same ones again.
 */
function besideId({ id, rev }: SyncedRecord, content: Readonly<Record<string, unknown>>): string {
  const version = new TextEncoder().encode(JSON.stringify([id, rev, content]));
  const digits = new Sha256().update(version).hex();
  return digits.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, '$1-$2-4$3-8$4-$5');
}
