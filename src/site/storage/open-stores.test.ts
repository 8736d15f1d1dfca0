/*
 * Holds `openStores` to its two ways of giving up, a passed deadline and a blocked upgrade. The
 * database's open call is replaced by one that returns a bare request object, whose handlers the
 * test fires by hand.
 */
import 'fake-indexeddb/auto';
import { afterEach, expect, it, vi } from 'vitest';
import { openStores } from './open-stores.ts';

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it.each([
  {
    state: 'silent',
    says: 'indexedDB.open("dudariva", 7) did not settle within 5000 ms: most likely queued behind another tab\'s pending upgrade of this database. Close the other tabs and reload.',
  },
  {
    state: 'blocked',
    says: 'indexedDB.open("dudariva", 7) is blocked: another tab on this origin still holds the database at an older version. Close the other tabs and reload.',
  },
])('says what to do when a database is $state, and lets go of a late connection', async (row) => {
  vi.useFakeTimers();
  const request: Partial<IDBOpenDBRequest> & { result: { close(): void } } = {
    result: { close: vi.fn() },
  } as never;
  vi.spyOn(indexedDB, 'open').mockReturnValue(request as IDBOpenDBRequest);
  // The expectation is attached before the failure is set off, so the rejection never goes
  // unhandled.
  const failure = expect(openStores('dudariva', 7, [])).rejects.toThrow(row.says);
  if (row.state === 'blocked') request.onblocked?.call(request as never, {} as never);
  else await vi.advanceTimersByTimeAsync(5000);
  await failure;
  request.onsuccess?.call(request as never, {} as never);
  expect(request.result.close).toHaveBeenCalled();
});
