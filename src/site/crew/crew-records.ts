import { isFilledText, isRecord, oneOf } from '../../lib/unknown-values.ts';
import { normaliseName } from '../records/name-rules.ts';
import { parseServerTimestamp } from '../sync/consent-acts.ts';
import { INVITE_KINDS, type InviteKind } from './crew-token.ts';

export const CREW_STATES = ['pending', 'accepted', 'declined', 'withdrawn'] as const;
export type CrewState = (typeof CREW_STATES)[number];

/** A skipper records the crew in the logbook; the crew is recorded. */
export const CREW_SIDES = ['skipper', 'crew'] as const;
export type CrewSide = (typeof CREW_SIDES)[number];

/** A link between two accounts, as one of them sees it. Times are texts as the server wrote them. */
export interface CrewConnection {
  id: string;
  side: CrewSide;
  counterpartLabel: string | null;
  state: CrewState;
  connectedAt: string;
  /** When the crew answered, or somebody ended it. */
  respondedAt: string | null;
  /** Set by the server alone, once it knows of the yes. */
  acceptedAt: string | null;
}

/** An invitation or referral link that this account made. */
export interface CrewInviteRecord {
  id: string;
  token: string;
  kind: InviteKind;
  createdAt: string;
  expiresAt: string | null;
  /** When an invitation was used, or a referral link first opened. */
  claimedAt: string | null;
  revokedAt: string | null;
}

/** An answer given on this device, which the server may not know yet. */
export interface CrewConsentEvent {
  id: string;
  connectionId: string;
  granted: boolean;
  occurredAt: number;
  consentTextVersion: string;
  deviceId: string | null;
  state: Exclude<CrewState, 'pending'>;
  pushedAt: number | null;
}

/** What became of an opened link. */
export type ClaimOutcome =
  | {
      kind: 'invitation_created' | 'already_connected';
      connectionId: string;
      skipperLabel: string | null;
      referralCredited: boolean;
    }
  | { kind: 'referral_recorded'; referralCredited: boolean }
  | { kind: 'own_invite' | 'revoked' | 'expired' | 'already_used' | 'unknown' }
  | { kind: 'unavailable' | 'signed-out' }
  | { kind: 'unreadable'; message: string };

/** The message of a claim whose session the backend no longer takes. */
export const CLAIM_UNAUTHORISED = 'claim-401';

export const filledOrNull = (value: unknown): string | null => (isFilledText(value) ? value : null);

/** What another account calls itself: one short line, as it could write a whole page there. */
export const readGivenName = (value: unknown): string | null =>
  normaliseName((filledOrNull(value) ?? '').replace(/\s+/g, ' ')) || null;

/** A row of the server, or null when it is incomplete or none of this user's. */
export function decodeCrewConnection(row: unknown, userId: string): CrewConnection | null {
  if (!isRecord(row)) return null;
  const isSkipper = row.skipper_id === userId;
  if (!isFilledText(row.skipper_id) || !isFilledText(row.crew_id)) return null;
  if (!isSkipper && row.crew_id !== userId) return null;
  return parseCrewConnection({
    id: row.id,
    side: isSkipper ? 'skipper' : 'crew',
    counterpartLabel: isSkipper ? row.crew_label : row.skipper_label,
    state: row.state,
    connectedAt: row.connected_at,
    respondedAt: row.responded_at,
    acceptedAt: row.accepted_at,
  });
}

export const decodeCrewInvite = (row: unknown): CrewInviteRecord | null =>
  isRecord(row)
    ? parseCrewInvite({
        id: row.id,
        token: row.token,
        kind: row.kind,
        createdAt: row.created_at,
        expiresAt: row.expires_at,
        claimedAt: row.claimed_at,
        revokedAt: row.revoked_at,
      })
    : null;

export function parseCrewConnection(value: unknown): CrewConnection | null {
  if (!isRecord(value)) return null;
  const { id, connectedAt } = value;
  const side = oneOf(CREW_SIDES, value.side);
  const state = oneOf(CREW_STATES, value.state);
  if (!isFilledText(id) || !isFilledText(connectedAt) || !side || !state) return null;
  return {
    id,
    side,
    state,
    connectedAt,
    counterpartLabel: readGivenName(value.counterpartLabel),
    respondedAt: filledOrNull(value.respondedAt),
    acceptedAt: filledOrNull(value.acceptedAt),
  };
}

export function parseCrewInvite(value: unknown): CrewInviteRecord | null {
  if (!isRecord(value)) return null;
  const { id, token, createdAt } = value;
  const kind = oneOf(INVITE_KINDS, value.kind);
  if (!isFilledText(id) || !isFilledText(token) || !isFilledText(createdAt) || !kind) return null;
  return {
    id,
    token,
    kind,
    createdAt,
    expiresAt: filledOrNull(value.expiresAt),
    claimedAt: filledOrNull(value.claimedAt),
    revokedAt: filledOrNull(value.revokedAt),
  };
}

export function parseCrewConsent(value: unknown): CrewConsentEvent | null {
  if (!isRecord(value)) return null;
  const { id, connectionId, granted, occurredAt, consentTextVersion, pushedAt } = value;
  const state = oneOf(CREW_STATES, value.state);
  if (!isFilledText(id) || !isFilledText(connectionId) || typeof granted !== 'boolean') return null;
  if (typeof occurredAt !== 'number' || !isFilledText(consentTextVersion)) return null;
  if (!state || state === 'pending') return null;
  return {
    id,
    connectionId,
    granted,
    occurredAt,
    consentTextVersion,
    state,
    deviceId: filledOrNull(value.deviceId),
    pushedAt: typeof pushedAt === 'number' ? pushedAt : null,
  };
}

export type LinkStatus = CrewState | 'accepted-unconfirmed';

export const linkStatus = ({ state, acceptedAt }: CrewConnection): LinkStatus =>
  state === 'accepted' && acceptedAt === null ? 'accepted-unconfirmed' : state;

export const hasEnded = ({ state }: Pick<CrewConnection, 'state'>): boolean =>
  state === 'declined' || state === 'withdrawn';

/** What waits for this user's answer. */
export const pendingRequests = (connections: readonly CrewConnection[]): CrewConnection[] =>
  connections.filter(({ side, state }) => side === 'crew' && state === 'pending');

export const rosterConnections = (connections: readonly CrewConnection[]): CrewConnection[] =>
  connections.filter((connection) => !hasEnded(connection));

/** Whether the invitation still does something for whoever opens it. */
export function inviteIsLive(
  { kind, claimedAt, revokedAt, expiresAt }: CrewInviteRecord,
  now: Date,
): boolean {
  if (revokedAt !== null || (kind === 'crew' && claimedAt !== null)) return false;
  return expiresAt === null || (parseServerTimestamp(expiresAt) ?? 0) > now.getTime();
}
