/*
 * Drives ProviderSignIn through its page handlers with a stubbed shell, while openLoopback starts
 * a real local server that fetch calls in the browser's place. A sign-in runs as begin, which
 * gives the address, then a pending await-code, then a request to that address that settles it.
 * The remaining cases check the time limit, the explanation and readCallback without such a round
 * trip.
 */
import { expect, it, vi } from 'vitest';
import type { Sender, Shell } from '../../shell/shell.ts';
import { openLoopback, readCallback } from './oauth-loopback.ts';
import { ProviderSignIn } from './sign-in.ts';

function started() {
  const window = {
    destroyed: false,
    minimised: true,
    restore: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
  };
  const comeToFront = vi.fn();
  // The answer has to be a promise, since explainOAuthIsNotSupported hangs a catch on it.
  const ask = vi.fn(() => ({ answer: Promise.resolve(0), close() {} }));
  const signIn = new ProviderSignIn({
    windows: [window],
    application: { comeToFront },
    dialogs: { ask },
  } as unknown as Shell);
  // Flattens a handler's result into one value to compare: the plain value on success, "code:
  // message" on failure.
  const request = async (action: 'begin' | 'await-code' | 'cancel') => {
    const sender = {} as Sender;
    const answer = await signIn.handlers[`zavo:auth:${action}`](sender);
    return answer.status === 'ok' ? answer.value : `${answer.code}: ${answer.message}`;
  };
  return { signIn, request, window, comeToFront, ask };
}

it('brings the code from the browser to the page, and the window to the front', async () => {
  const { request, window, comeToFront, signIn } = started();
  const address = await request('begin');
  expect(address).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/auth\/callback\?state=[\da-f]{32}$/);
  // Not awaited here: it settles after the callback request further down, so waiting now would
  // block the test.
  const code = request('await-code');
  const { origin, pathname } = new URL(String(address));
  // Another path, an empty code, a missing state and a wrong state each get 404 and leave the
  // sign-in waiting, as the real code still arrives afterwards.
  for (const stranger of [
    `${origin}/favicon.ico`,
    `${address}&code=`,
    `${origin}${pathname}?code=theirs`,
    `${origin}${pathname}?state=guessed&error_description=no`,
  ])
    expect((await fetch(stranger)).status, stranger).toBe(404);
  const done = await fetch(`${address}&code=abc`);
  expect(await done.text()).toContain(
    'Signed in. You can close this window and return to DUDAriva.',
  );
  expect(await code).toBe('abc');
  expect(window.restore).toHaveBeenCalled();
  expect(comeToFront).toHaveBeenCalled();
  expect(signIn.live).toBe(false);
  // The server is gone after one code, so the connection itself fails instead of answering 404.
  await expect(fetch(`${address}&code=def`)).rejects.toThrow();
  expect(await request('await-code')).toBe('NoSignInInProgress: no sign-in was started');
});

it('tells the page what the provider said, and the browser only that it failed', async () => {
  const { request } = started();
  const address = await request('begin');
  const code = request('await-code');
  const words = '<script>alert(1)</script>';
  const shown = await fetch(`${address}&error=no&error_description=${encodeURIComponent(words)}`);
  expect(shown.status).toBe(200);
  expect(await shown.text()).not.toContain('alert');
  expect(await code).toBe(`SignInFailed: ${words}`);
});

it('ends a waiting sign-in for a newer one, which goes on', async () => {
  const { request } = started();
  await request('begin');
  const first = request('await-code');
  const address = await request('begin');
  // The second begin cancels the first loopback, which rejects the promise that the first
  // await-code is waiting on.
  expect(await first).toBe('SignInFailed: sign-in cancelled');
  const second = request('await-code');
  await fetch(`${address}&code=abc`);
  expect(await second).toBe('abc');
  // Cancelling with nothing live is no error.
  expect(await request('cancel')).toBeNull();
});

it('gives up on a browser that never comes back', async () => {
  const loopback = await openLoopback(null, 1);
  await expect(loopback.result).rejects.toThrow('sign-in was not completed in time');
});

it('explains once that a provider can’t come back on its own', () => {
  const { signIn, ask } = started();
  signIn.explainOAuthIsNotSupported();
  signIn.explainOAuthIsNotSupported();
  expect(ask).toHaveBeenCalledTimes(1);
});

it.each([
  ['/auth/callback?error=access_denied', { kind: 'error', message: 'access_denied' }],
  ['/auth/callback?error=', { kind: 'error', message: '' }],
  ['/auth/callback?code=abc&state=s1', { kind: 'code', code: 'abc' }],
  ['/auth/callback?code=abc', { kind: 'ignore' }],
  ['/auth/callback/?code=abc&state=s1', { kind: 'ignore' }],
  ['//[', { kind: 'ignore' }],
])('reads %s', (target, verdict) => {
  // Rows with an error are read with no expected state, the others with s1. That is why a code
  // without a state is ignored, as are a trailing slash and a target that is no URL.
  expect(readCallback(target, target.includes('error') ? null : 's1')).toMatchObject(verdict);
});
