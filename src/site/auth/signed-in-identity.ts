/*
 * Reads who is signed in straight from the session text in local storage, without a network, and
 * keeps React components in step with it. The hook reads on its first render and again on mount,
 * on focus, on a visibility change and on two events: `storage` for changes made in other pages,
 * `SESSION_EVENT` for those made in this one. Blank or mistyped fields become null, and without a
 * user id there is no identity at all.
 */
import { useEffect, useState } from 'react';
import { asRecord, isFilledText, membersOf, parseJson } from '../../lib/unknown-values.ts';
import { AUTH_STORAGE_KEY } from '../backend/session-storage.ts';
import { onPageVisibilityChange } from '../device/page-hidden.ts';
import { signsOf } from '../records/name-rules.ts';
import { pageLocalStorage, safeLocalTexts } from '../storage/local-storage.ts';

/** Who is signed in on this device, as the stored session tells without asking anybody. */
export interface SignedInIdentity {
  userId: string;
  email: string | null;
  name: string | null;
  avatarUrl: string | null;
  provider: string | null;
}

export const SESSION_EVENT = 'dudariva:session';

/** An expired session counts too: the boat may just be out of reach. */
export function readSignedInIdentity(local = pageLocalStorage()): SignedInIdentity | null {
  const stored = membersOf(parseJson(safeLocalTexts(local).read(AUTH_STORAGE_KEY)));
  // The older form nests the user under `currentSession`; otherwise it lies at the top level.
  const user = membersOf((asRecord(stored.currentSession) ?? stored).user);
  const userId = wordsOrNull(user.id);
  if (!userId) return null;
  const about = membersOf(user.user_metadata);
  return {
    userId,
    email: wordsOrNull(user.email),
    name: wordsOrNull(about.full_name) ?? wordsOrNull(about.name),
    avatarUrl: wordsOrNull(about.avatar_url) ?? wordsOrNull(about.picture),
    provider: wordsOrNull(membersOf(user.app_metadata).provider),
  };
}

/** The last access token of whoever was signed in when the page came. */
export interface LastAccess {
  userId: string;
  accessToken: string;
}

/**
 * Needs both the id and the token, or gives null. The stored end is not looked at, so the token
 * may have expired.
 */
export function readLastAccess(local = pageLocalStorage()): LastAccess | null {
  const stored = membersOf(parseJson(safeLocalTexts(local).read(AUTH_STORAGE_KEY)));
  const [userId, accessToken] = [membersOf(stored.user).id, stored.access_token];
  return isFilledText(userId) && isFilledText(accessToken) ? { userId, accessToken } : null;
}

export function initialsOf({
  name,
  email,
}: Pick<SignedInIdentity, 'name' | 'email'>): string | null {
  // "Ann Bea Cole" gives A and C, from the first and last word. "Dan" has no last word, so its
  // first two signs give DA.
  const words = (name ?? '').trim().split(/\s+/).map(signsOf);
  const [first = [], last = []] = [words[0], words.length > 1 ? words.at(-1) : []];
  const signs = last[0] ? [first[0], last[0]] : first.slice(0, 2);
  if (signs.length > 0) return signs.join('').toUpperCase();
  return (
    email
      ?.split('@')[0]
      ?.match(/[a-z0-9]/i)?.[0]
      .toUpperCase() ?? null
  );
}

/** Tells every screen of this page that somebody has signed in or out. */
export function announceSessionChange(): void {
  // Browsers do not send `storage` to the page that made the change, hence an event of its own.
  // Outside a browser there is no window, and nothing happens.
  if (typeof window !== 'undefined') window.dispatchEvent(new Event(SESSION_EVENT));
}

/** Follows sign-in and sign-out, also in another page of the site. */
export function useSignedInIdentity(): SignedInIdentity | null {
  const [identity, setIdentity] = useState(() => readSignedInIdentity());
  useEffect(() => {
    const read = () => setIdentity((before) => keepIfEqual(before, readSignedInIdentity()));
    const readWhenStored = (event: StorageEvent) => {
      // The key is null when the whole storage was cleared, which takes the session with it.
      if (event.key === AUTH_STORAGE_KEY || event.key === null) read();
    };
    // The session may have changed between the first render and this effect, before anything was
    // listening.
    read();
    window.addEventListener(SESSION_EVENT, read);
    window.addEventListener('storage', readWhenStored);
    window.addEventListener('focus', read);
    const endSight = onPageVisibilityChange(read);
    return () => {
      window.removeEventListener(SESSION_EVENT, read);
      window.removeEventListener('storage', readWhenStored);
      window.removeEventListener('focus', read);
      endSight();
    };
  }, []);
  return identity;
}

/**
 * Returning the earlier object lets React skip a render when a focus or visibility change brought
 * nothing new. Comparing text works because the reader builds its fields in a fixed order.
 */
const keepIfEqual = (before: SignedInIdentity | null, now: SignedInIdentity | null) =>
  JSON.stringify(before) === JSON.stringify(now) ? before : now;

const wordsOrNull = (value: unknown): string | null => (isFilledText(value) ? value : null);
