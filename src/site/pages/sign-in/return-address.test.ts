/*
 * Pins down how the address of a returning visitor is read: which provider error it carries, and
 * which link into the application follows from it.
 */
import { describe, expect, it } from 'vitest';
import { appAuthLink, parseAuthReturn } from './app-return.ts';
import { parseProviderError } from './provider-error.ts';

// A relative address gives null because it cannot be parsed without a base. The last row shows the
// order of precedence: an unknown error_code yields "other" before the description's wording is
// looked at.
it.each([
  ['https://s/auth/callback?code=1', null],
  ['/auth/callback?error=x', null],
  ['https://s/a?error=access_denied', { code: 'access_denied', description: null }],
  [
    'https://s/a?error=access_denied&error_code=otp_expired',
    { code: 'otp_expired', description: null },
  ],
  ['https://s/a?error=access_denied&error_code=new', { code: 'other', description: null }],
  ['https://s/a#error=x&error_description=+No+luck+', { code: 'other', description: 'No luck' }],
  ['https://s/a?error_code=user_banned', { code: 'user_banned', description: null }],
  [
    'https://s/a?error=x&error_description=Sign+ups+are+disabled',
    { code: 'signup_disabled', description: 'Sign ups are disabled' },
  ],
  [
    'https://s/a?error_code=odd&error_description=Signups+not+allowed',
    { code: 'other', description: 'Signups not allowed' },
  ],
])('reads the provider error of %s', (url, error) => {
  expect(parseProviderError(url)).toEqual(error);
});

describe('the link into the application', () => {
  // In the second row the unknown purpose falls back to confirm, and both the unknown origin and
  // the token are dropped.
  it.each([
    ['?purpose=RESET&origin=Web', 'dudariva://auth?purpose=reset&origin=web'],
    ['?purpose=other&origin=android&token_hash=secret', 'dudariva://auth?purpose=confirm'],
  ])('of %s carries no credential', (query, link) => {
    expect(appAuthLink(parseAuthReturn(query))).toBe(link);
  });
});
