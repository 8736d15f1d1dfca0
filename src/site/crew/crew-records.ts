import * as v from 'valibot';
import { finite, orNull, readerOf, record, writtenText } from '../../lib/schema.ts';
import { isFilledText, isRecord } from '../../lib/unknown-values.ts';
import { normaliseName } from '../records/name-rules.ts';
import { parseServerTimestamp } from '../sync/consent-acts.ts';
import { INVITE_KINDS } from './crew-token.ts';

const ANSWERS = ['accepted', 'declined', 'withdrawn'] as const;
export const CREW_STATES = ['pending', ...ANSWERS] as const;
export type CrewState = (typeof CREW_STATES)[number];

/** A skipper records the crew in the logbook; the crew is recorded. */
export const CREW_SIDES = ['skipper', 'crew'] as const;
export type CrewSide = (typeof CREW_SIDES)[number];

export const filledOrNull = (value: unknown): string | null => (isFilledText(value) ? value : null);

/** What another account calls itself: one short line, as it could write a whole page there. */
export const readGivenName = (value: unknown): string | null =>
  normaliseName((filledOrNull(value) ?? '').replace(/\s+/g, ' ')) || null;

const textOrNull = orNull(writtenText);

const CONNECTION = record({
  id: writtenText,
  side: v.picklist(CREW_SIDES),
  counterpartLabel: v.optional(v.pipe(v.unknown(), v.transform(readGivenName)), null),
  state: v.picklist(CREW_STATES),
  connectedAt: writtenText,
  /** When the crew answered, or somebody ended it. */
  respondedAt: textOrNull,
  /** Set by the server alone, once it knows of the yes. */
  acceptedAt: textOrNull,
});

const INVITE = record({
  id: writtenText,
  token: writtenText,
  kind: v.picklist(INVITE_KINDS),
  createdAt: writtenText,
  expiresAt: textOrNull,
  /** When an invitation was used, or a referral link first opened. */
  claimedAt: textOrNull,
  revokedAt: textOrNull,
});

const CONSENT = record({
  id: writtenText,
  connectionId: writtenText,
  granted: v.boolean(),
  occurredAt: finite,
  consentTextVersion: writtenText,
  deviceId: textOrNull,
  state: v.picklist(ANSWERS),
  pushedAt: orNull(finite),
});

/** A link between two accounts, as one of them sees it. Times are texts as the server wrote them. */
export type CrewConnection = v.InferOutput<typeof CONNECTION>;
export const parseCrewConnection = readerOf(CONNECTION);

/** An invitation or referral link that this account made. */
export type CrewInviteRecord = v.InferOutput<typeof INVITE>;
export const parseCrewInvite = readerOf(INVITE);

/** An answer given on this device, which the server may not know yet. */
export type CrewConsentEvent = v.InferOutput<typeof CONSENT>;
export const parseCrewConsent = readerOf(CONSENT);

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
