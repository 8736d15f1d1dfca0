import { useEffect, useState } from 'react';
import { AUTH_STORAGE_KEY } from '../backend/session-storage.ts';
import { onPageVisibilityChange } from '../device/page-hidden.ts';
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
  const stored = parseRecord(safeLocalTexts(local).read(AUTH_STORAGE_KEY));
  const session = asRecord(stored?.currentSession) ?? stored;
  const user = asRecord(session?.user);
  const userId = filledText(user?.id);
  if (!user || !userId) return null;
  const about = asRecord(user.user_metadata) ?? {};
  return {
    userId,
    email: filledText(user.email),
    name: filledText(about.full_name) ?? filledText(about.name),
    avatarUrl: filledText(about.avatar_url) ?? filledText(about.picture),
    provider: filledText(asRecord(user.app_metadata)?.provider),
  };
}

export function initialsOf({
  name,
  email,
}: Pick<SignedInIdentity, 'name' | 'email'>): string | null {
  const words = (name ?? '').trim().split(/\s+/);
  const [first = '', last = ''] = [words[0], words.length > 1 ? words.at(-1) : ''];
  if (first) return (last ? first.charAt(0) + last.charAt(0) : first.slice(0, 2)).toUpperCase();
  return (
    email
      ?.split('@')[0]
      ?.match(/[a-z0-9]/i)?.[0]
      .toUpperCase() ?? null
  );
}

/** Tells every screen of this page that somebody has signed in or out. */
export function announceSessionChange(): void {
  if (typeof window !== 'undefined') window.dispatchEvent(new Event(SESSION_EVENT));
}

/** Follows sign-in and sign-out, also in another page of the site. */
export function useSignedInIdentity(): SignedInIdentity | null {
  const [identity, setIdentity] = useState(() => readSignedInIdentity());
  useEffect(() => {
    const read = () => setIdentity((before) => keepIfEqual(before, readSignedInIdentity()));
    const readWhenStored = (event: StorageEvent) => {
      if (event.key === AUTH_STORAGE_KEY || event.key === null) read();
    };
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

const keepIfEqual = (before: SignedInIdentity | null, now: SignedInIdentity | null) =>
  JSON.stringify(before) === JSON.stringify(now) ? before : now;

type Fields = Record<string, unknown>;

const asRecord = (value: unknown): Fields | null =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : null;

const filledText = (value: unknown): string | null =>
  typeof value === 'string' && value.trim() ? value : null;

function parseRecord(text: string | null): Fields | null {
  try {
    return text === null ? null : asRecord(JSON.parse(text));
  } catch {
    return null;
  }
}
