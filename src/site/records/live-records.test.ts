/*
 * Checks when a live list starts and ends its one watch on the store, whose `watch` is played by a
 * mock here.
 */
import { expect, it, vi } from 'vitest';
import type { AccountList } from './account-list.ts';
import { liveRecords } from './live-records.ts';

it('reads once for all who listen, from when somebody wants it until nobody listens', () => {
  let tell: (list: AccountList<{ id: string }>) => void = () => {};
  const end = vi.fn();
  const watch = vi.fn((_: string, listener: typeof tell) => {
    tell = listener;
    return end;
  });
  const marks = liveRecords({ watch }, 'ann');
  const heard = vi.fn();
  const leave = [marks.subscribe(heard), marks.subscribe(heard)];
  expect([marks.get(), watch.mock.calls.length]).toEqual([null, 0]);
  marks.want();
  marks.want();
  tell({ state: 'read', records: [{ id: 'reef' }] });
  expect(marks.get()?.records).toEqual([{ id: 'reef' }]);
  // Two subscriptions each hear two changes, to unread and then to read, which makes 4. The second
  // `want` changes nothing.
  expect([watch.mock.calls.length, heard.mock.calls.length]).toEqual([1, 4]);
  leave[0]!();
  expect(end).not.toHaveBeenCalled();
  leave[1]!();
  expect(end).toHaveBeenCalledTimes(1);
  // The list is no longer null, so listening alone starts a new watch.
  marks.subscribe(heard);
  expect(watch).toHaveBeenCalledTimes(2);
});
