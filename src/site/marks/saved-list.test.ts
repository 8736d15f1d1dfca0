// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createValueStore } from '../../lib/value-store.ts';
import type { AccountList } from '../records/account-list.ts';
import { newRecord, type SyncedRecord } from '../records/synced-record.ts';
import type { ConsentStatus } from '../sync/consent-records.ts';
import type { SyncOutcome } from '../sync/record-sync.ts';
import { SavedList } from './saved-list.ts';

const writer = { now: 1, deviceId: 'here' };
const sent = (rev: number | null): SyncedRecord => ({ ...newRecord('a', writer), syncedRev: rev });
const DONE: SyncOutcome = { ok: true, pulled: 0, applied: 0, skipped: 0, pushed: 0, conflicts: [] };

function listOf(record: SyncedRecord, status: ConsentStatus) {
  const list = createValueStore<AccountList<SyncedRecord> | null>(null);
  const run = vi.fn(async () => DONE);
  const consent = vi.fn(async () => ({ status, withdrawalPending: false }));
  const news = vi.fn(async () => ({ toTake: false, toSend: true }));
  const saved = new SavedList<SyncedRecord>({
    userId: 'ann',
    live: { ...list, want: () => list.set({ state: 'read', records: [record] }) },
    visible: (records) => records,
    account: {
      session: async () => ({ ok: true }),
      consent,
      news,
      run,
    },
  });
  return { saved, run, consent, news, end: saved.start() };
}

it.each<[string, SyncedRecord, ConsentStatus, number]>([
  ['waits while sync is on', sent(null), 'on', 1],
  ['waits for nothing while sync is off', sent(null), 'off', 0],
  [
    'may wait without a line, if the account has had it before',
    { ...sent(1), rev: 2 },
    'unreadable',
    1,
  ],
  ['waits for nothing without a line, if the account never had any', sent(null), 'unreadable', 0],
])('a change %s', async (_, record, status, count) => {
  const { saved, end } = listOf(record, status);
  saved.share();
  await vi.waitFor(() => expect(saved.get().syncState).toBe(status));
  expect(saved.get().unsyncedCount).toBe(count);
  end();
});

it('asks the account at first, when the line comes or goes and after each edit, without a panel', async () => {
  const { saved, run, end } = listOf(sent(1), 'on');
  saved.want();
  window.dispatchEvent(new Event('online'));
  expect(run).not.toHaveBeenCalled();
  saved.share();
  saved.share();
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(1));
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(3));
  await saved.change(async () => ({ ok: true, record: { id: 'a' } }));
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(4));
  window.dispatchEvent(new Event('offline'));
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(5));

  // Only the line to the shore was gone: the browser noticed nothing.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  run.mockResolvedValueOnce({ ...DONE, ok: false });
  await saved.sync();
  expect(saved.get().syncState).toBe('failed');
  await vi.runAllTimersAsync();
  expect(saved.get().syncState).toBe('on');
  vi.useRealTimers();
  end();
});

it.each(['on', 'off'] as const)(
  'a sync that was "%s" is told as it is now once somebody looks',
  async (before) => {
    const { saved, run, consent, news, end } = listOf(sent(1), before);
    news.mockResolvedValue({ toTake: false, toSend: false });
    saved.share();
    await vi.waitFor(() => expect(saved.get().syncState).toBe(before));
    const told: string[] = [];
    saved.subscribe(() => told.push(saved.get().syncState));
    await saved.look();
    consent.mockResolvedValueOnce({ status: 'unreadable', withdrawalPending: false });
    await saved.look();
    expect(told).toEqual([]);
    const now = before === 'on' ? 'off' : 'on';
    consent.mockResolvedValue({ status: now, withdrawalPending: false });
    run.mockClear();
    await saved.look();
    expect([saved.get().syncState, run.mock.calls.length]).toEqual([now, now === 'on' ? 1 : 0]);
    end();
  },
);

it.each([
  { status: 'on', toTake: false, toSend: true, asks: true },
  { status: 'off', toTake: false, toSend: true, asks: false },
  { status: 'off', toTake: true, toSend: false, asks: true },
  { status: 'on', toTake: false, toSend: false, asks: false },
] as const)('looks for news every minute: $toTake, $toSend', async ({ status, asks, ...found }) => {
  vi.useFakeTimers();
  const { saved, consent, news, end } = listOf(sent(1), status);
  news.mockResolvedValue(found);
  saved.share();
  await vi.advanceTimersByTimeAsync(59_000);
  expect(consent).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(news).toHaveBeenCalledTimes(1);
  expect(consent).toHaveBeenCalledTimes(asks ? 2 : 1);
  end();
  await vi.advanceTimersByTimeAsync(120_000);
  expect(news).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});
