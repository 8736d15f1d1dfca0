/*
 * Feeds stored session values and names through the readers and compares what comes out, using a
 * storage stub that returns the same text for whatever key is asked.
 */
import { describe, expect, it } from 'vitest';
import { initialsOf, readSignedInIdentity } from './signed-in-identity.ts';

const read = (stored: unknown) =>
  readSignedInIdentity({ getItem: () => JSON.stringify(stored) } as unknown as Storage);

describe('the signed-in identity', () => {
  // The blank `full_name` must give way to `name`, and `picture` stands in for the absent
  // `avatar_url`.
  const user = {
    id: 'u',
    email: 'ann@example.com',
    user_metadata: { full_name: ' ', name: 'Ann', picture: 'https://p/a.png' },
    app_metadata: { provider: 'google' },
  };
  const ann = {
    userId: 'u',
    email: 'ann@example.com',
    name: 'Ann',
    avatarUrl: 'https://p/a.png',
    provider: 'google',
  };

  it.each([
    ['a session', { user, expires_at: 1 }, ann],
    ['the older form', { currentSession: { user } }, ann],
    ['a list', [{ user }], null],
    ['a blank id', { user: { ...user, id: ' ' } }, null],
    ['nothing', null, null],
  ])('of %s', (_, stored, identity) => {
    expect(read(stored)).toEqual(identity);
  });
});

// The flag must stay whole as one sign though it spans several code units, and `_` is passed over
// for `x`.
it.each([
  ['Ann Bea Cole', null, 'AC'],
  ['Dan', null, 'DA'],
  ['Ida 🇳🇴', null, 'I🇳🇴'],
  ['  ', '_x1@example.com', 'X'],
  [null, '@example.com', null],
  [null, null, null],
])('the initials of %s, %s are %s', (name, email, initials) => {
  expect(initialsOf({ name, email })).toBe(initials);
});
