import { membersOf } from '../../lib/unknown-values.ts';
import type { NetAnswer } from '../device/net-client.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { toIsoTimestamp } from '../sync/consent-acts.ts';
import { syncHeaders } from '../sync/consent-records.ts';
import type { SyncSession } from '../sync/sync-session.ts';
import { CONSENT_WIRE_NAME } from './crew-consent-words.ts';
import {
  type ClaimOutcome,
  type CrewConsentEvent,
  type CrewInviteRecord,
  decodeCrewConnection,
  decodeCrewInvite,
  filledOrNull,
  readGivenName,
} from './crew-records.ts';
import {
  type CrewPullState,
  CrewStore,
  readCrewPullState,
  writeCrewPullState,
} from './crew-store.ts';
import { type InviteKind, mintInviteToken, normaliseInviteToken } from './crew-token.ts';

export interface CrewSyncOutcome {
  /** The answers given here are on the server, and its connections are here. */
  ok: boolean;
  pushed: number;
  connections: number;
  invites: number;
  /** Connections that the server no longer has. */
  dropped: number;
  hasPulled: boolean;
  hasPulledInvites: boolean;
  reason?: string;
}

export type MintOutcome =
  { kind: 'minted'; invite: CrewInviteRecord } | { kind: 'failed'; reason: string };
export type RevokeOutcome = { kind: 'revoked' } | { kind: 'failed'; reason: string };

const INVITE_LIFE_MS = 14 * 86_400_000;
/** The most rows that are asked for. A full answer may be cut short. */
const CONNECTIONS_MAX = 500;
const INVITES_MAX = 200;

const CONNECTION_COLUMNS =
  'id,skipper_id,crew_id,skipper_label,crew_label,state,connected_at,responded_at,accepted_at';
const INVITE_COLUMNS = 'id,token,kind,created_at,expires_at,claimed_at,revoked_at';

type Pulled = { count: number; dropped: number; reason?: string };

/** The only code that speaks with the account server about crew. It runs in the sync worker. */
export class CrewSyncEngine {
  readonly #platform: Pick<HostPlatform, 'kv' | 'records' | 'net'>;
  readonly #store: CrewStore;

  constructor(platform: Pick<HostPlatform, 'kv' | 'records' | 'net'>) {
    this.#platform = platform;
    this.#store = new CrewStore(platform);
  }

  async sync(session: SyncSession, now: number): Promise<CrewSyncOutcome> {
    const state = await readCrewPullState(this.#platform, session.userId);
    const { pushed, reason: refusal } = await this.pushConsentQueue(session, now);
    // What the server has would hide the answers that it doesn't know.
    const connections = refusal ? failed(refusal) : await this.pullConnections(session);
    const outcome = { pushed, connections: connections.count, dropped: connections.dropped };
    if (connections.reason) {
      const { hasPulled, hasPulledInvites } = state;
      const { reason } = connections;
      return { ok: false, ...outcome, invites: 0, hasPulled, hasPulledInvites, reason };
    }
    const pulled: CrewPullState = { ...state, hasPulled: true, lastPulledAt: now };
    await writeCrewPullState(this.#platform, pulled);
    const invites = await this.pullInvites(session);
    if (!invites.reason) {
      pulled.hasPulledInvites = true;
      await writeCrewPullState(this.#platform, pulled);
    }
    return {
      ok: true,
      ...outcome,
      invites: invites.count,
      hasPulled: true,
      hasPulledInvites: pulled.hasPulledInvites,
      ...(invites.reason && { reason: invites.reason }),
    };
  }

  /** Sends the answers given here, oldest first, as far as the server takes them. */
  async pushConsentQueue(
    session: SyncSession,
    now: number,
  ): Promise<{ pushed: number; reason?: string }> {
    let pushed = 0;
    for (const event of await this.#store.pushQueue(session.userId)) {
      const reason =
        (await this.insertConsent(session, event)) ?? (await this.#sendState(session, event));
      if (reason) return { pushed, reason };
      await this.#store.markPushed(session.userId, event.id, now);
      pushed += 1;
    }
    return { pushed };
  }

  async insertConsent(session: SyncSession, event: CrewConsentEvent): Promise<string | null> {
    const row = {
      id: event.id,
      user_id: session.userId,
      kind: CONSENT_WIRE_NAME,
      subject_id: event.connectionId,
      granted: event.granted,
      occurred_at: toIsoTimestamp(event.occurredAt),
      consent_text_version: event.consentTextVersion,
      device_id: event.deviceId,
    };
    const answer = await this.#send(session, 'POST', 'consent_event', [row], 'return=minimal');
    // Who has it already was told by a run that ended before it heard so.
    return answer.ok || answer.status === 409 ? null : `crew-consent-${answer.status}`;
  }

  async #sendState(session: SyncSession, event: CrewConsentEvent): Promise<string | null> {
    const path = `crew_connection?id=eq.${encodeURIComponent(event.connectionId)}`;
    const change = { state: event.state, responded_at: toIsoTimestamp(event.occurredAt) };
    const answer = await this.#send(session, 'PATCH', path, change, 'return=minimal');
    return answer.ok ? null : `crew-state-${answer.status}`;
  }

  async pullConnections(session: SyncSession): Promise<Pulled> {
    const { userId } = session;
    const path = `crew_connection?select=${CONNECTION_COLUMNS}&order=connected_at.desc&limit=${CONNECTIONS_MAX}`;
    const { status, ok, json } = await this.#send(session, 'GET', path);
    if (!ok || !Array.isArray(json)) return failed(`crew-pull-${status}`);
    const pulled = json.flatMap((row) => decodeCrewConnection(row, userId) ?? []);
    // An answer given since the queue was sent stays in sight until the server knows it.
    const unsent = await this.#store.pushQueue(userId);
    const isAnswered = (id: string) => unsent.some(({ connectionId }) => connectionId === id);
    await this.#store.putConnections(
      userId,
      pulled.filter(({ id }) => !isAnswered(id)),
    );
    const dropped = await this.dropAbsent(
      json.length < CONNECTIONS_MAX,
      pulled,
      await this.#store.listConnections(userId),
      (id) => this.#store.removeConnection(userId, id),
    );
    return { count: pulled.length, dropped };
  }

  async pullInvites(session: SyncSession): Promise<Pulled> {
    const { userId } = session;
    const path = `crew_invite?select=${INVITE_COLUMNS}&order=created_at.desc&limit=${INVITES_MAX}`;
    const { status, ok, json } = await this.#send(session, 'GET', path);
    if (!ok || !Array.isArray(json)) return failed(`crew-invites-${status}`);
    const pulled = json.flatMap((row) => decodeCrewInvite(row) ?? []);
    await this.#store.putInvites(userId, pulled);
    const dropped = await this.dropAbsent(
      json.length < INVITES_MAX,
      pulled,
      await this.#store.listInvites(userId),
      (id) => this.#store.removeInvite(userId, id),
    );
    return { count: pulled.length, dropped };
  }

  /** Removes what the server no longer has, if it told all that it has. */
  async dropAbsent(
    isWhole: boolean,
    pulled: readonly { id: string }[],
    kept: readonly { id: string }[],
    remove: (id: string) => Promise<void>,
  ): Promise<number> {
    if (!isWhole) return 0;
    const ids = new Set(pulled.map(({ id }) => id));
    const gone = kept.filter(({ id }) => !ids.has(id));
    for (const { id } of gone) await remove(id);
    return gone.length;
  }

  async mintInvite(session: SyncSession, now: number, kind: InviteKind): Promise<MintOutcome> {
    const row = {
      id: mintRowId(),
      user_id: session.userId,
      token: mintInviteToken(),
      kind,
      created_at: toIsoTimestamp(now),
      expires_at: kind === 'crew' ? toIsoTimestamp(now + INVITE_LIFE_MS) : null,
    };
    const path = `crew_invite?select=${INVITE_COLUMNS}`;
    const answer = await this.#send(session, 'POST', path, [row], 'return=representation');
    if (!answer.ok) return { kind: 'failed', reason: `crew-${kind}-${answer.status}` };
    const invite = decodeCrewInvite(firstRow(answer.json));
    if (!invite) return { kind: 'failed', reason: `crew-${kind}-undecodable` };
    await this.#store.putInvites(session.userId, [invite]);
    return { kind: 'minted', invite };
  }

  async revokeInvite(session: SyncSession, inviteId: string, now: number): Promise<RevokeOutcome> {
    const path = `crew_invite?id=eq.${encodeURIComponent(inviteId)}`;
    const change = { revoked_at: toIsoTimestamp(now) };
    const { ok, status } = await this.#send(session, 'PATCH', path, change, 'return=minimal');
    return ok ? { kind: 'revoked' } : { kind: 'failed', reason: `crew-revoke-${status}` };
  }

  async claim(session: SyncSession, token: string): Promise<ClaimOutcome> {
    const order = { p_token: normaliseInviteToken(token) };
    const { ok, status, json } = await this.#send(session, 'POST', 'rpc/claim_crew_invite', order);
    return ok ? readClaim(firstRow(json)) : { kind: 'unreadable', message: `claim-${status}` };
  }

  #send(
    session: SyncSession,
    method: 'GET' | 'POST' | 'PATCH',
    path: string,
    body?: unknown,
    prefer?: string,
  ): Promise<NetAnswer> {
    return this.#platform.net.request({
      url: session.restUrl + path,
      method,
      headers: { ...syncHeaders(session), ...(prefer && { Prefer: prefer }) },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
  }
}

const failed = (reason: string): Pulled => ({ count: 0, dropped: 0, reason });

const firstRow = (json: unknown): unknown => (Array.isArray(json) ? json[0] : json);

function readClaim(row: unknown): ClaimOutcome {
  const { outcome, referral_credited, connection_id, skipper_label } = membersOf(row);
  const referralCredited = referral_credited === true;
  switch (outcome) {
    case 'invitation_created':
    case 'already_connected': {
      const connectionId = filledOrNull(connection_id);
      if (!connectionId) {
        return { kind: 'unreadable', message: 'claim returned no connection id' };
      }
      const skipperLabel = readGivenName(skipper_label);
      return { kind: outcome, connectionId, skipperLabel, referralCredited };
    }
    case 'referral_recorded':
      return { kind: outcome, referralCredited };
    case 'own_invite':
    case 'revoked':
    case 'expired':
    case 'already_used':
    case 'unknown':
      return { kind: outcome };
    default:
      return { kind: 'unreadable', message: `unrecognised outcome ${String(outcome)}` };
  }
}
