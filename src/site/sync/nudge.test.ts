/*
 * Checks that five requests lead to just two runs, and that the failure of the first reaches only
 * those who shared it.
 */
import { expect, it, vi } from 'vitest';
import { nudged } from './nudge.ts';

it('has one run under way and one that waits, whatever becomes of them', async () => {
  const ends: { resolve(value: string): void; reject(failure: Error): void }[] = [];
  const run = vi.fn(() => new Promise<string>((resolve, reject) => ends.push({ resolve, reject })));
  const nudge = nudged(run);
  const first = [nudge(), nudge()];
  // A run begins a little after the request. Without this wait the next three calls would join the
  // first run.
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(1));
  const second = [nudge(), nudge(), nudge()];
  ends[0]!.reject(new Error('cut'));
  expect((await Promise.allSettled(first)).map(({ status }) => status)).toEqual([
    'rejected',
    'rejected',
  ]);
  await vi.waitFor(() => expect(run).toHaveBeenCalledTimes(2));
  ends[1]!.resolve('done');
  expect(await Promise.all(second)).toEqual(['done', 'done', 'done']);
  expect(run).toHaveBeenCalledTimes(2);
});
