import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ServiceReach } from './service-reach.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('is cut off until the service is heard again, and not for one tile that failed', async () => {
  let isThere = true;
  const answers = vi.fn(async () => isThere);
  const reach = new ServiceReach(answers);
  await reach.ask();
  expect(reach.isCutOff.get()).toBe(false);

  isThere = false;
  // Tiles fail by the dozen.
  await Promise.all([reach.ask(), reach.ask(), reach.ask()]);
  expect(answers).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(reach.isCutOff.get()).toBe(true);

  isThere = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reach.isCutOff.get()).toBe(false);
  const asked = answers.mock.calls.length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(answers).toHaveBeenCalledTimes(asked);
});
