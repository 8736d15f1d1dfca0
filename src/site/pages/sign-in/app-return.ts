/*
 * Translates between the query of an authentication link and the values the pages work with, and
 * builds the link that opens the installed application. Parsing reduces purpose and origin to
 * known words or null, and the application link is built from those two alone.
 */
import { APP_LINK_SCHEME } from '../../addresses/chart-address.ts';
import type { EmailLinkToken } from '../../auth/auth-operations.ts';

const PURPOSES = ['confirm', 'reset'] as const;
const ORIGINS = ['ios', 'web', 'desktop'] as const;

export interface AuthReturn {
  purpose: (typeof PURPOSES)[number] | null;
  /** Where the account was created. */
  origin: (typeof ORIGINS)[number] | null;
}

export function parseAuthReturn(query: string): AuthReturn {
  const pairs = new URLSearchParams(query);
  // Ignores case and returns the listed spelling: "Web" gives "web", while "android" or a missing
  // parameter gives null.
  const oneOf = <Word extends string>(name: string, words: readonly Word[]): Word | null =>
    words.find((word) => word === pairs.get(name)?.toLowerCase()) ?? null;
  return { purpose: oneOf('purpose', PURPOSES), origin: oneOf('origin', ORIGINS) };
}

/** Opens the installed application. No token and no session travels in the link. */
export function appAuthLink({ purpose, origin }: AuthReturn): string {
  // Spreading a null origin adds nothing, so the parameter is left out instead of being written as
  // "null".
  const query = new URLSearchParams({ purpose: purpose ?? 'confirm', ...(origin && { origin }) });
  return `${APP_LINK_SCHEME}://auth?${query}`;
}

/** The one-time token of an e-mail link. */
export function readEmailLinkToken(query: string): EmailLinkToken | null {
  const pairs = new URLSearchParams(query);
  const tokenHash = pairs.get('token_hash');
  const type = pairs.get('type');
  // Both parts are needed; an empty one counts as missing.
  return tokenHash && type ? { tokenHash, type } : null;
}

/**
 * The result has no leading question mark: "?type=x&a=1" becomes "a=1", and it is empty when
 * nothing else was there.
 */
export function withoutEmailLinkToken(query: string): string {
  const pairs = new URLSearchParams(query);
  pairs.delete('token_hash');
  pairs.delete('type');
  return pairs.toString();
}

export const accountOriginNote = (origin: AuthReturn['origin']): string | null =>
  origin === 'web' || origin === 'desktop'
    ? 'This account was created on the web. The same sign-in works in the app.'
    : null;
