// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { requestSettingsSync } from './request-settings-sync.ts';
import { startSettingsSyncTrigger } from './settings-sync-trigger.ts';

const MINUTE = 60_000;
const answer = { ok: true } as Awaited<ReturnType<typeof requestSettingsSync>>;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('tries again after a failure though nothing tells that the line is back', async () => {
  const sync = vi.fn<typeof requestSettingsSync>().mockResolvedValue(answer);
  // Both kinds of failure are covered: a rejected promise first, then an answer that isn't ok. The
  // third call succeeds and ends the retries.
  sync.mockRejectedValueOnce(new Error('silent')).mockResolvedValueOnce({ ...answer, ok: false });
  const end = startSettingsSyncTrigger({ atOnce: true, sync });
  // Ten minutes stay below the quarter-hour look, so the second and third calls can only be
  // retries.
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(sync).toHaveBeenCalledTimes(3);
  // Coming online starts a run even though the last one succeeded.
  window.dispatchEvent(new Event('online'));
  expect(sync).toHaveBeenCalledTimes(4);
  end();
});

it('asks every quarter of an hour for what was changed elsewhere, as long as the page is in sight and nobody steers by it', async () => {
  const sync = vi.fn<typeof requestSettingsSync>().mockResolvedValue(answer);
  const isUnderWay = vi.fn(() => false);
  const end = startSettingsSyncTrigger({ sync, isUnderWay });
  // Without `atOnce` nothing runs at the start; the looks at 15 and 30 minutes make two calls.
  await vi.advanceTimersByTimeAsync(31 * MINUTE);
  expect(sync).toHaveBeenCalledTimes(2);
  isUnderWay.mockReturnValue(true);
  // The looks at 45 and 60 minutes fall in this stretch and are skipped, as are those at 75 and 90
  // while hidden.
  await vi.advanceTimersByTimeAsync(31 * MINUTE);
  expect(sync).toHaveBeenCalledTimes(2);
  isUnderWay.mockReturnValue(false);
  const sight = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  await vi.advanceTimersByTimeAsync(31 * MINUTE);
  expect(sync).toHaveBeenCalledTimes(2);
  sight.mockRestore();
  end();
});
