import { membersOf, parseJson } from '../../lib/unknown-values.ts';
import { durablePrefs } from '../storage/durable-prefs.ts';
import { loadBackend } from './backend-access.ts';
import { readSessionReach, SESSION_REFRESH_WAIT_MS } from './session-reach.ts';

/** On this device: who is known to have acknowledged that the chart is not for navigation. */
const LOCAL_KEY = 'dudariva.non-solas-ack';

/** A harbour's network may take a request and never answer it. */
const ANSWER_WAIT_MS = 20_000;
/** The database's code for a row whose account it doesn't have. */
const NO_SUCH_ACCOUNT = '23503';
/** The status of a request that got no answer. */
const NO_ANSWER = 0;

/** The account was deleted, as its acknowledgement has just shown. */
export const ACCOUNT_GONE_EVENT = 'dudariva:account-gone';

const WORDS = {
  notAvailable: 'Sign-in is not available on this deployment yet.',
  unreachable:
    'Could not record your acknowledgement — this device cannot reach ZAVO right now. Please try again once it is back online.',
  failed: 'Could not record your acknowledgement. Please try again.',
  gone: 'This account no longer exists: it was deleted, perhaps on another device. Sign out to go on with another one.',
} as const;

/** Null when it cannot be known now. */
export async function readAcknowledgement(userId: string): Promise<boolean | null> {
  const reach = await readSessionReach();
  if (reach.kind === 'none') return null;
  const copy = await readLocalCopy(userId);
  const backend = reach.kind === 'live' ? await loadBackend().catch(() => null) : null;
  if (!backend) return copy;
  // Whoever is known here already does not wait long for their chart.
  const waitMs = copy ? SESSION_REFRESH_WAIT_MS : ANSWER_WAIT_MS;
  const { data, error } = await backend
    .from('profiles')
    .select('non_solas_acknowledged_at')
    .eq('id', userId)
    .retry(!copy)
    .abortSignal(AbortSignal.timeout(waitMs))
    .maybeSingle();
  if (error) return copy;
  const acknowledged = Boolean(data?.non_solas_acknowledged_at);
  if (acknowledged) writeLocalCopy(userId);
  else await forgetAcknowledgement();
  return acknowledged;
}

/** Answers the sentence to show, or null when the acknowledgement is on record. */
export async function recordAcknowledgement(
  userId: string,
  email: string | null,
): Promise<string | null> {
  const backend = await loadBackend().catch(() => undefined);
  if (backend === null) return WORDS.notAvailable;
  const reach = await readSessionReach({ fresh: true });
  if (reach.kind !== 'live' || !backend) return WORDS.unreachable;
  const now = new Date().toISOString();
  const { error, status } = await backend
    .from('profiles')
    .upsert({
      id: userId,
      ...(email ? { email } : {}),
      non_solas_acknowledged_at: now,
      terms_accepted_at: now,
      privacy_accepted_at: now,
    })
    .abortSignal(AbortSignal.timeout(ANSWER_WAIT_MS));
  if (status === NO_ANSWER) return WORDS.unreachable;
  // The row belongs to an account that the service doesn't have any more.
  if (error?.code === NO_SUCH_ACCOUNT) {
    window.dispatchEvent(new Event(ACCOUNT_GONE_EVENT));
    return WORDS.gone;
  }
  if (error) return error.message || WORDS.failed;
  // The next start may be at sea, where only this copy opens the chart.
  writeLocalCopy(userId);
  return null;
}

export function forgetAcknowledgement(): Promise<void> {
  durablePrefs.remove(LOCAL_KEY);
  return durablePrefs.flush();
}

/** Whether the account is still at home on this device: a sign-out takes its acknowledgement along. */
export const isStillHere = (userId: string): boolean =>
  membersOf(parseJson(durablePrefs.read(LOCAL_KEY))).userId === userId;

const writeLocalCopy = (userId: string) =>
  durablePrefs.write(LOCAL_KEY, JSON.stringify({ userId }));

/** Only a yes is kept, so that a missing copy means that nothing is known. */
async function readLocalCopy(userId: string): Promise<true | null> {
  const copy = await durablePrefs.readDurable(LOCAL_KEY).catch(() => null);
  return membersOf(parseJson(copy)).userId === userId || null;
}
