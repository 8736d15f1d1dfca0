import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { clampedOccurredAt, toIsoTimestamp } from '../sync/consent-acts.ts';
import { CONSENT_TEXT_VERSION, CONSENT_WIRE_NAME } from './crew-consent-words.ts';
import { type CrewConsentEvent, type CrewSide, hasEnded } from './crew-records.ts';
import { CrewStore } from './crew-store.ts';

type Answer = CrewConsentEvent['state'];

const GIVEN_BY: Readonly<Record<Answer, readonly CrewSide[]>> = {
  accepted: ['crew'],
  declined: ['crew'],
  withdrawn: ['crew', 'skipper'],
};

/**
 * Keeps an answer to a crew request, or the end of a link, on this device; the next sync tells the
 * server. Answers why it was refused, having written nothing, or null.
 */
export async function recordCrewAnswer(
  platform: Pick<HostPlatform, 'kv' | 'records'>,
  userId: string,
  connectionId: string,
  state: Answer,
  now: number,
): Promise<'not-found' | 'not-yours' | 'already-ended' | null> {
  const store = new CrewStore(platform);
  const connection = await store.getConnection(userId, connectionId);
  if (!connection) return 'not-found';
  if (!GIVEN_BY[state].includes(connection.side)) return 'not-yours';
  if (hasEnded(connection)) return 'already-ended';
  const earlier = await store.listConsentEventsFor(userId, connectionId);
  const acts = earlier.map(({ consentTextVersion: textVersion, ...event }) => ({
    ...event,
    kind: CONSENT_WIRE_NAME,
    textVersion,
  }));
  const occurredAt = clampedOccurredAt(now, acts);
  const granted = state === 'accepted';
  // The answer first: should the device go dark now, the next sync brings the connection along.
  await store.putConsentEvent(userId, {
    id: mintRowId(),
    connectionId,
    granted,
    occurredAt,
    state,
    pushedAt: null,
    consentTextVersion: CONSENT_TEXT_VERSION,
    deviceId: await readDeviceId(platform.kv),
  });
  await store.changeConnection(userId, connectionId, (latest) => ({
    ...latest,
    state,
    respondedAt: toIsoTimestamp(occurredAt),
    acceptedAt: granted ? latest.acceptedAt : null,
  }));
  return null;
}
