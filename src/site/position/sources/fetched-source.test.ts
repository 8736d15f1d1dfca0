import { expect, it, vi } from 'vitest';
import type { PositionSource } from '../../../instruments/position-fix/position-state.ts';
import { fetchedSource } from './fetched-source.ts';

it('runs once its code is there, tries again without it, and stays silent when it was stopped', async () => {
  vi.useFakeTimers();
  const inner = { start: vi.fn<PositionSource['start']>(), stop: vi.fn() };
  const fetchSource = vi.fn(async () => inner);
  fetchSource.mockRejectedValueOnce(new Error('no connection'));
  const source = fetchedSource(fetchSource);
  const heard = vi.fn();
  source.start(heard);
  await vi.advanceTimersByTimeAsync(0);
  expect(heard).toHaveBeenCalledWith({ kind: 'waiting' });
  await vi.advanceTimersByTimeAsync(5_000);
  expect(inner.start).toHaveBeenCalledExactlyOnceWith(heard);
  source.stop();
  expect(inner.stop).toHaveBeenCalledOnce();

  source.start(heard);
  source.stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(inner.start).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
