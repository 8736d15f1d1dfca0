import { expect, it } from 'vitest';
import { probeDesktopPresence } from './desktop-presence.ts';

const answering =
  (body: unknown, status = 200) =>
  async () =>
    new Response(JSON.stringify(body), { status });

it.each([
  [{ app: 'dudariva', version: '1.2.3' }, 200, { version: '1.2.3' }],
  [{ app: 'another', version: '1.2.3' }, 200, null],
  [{ app: 'dudariva', version: '' }, 200, null],
  [['dudariva'], 200, null],
  [{ app: 'dudariva', version: '1.2.3' }, 404, null],
])('%o with status %s is %o', async (body, status, presence) => {
  expect(await probeDesktopPresence(answering(body, status))).toEqual(presence);
});

it('does not wait for whoever never answers', async () => {
  const silent: typeof fetch = (_address, init) =>
    new Promise((_resolve, reject) => {
      init?.signal?.addEventListener('abort', () => reject(new Error('aborted')));
    });
  expect(await probeDesktopPresence(silent, 5)).toBeNull();
});
