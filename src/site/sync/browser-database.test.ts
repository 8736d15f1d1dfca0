/*
 * Runs the browser's record store against an in-memory IndexedDB that the first import installs
 * globally. The tests on records cover order, all-or-nothing writes, durability and atomic
 * changes; those on opening replace `indexedDB.open` with a request that they settle by hand.
 * Tests share one database, so the waypoint records are cleared after each.
 */
import 'fake-indexeddb/auto';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { openDatabase, webKv, webRecords } from './browser-database.ts';

afterEach(async () => {
  // Mocks and fake timers are undone first, so that the clearing below works with the real
  // functions and clock.
  vi.restoreAllMocks();
  vi.useRealTimers();
  await webRecords.clear('waypoint');
});

describe('records', () => {
  it('are kept by namespace and key, in key order', async () => {
    expect(await webRecords.get('waypoint', 'u:1')).toBeNull();
    await webRecords.putMany('waypoint', [
      ['u:2', { name: 'Two' }],
      ['u:1', { name: 'One' }],
    ]);
    await webRecords.put('waypoint', 'u:3', { name: 'Three' });
    await webRecords.remove('waypoint', 'u:2');
    // Removing a key that was never written is no error.
    await webRecords.remove('waypoint', 'u:9');
    expect(await webRecords.getAll('waypoint')).toEqual([{ name: 'One' }, { name: 'Three' }]);

    await webRecords.put('kv', 'device', 'id');
    expect(await webKv.get('device')).toBe('id');
  });

  it('are all written or none', async () => {
    await webRecords.put('waypoint', 'a', 'before');
    // IndexedDB copies values by structured clone, which throws on a function. The write to a
    // comes first in the batch, so finding "before" afterwards proves that it was rolled back.
    const unstorable = () => 'a function cannot be stored';
    await expect(
      webRecords.putMany('waypoint', [
        ['a', 'after'],
        ['b', unstorable],
      ]),
    ).rejects.toThrow();
    expect(await webRecords.getAll('waypoint')).toEqual(['before']);
  });

  it('count as written only when the transaction is committed to the disk', async () => {
    const durabilities: string[] = [];
    const put = IDBObjectStore.prototype.put;
    // Aborts the transaction just after the put itself has succeeded. A store that resolved on the
    // request's success would report a write that is then undone. It is a `function`, not an
    // arrow, because it needs the object store as `this`.
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
      this: IDBObjectStore,
      ...args
    ) {
      const request = put.apply(this, args);
      durabilities.push(this.transaction.durability);
      request.addEventListener('success', () => this.transaction.abort());
      return request;
    });
    await expect(webRecords.put('waypoint', 'a', 1)).rejects.toThrow();
    expect(await webRecords.get('waypoint', 'a')).toBeNull();
    // Strict durability asks the browser to report completion only after flushing to the disk.
    expect(durabilities).toEqual(['strict']);
  });

  it('are changed in one step, so that no edit in between is lost', async () => {
    const add = (value: unknown) => (typeof value === 'number' ? value : 0) + 1;
    // All 20 changes start before any has finished. If reading and writing were separate steps,
    // several would read the same number and the count would end below 20.
    const answers = await Promise.all(
      Array.from({ length: 20 }, () => webRecords.change('waypoint', 'count', add)),
    );
    expect(answers.at(-1)).toBe(20);
    expect(await webRecords.get('waypoint', 'count')).toBe(20);

    const refuse = () => {
      throw new Error('not this one');
    };
    // An edit that throws rejects the change with its own error and leaves the stored 20 alone.
    await expect(webRecords.change('waypoint', 'count', refuse)).rejects.toThrow('not this one');
    expect(await webRecords.get('waypoint', 'count')).toBe(20);
    // An edit that returns null removes the record instead of storing null.
    await webRecords.change('waypoint', 'count', () => null);
    expect(await webRecords.getAll('waypoint')).toEqual([]);
  });
});

describe('opening', () => {
  it.each([
    {
      state: 'silent',
      says: 'indexedDB.open("dudariva", 7) did not settle within 5000 ms: most likely queued behind another tab\'s pending upgrade of this database. Close the other tabs and reload.',
    },
    {
      state: 'blocked',
      says: 'indexedDB.open("dudariva", 7) is blocked: another tab on this origin still holds the database at an older version. Close the other tabs and reload.',
    },
  ])('says what to do when it is $state, and lets go of a late connection', async (row) => {
    vi.useFakeTimers();
    // Stands in for the open request. Nothing happens on it by itself: the test calls the handlers
    // that `openDatabase` has put there.
    const request: Partial<IDBOpenDBRequest> & { result: { close(): void } } = {
      result: { close: vi.fn() },
    } as never;
    vi.spyOn(indexedDB, 'open').mockReturnValue(request as IDBOpenDBRequest);
    // The expectation is attached before the failure is set off, so the rejection never goes
    // unhandled.
    const failure = expect(openDatabase()).rejects.toThrow(row.says);
    if (row.state === 'blocked') request.onblocked?.call(request as never, {} as never);
    else await vi.advanceTimersByTimeAsync(5000);
    await failure;
    // The connection arrives after the promise has already been rejected. Nobody would receive it,
    // and left open it could block a later upgrade in another tab, so it has to be closed.
    request.onsuccess?.call(request as never, {} as never);
    expect(request.result.close).toHaveBeenCalled();
  });
});
