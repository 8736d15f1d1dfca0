// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { requestSettingsSync } from './request-settings-sync.ts';
import { startSettingsSyncTrigger } from './settings-sync-trigger.ts';

it('tries again after a failure though nothing tells that the line is back', async () => {
  vi.useFakeTimers();
  const answer = { ok: true } as Awaited<ReturnType<typeof requestSettingsSync>>;
  const sync = vi.fn<typeof requestSettingsSync>().mockResolvedValue(answer);
  sync.mockRejectedValueOnce(new Error('silent')).mockResolvedValueOnce({ ...answer, ok: false });
  const end = startSettingsSyncTrigger({ atOnce: true, sync });
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(sync).toHaveBeenCalledTimes(3);
  window.dispatchEvent(new Event('online'));
  expect(sync).toHaveBeenCalledTimes(4);
  end();
  vi.useRealTimers();
});
