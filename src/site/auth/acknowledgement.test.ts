// @vitest-environment happy-dom
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { durablePrefs } from '../storage/durable-prefs.ts';
import { readAcknowledgement, recordAcknowledgement } from './acknowledgement.ts';
import type { SessionReach } from './session-reach.ts';

type Row = { non_solas_acknowledged_at: string | null };

/** The table of the backend, its network, and how much of it the stored session reaches. */
const world = vi.hoisted(() => ({
  reach: 'live',
  row: null as Row | null,
  network: 'up' as 'up' | 'down' | 'silent' | 'refusing' | 'forgetful',
}));

async function answer(_: unknown, { method, body, signal }: RequestInit = {}): Promise<Response> {
  if (world.network === 'down') throw new TypeError('Failed to fetch');
  if (world.network === 'silent') {
    return new Promise((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
  }
  if (world.network === 'refusing') return Response.json({ message: '' }, { status: 500 });
  if (world.network === 'forgetful' && method === 'POST')
    return Response.json({ code: '23503', message: 'violates foreign key' }, { status: 409 });
  if (method === 'POST') world.row = JSON.parse(String(body)) as Row;
  return Response.json(world.row ? [world.row] : []);
}

vi.mock('./session-reach.ts', () => ({
  SESSION_REFRESH_WAIT_MS: 20,
  readSessionReach: async () => ({ kind: world.reach }) as SessionReach,
}));
vi.mock('./backend-access.ts', () => {
  let client: SupabaseClient | undefined;
  return {
    loadBackend: async () => {
      client ??= createClient('https://backend.example', 'key', { global: { fetch: answer } });
      return client;
    },
  };
});

beforeEach(() => {
  Object.assign(world, { reach: 'live', row: null, network: 'up' });
  durablePrefs.remove('dudariva.non-solas-ack');
});
afterEach(() => durablePrefs.flush());

it('opens the chart at sea right after the acknowledgement, for that person only', async () => {
  expect(await readAcknowledgement('ann')).toBe(false);
  expect(await recordAcknowledgement('ann', null)).toBeNull();
  world.reach = 'unreachable';
  expect(await readAcknowledgement('ann')).toBe(true);
  expect(await readAcknowledgement('dan')).toBeNull();
});

it('believes the backend over the copy, and the copy when the backend gives no answer', async () => {
  await recordAcknowledgement('ann', null);
  for (const network of ['refusing', 'down', 'silent'] as const) {
    world.network = network;
    expect(await readAcknowledgement('ann'), network).toBe(true);
  }
  world.network = 'up';
  world.row = { non_solas_acknowledged_at: null };
  expect(await readAcknowledgement('ann')).toBe(false);
  world.reach = 'unreachable';
  expect(await readAcknowledgement('ann')).toBeNull();
});

it('keeps no copy of an acknowledgement that could not be recorded, and says why', async () => {
  const unreachable = expect.stringContaining('this device cannot reach ZAVO');
  world.network = 'refusing';
  expect(await recordAcknowledgement('ann', null)).toBe(
    'Could not record your acknowledgement. Please try again.',
  );
  world.network = 'forgetful';
  expect(await recordAcknowledgement('ann', null)).toMatch(/^This account no longer exists/);
  world.network = 'down';
  expect(await recordAcknowledgement('ann', null)).toEqual(unreachable);
  world.reach = 'unreachable';
  expect(await recordAcknowledgement('ann', null)).toEqual(unreachable);
  expect(await readAcknowledgement('ann')).toBeNull();
});
