import { expect, it, vi } from 'vitest';
import type { AuthBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { authErrorSentence, createAuthOperations } from './auth-operations.ts';

const OFFLINE = 'This device cannot reach ZAVO right now. Please try again once it is back online.';

function operations(answers: Record<string, unknown> = {}, loopback: AuthBridge | null = null) {
  const calls: unknown[] = [];
  const auth = new Proxy(
    {},
    {
      get: (_, name: string) => async (input: unknown) => {
        calls.push([name, input]);
        return { error: answers[name] ?? null };
      },
    },
  );
  const ready = createAuthOperations({
    backend: async () => ({ auth }) as never,
    loopback: () => loopback,
    siteUrl: (path) => `https://site${path}`,
    keepsSession: async () => answers.storage !== 'refused',
  });
  return { ...ready, calls };
}

it.each([
  { error: { message: 'Email not confirmed' }, sentence: 'Email not confirmed' },
  { error: { message: '  ' }, sentence: 'Could not sign in.' },
  { error: 'odd', sentence: 'Could not sign in.' },
  {
    error: { name: 'AuthRetryableFetchError', message: 'Failed to fetch' },
    sentence: `Could not sign in. ${OFFLINE}`,
  },
])('says $sentence', ({ error, sentence }) => {
  expect(authErrorSentence(error, 'Could not sign in.')).toBe(sentence);
});

it('tells closed sign-ups from other refusals', async () => {
  const message = 'Signups not allowed for this instance';
  const signUp = (error: object) => operations({ signUp: error }).signUpWithPassword('', '', '');
  expect(await signUp({ status: 422, message })).toMatch('Sign-ups are not open yet.');
  expect(await signUp({ code: 'signup_disabled' })).toMatch('Sign-ups are not open yet.');
  expect(await signUp({ status: 400, message })).toBe(message);
});

it('says so where a sign-in could not be kept', async () => {
  const { signInWithPassword, signInWithProvider, calls } = operations({ storage: 'refused' });
  expect(await signInWithPassword('', '')).toMatch('Allow site data (cookies)');
  expect(await signInWithProvider('apple')).toMatch('Allow site data (cookies)');
  expect(calls).toEqual([]);
});

it('signs in through the browser beside the desktop application', async () => {
  const loopback = {
    begin: async () => ({ status: 'ok', value: 'http://127.0.0.1:5/auth/callback' }) as const,
    awaitCode: async () => ({ status: 'ok', value: 'code-1' }) as const,
    cancel: vi.fn(async () => ({ status: 'ok', value: null }) as const),
  };
  const { signInWithProvider, calls } = operations({}, loopback);
  expect(await signInWithProvider('apple')).toBeNull();
  expect(calls).toEqual([
    [
      'signInWithOAuth',
      { provider: 'apple', options: { redirectTo: 'http://127.0.0.1:5/auth/callback' } },
    ],
    ['exchangeCodeForSession', 'code-1'],
  ]);
  expect(loopback.cancel).not.toHaveBeenCalled();

  const refused = operations({ signInWithOAuth: { message: 'no such provider' } }, loopback);
  expect(await refused.signInWithProvider('google')).toBe('no such provider');
  expect(loopback.cancel).toHaveBeenCalledOnce();

  const late = operations(
    {},
    {
      ...loopback,
      awaitCode: async () => ({
        status: 'error',
        code: 'SignInFailed',
        message: 'sign-in was not completed in time',
      }),
    },
  );
  expect(await late.signInWithProvider('google')).toBe('sign-in was not completed in time');
});
