// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, expect, it, vi } from 'vitest';
import type { BackendClient } from '../../backend/backend-client.ts';
import { webPlatform } from '../../storage/platform.ts';
import { WAYPOINT_SLICE } from '../../sync/consent-records.ts';
import { trialDevice } from '../../sync/trial-device.fixture.ts';
import { beginWithdrawal, isWithdrawing } from '../../sync/withdrawal-latch.ts';
import { deleteMyData, requestAccountDeletion } from './deletion-runs.ts';
import { CONSENT_DOMAINS, deleteMaintenancePhotos } from './server-deletion.ts';

afterEach(() => vi.restoreAllMocks());

const GONE = { data: { user: null }, error: { name: 'AuthApiError', code: 'user_not_found' } };
const ENDED = { data: { user: null }, error: { name: 'AuthSessionMissingError' } };
const THERE = { data: { user: { id: 'ann' } }, error: null };
const SILENT = { data: { user: null }, error: { name: 'AuthRetryableFetchError' } };

it.each([
  ['is done', [200, { deleted: true }], SILENT, null],
  ['is refused', [200, { deleted: false }], SILENT, 'server'],
  ['fails', [500, {}], THERE, 'server'],
  ['is done though a gateway gave up', [504, {}], GONE, null],
  ['was done by an earlier try', [401, {}], GONE, null],
  ['is asked by an ended session', [401, {}], ENDED, 'unauthenticated'],
  ['is not heard of, and was not done', null, THERE, 'unreachable'],
  ['is not heard of at all', null, SILENT, 'unknown'],
] as const)('a deletion that %s', async (_, answer, user, reason) => {
  const access = {
    functionsUrl: 'https://b/functions/v1/',
    anonKey: 'k',
    accessToken: async () => 't',
    fetch: async () => {
      if (!answer) throw new TypeError('offline');
      return new Response(JSON.stringify(answer[1]), { status: answer[0] });
    },
  };
  const client = { auth: { getUser: async () => user } } as unknown as BackendClient;
  expect(await requestAccountDeletion(access, client)).toBe(reason);
  expect(await requestAccountDeletion(null, client)).toBe('unconfigured');
});

it('touches nothing else when the backend has deleted nothing, however long that took', async () => {
  const session = { userId: 'ann', accessToken: 't', restUrl: 'https://b/rest/v1/', anonKey: 'k' };
  const answer = { status: 503, ok: false, json: null, text: '' };
  const save = (id: string) =>
    webPlatform.records.put('boat', `ann:${id}`, { userId: 'ann', record: { id } });
  const request = vi.fn(async () => {
    await save(`c${request.mock.calls.length}`);
    return answer;
  });
  const platform = { ...webPlatform, net: { request } };
  await save('b');
  const bucket = vi.fn();
  expect(await deleteMyData(platform, session, { bucket })).toEqual({ kind: 'failed', ending: [] });
  expect(bucket).not.toHaveBeenCalled();
  expect(await platform.records.keys('boat')).toHaveLength(1 + request.mock.calls.length);
});

it.each([
  ['no line', {}, [], ['GET']],
  ['a refusal', { GET: 200, POST: 403, DELETE: 403 }, [], ['GET', 'POST', 'DELETE']],
  [
    'a refusal of what was ended before',
    { GET: 200, POST: 403, DELETE: 403 },
    ['waypoints'],
    ['GET', 'POST', 'DELETE'],
  ],
  ['a line that breaks', { GET: 200 }, ['waypoints', 'routes', 'settings'], ['GET', 'POST']],
] as const)('after %s, takes back only what cannot have been recorded', async (...row) => {
  const [what, answers, ending, methods] = row;
  const asked = new Set<string>();
  const device = trialDevice({
    async request({ url, method }) {
      asked.add(method);
      const kind = /kind=eq\.(\w+)/.exec(url)?.[1];
      const grant = { id: 'g', kind, granted: true, occurred_at: '2027-01-01T00:00:00Z' };
      const status = (answers as Record<string, number>)[method];
      if (!status) throw new Error('no answer');
      return { status, ok: status === 200, json: [grant], text: '' };
    },
  });
  const session = { userId: 'ann', accessToken: 't', restUrl: 'https://b/rest/v1/', anonKey: 'k' };
  if (what.endsWith('before')) await beginWithdrawal(device.kv, WAYPOINT_SLICE.latchKey, 'ann');
  expect(await deleteMyData(device, session, { bucket: vi.fn() })).toEqual({
    kind: 'failed',
    ending,
  });
  expect([...asked]).toEqual(methods);
  const waits = CONSENT_DOMAINS.map(({ slice }) => isWithdrawing(device.kv, slice.latchKey, 'ann'));
  expect((await Promise.all(waits)).filter(Boolean)).toHaveLength(ending.length);
});

it('gives up on photographs that it may see and not remove', async () => {
  const list = async () => [{ name: 'a.jpg', id: '1' }];
  expect(await deleteMaintenancePhotos({ list, remove: async () => 0 }, 'ann')).toBe(false);
});
