import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createMirlClient } from '../backend/backend-client.ts';
import { createMirroredStorage } from '../backend/session-storage.ts';
import { createIdbKeyValue } from '../storage/idb-key-value.ts';
import { SessionReader } from './session-reach.ts';

vi.stubGlobal('WebSocket', class {});
beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2027-05-01T12:00:00Z') });
});
afterEach(() => vi.useRealTimers());

it('finds the account server again as soon as it answers, not when its client asks next', async () => {
  const session = { access_token: 'a', refresh_token: 'r', expires_in: 3600, token_type: 'bearer' };
  const user = { id: 'ann' };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let isDown = true;
  vi.stubGlobal('fetch', async () =>
    isDown ? new Response('', { status: 503 }) : Response.json({ ...session, user }),
  );
  const kept = new Map([['dudariva.auth', JSON.stringify({ ...session, expires_at: 1, user })]]);
  const local = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  const storage = createMirroredStorage(local, createIdbKeyValue(undefined));
  const client = createMirlClient('https://b.example', 'h.e30.s', storage);
  const reader = new SessionReader({
    configured: true,
    backend: async () => client,
    storage,
    now: Date.now,
    isOffline: () => false,
    whenOnline: () => {},
  });
  const read = async (seconds: number) => {
    const reading = reader.read({ fresh: true });
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return (await reading).kind;
  };
  expect(await read(31)).toBe('unreachable');
  isDown = false;
  expect(await read(1)).toBe('live');
});
