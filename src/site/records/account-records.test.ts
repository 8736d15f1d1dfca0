/*
 * Tests the records of accounts against an in-memory IndexedDB, which this import installs as the
 * global one. The first group checks that accounts stay apart and that edits don't overwrite each
 * other. The second follows a watched list through writes of this page, writes of another tab and
 * a failing disk. The tests share one database, so it is cleared before each.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { isRecord } from '../../lib/unknown-values.ts';
import { webRecords } from '../storage/browser-database.ts';
import { webPlatform } from '../storage/platform.ts';
import type { AccountList } from './account-list.ts';
import { accountRecords } from './account-records.ts';
import { refused } from './action-result.ts';

type Mark = { id: string; name: string };

const parseMark = (value: unknown): Mark | null =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string'
    ? { id: value.id, name: value.name }
    : null;

const marks = accountRecords('waypoint', parseMark)(webPlatform);
const rename = (name: string) => (mark: Mark) => ({ ok: true as const, record: { ...mark, name } });

beforeEach(() => webRecords.clear('waypoint'));

describe('records of accounts on one device', () => {
  it('stay apart, also when one account is forgotten', async () => {
    await marks.putMany('ann', [
      { id: 'b', name: 'Bell' },
      { id: 'a', name: 'Anchorage' },
    ]);
    // 'anna' begins with 'ann', so this record would show up if accounts were told apart by a bare
    // prefix.
    await marks.put('anna', { id: 'a', name: 'Elsewhere' });
    // Put in past `marks`, with a record that parseMark refuses. The list leaves it out, yet
    // clearing the account must still delete it.
    await webRecords.put('waypoint', 'ann:c', { userId: 'ann', record: 'left by an old release' });

    expect(await marks.list('ann')).toEqual([
      { id: 'a', name: 'Anchorage' },
      { id: 'b', name: 'Bell' },
    ]);
    expect(await marks.get('ben', 'a')).toBeNull();

    await marks.clearAccount('ann');
    expect(await webRecords.getAll('waypoint')).toEqual([
      { userId: 'anna', record: { id: 'a', name: 'Elsewhere' } },
    ]);
  });

  it('are edited in one step, and left alone by a refusal', async () => {
    await marks.put('ann', { id: 'a', name: '' });
    const addLetter = (mark: Mark) => rename(`${mark.name}x`)(mark);
    // All ten edits start at once. If reading and writing were separate steps, some would start
    // from the same name and letters would be lost.
    await Promise.all(Array.from({ length: 10 }, () => marks.edit('ann', 'a', addLetter)));
    expect(await marks.get('ann', 'a')).toEqual({ id: 'a', name: 'x'.repeat(10) });

    const full = refused({ kind: 'full' });
    expect(await marks.edit('ann', 'a', () => full)).toEqual(full);
    expect(await marks.edit('ann', 'z', rename('New'))).toEqual(refused({ kind: 'not-found' }));
    expect(await marks.list('ann')).toEqual([{ id: 'a', name: 'x'.repeat(10) }]);
  });
});

describe('a watched list', () => {
  const lists: AccountList<Mark>[] = [];
  const names = () => lists.at(-1)?.records.map((mark) => mark.name);
  const ends: (() => void)[] = [];
  const watch = (userId: string) => {
    const end = marks.watch(userId, (list) => lists.push(list));
    ends.push(end);
    return end;
  };

  afterEach(() => {
    // Splicing empties the array while it ends the watchers, so none is ended again after the next
    // test.
    for (const end of ends.splice(0)) end();
    lists.length = 0;
  });

  it('shows what this page wrote as soon as the write has answered', async () => {
    watch('ann');
    await marks.put('ann', { id: 'b', name: 'Bell' });
    // Checked without waiting: the put must not answer before the list has been told.
    expect(names()).toEqual(['Bell']);
    await marks.put('ann', { id: 'a', name: 'Anchorage' });
    await marks.put('ben', { id: 'c', name: "Ben's" });
    await marks.edit('ann', 'b', rename('Bell buoy'));
    expect(names()).toEqual(['Anchorage', 'Bell buoy']);
    await marks.remove('ann', 'a');
    expect(names()).toEqual(['Bell buoy']);
    await marks.clearAccount('ann');
    expect(lists.at(-1)).toEqual({ state: 'read', records: [] });
  });

  it('follows the other tabs, and tells nothing once it is ended', async () => {
    // A fresh copy of the module shares no memory with the first, so its change has to arrive as
    // one from another tab would.
    vi.resetModules();
    const otherTab = await import('./account-records.ts');
    const theirs = otherTab.accountRecords('waypoint', parseMark)(webPlatform);
    const end = watch('ann');
    await theirs.put('ann', { id: 'a', name: 'From the other tab' });
    await vi.waitFor(() => expect(names()).toEqual(['From the other tab']));

    const writing = marks.put('ann', { id: 'a', name: 'Too late' });
    // Ended while the write is still under way; the read that follows it must tell nothing.
    end();
    await writing;
    expect(names()).toEqual(['From the other tab']);
  });

  it('keeps what it had when the device can no longer read, and goes on once it can', async () => {
    // Only these two are faked, so the database's other scheduling goes on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    watch('ann');
    await marks.put('ann', { id: 'a', name: 'Anchorage' });
    // After its first full read the list fetches single changes with `get`, so this failure hits
    // the read of 'b', not its write.
    const failure = vi.spyOn(webRecords, 'get').mockRejectedValue(new Error('disk'));
    await marks.put('ann', { id: 'b', name: 'Bell' });
    expect(lists.at(-1)).toMatchObject({ state: 'failed', records: [{ name: 'Anchorage' }] });
    failure.mockRestore();
    // As long as RETRY_MS. The retry was set on the fake clock and must be fired before the real
    // timers return.
    vi.advanceTimersByTime(10_000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(names()).toEqual(['Anchorage', 'Bell']));
    await marks.put('ann', { id: 'c', name: 'Can' });
    expect(names()).toEqual(['Anchorage', 'Bell', 'Can']);
  });
});
