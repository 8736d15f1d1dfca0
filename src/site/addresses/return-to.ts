import { membersOf, parseJson, textOrNull } from '../../lib/unknown-values.ts';

/** The way back to where a person was before signing in: always a path on this site. */

const RETURN_KEY = 'returnTo';
const STORAGE_KEY = 'zavo.mirl.returnTo';
const LETTER_KEY = 'zavo.mirl.returnTo.letter';
const LETTER_LIFE_MS = 24 * 3_600_000;

export function withReturnTo(path: string, returnTo: string | null | undefined): string {
  const checked = checkReturnPath(returnTo);
  return checked ? `${path}?${new URLSearchParams({ [RETURN_KEY]: checked })}` : path;
}

export const signInPathWithReturn = (returnTo: string | null | undefined): string =>
  withReturnTo('/signin', returnTo);

export const readReturnTo = (query: string): string | null =>
  checkReturnPath(new URLSearchParams(query).get(RETURN_KEY));

/** Keeps the return path, or none, while this tab is away at a sign-in provider. */
export function rememberReturnTo(returnTo: string | null | undefined): void {
  // Whoever takes this road, or leaves, is done with an earlier sign-up.
  keepReturnToForLetter(null);
  const checked = checkReturnPath(returnTo);
  try {
    if (checked) sessionStorage.setItem(STORAGE_KEY, checked);
    else sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // Without the tab's storage a person lands on the account page after signing in.
  }
}

export function readRememberedReturnTo(): string | null {
  try {
    return checkReturnPath(sessionStorage.getItem(STORAGE_KEY));
  } catch {
    return null;
  }
}

/** The same until the letter of a sign-up is opened, which happens in a new tab. */
export function keepReturnToForLetter(returnTo: string | null | undefined): void {
  const path = checkReturnPath(returnTo);
  try {
    if (path) localStorage.setItem(LETTER_KEY, JSON.stringify({ path, keptAt: Date.now() }));
    else localStorage.removeItem(LETTER_KEY);
  } catch {
    // As above.
  }
}

export function readReturnToOfLetter(): string | null {
  try {
    const { path, keptAt } = membersOf(parseJson(localStorage.getItem(LETTER_KEY)));
    const isDue = Math.abs(Date.now() - Number(keptAt)) < LETTER_LIFE_MS;
    return isDue ? checkReturnPath(textOrNull(path)) : null;
  } catch {
    return null;
  }
}

/**
 * The path when it surely stays on this site, else null. Browsers read "\" as "/" and skip control
 * characters, and "/.//host" becomes "//host", so the resolved address is looked at too.
 */
export function checkReturnPath(path: string | null | undefined): string | null {
  if (!path?.startsWith('/') || path.startsWith('//') || /[\\\p{Cc}]/u.test(path)) return null;
  const site = 'https://site.invalid';
  if (!URL.canParse(path, site)) return null;
  const resolved = new URL(path, site);
  return resolved.origin === site && !resolved.pathname.startsWith('//') ? path : null;
}
