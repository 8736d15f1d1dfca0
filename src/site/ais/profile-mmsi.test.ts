// @vitest-environment happy-dom
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { readSessionReach } from '../auth/session-reach.ts';
import { useProfileMmsi } from './profile-mmsi.ts';

vi.mock('../auth/session-reach.ts', () => ({ readSessionReach: vi.fn() }));
vi.mock('../backend/backend.ts', () => {
  const query = {
    select: () => query,
    eq: () => query,
    maybeSingle: async () => ({ data: { mmsi: 338_123_456 }, error: null }),
  };
  return { mirlClient: { from: () => query } };
});
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("learns the boat's number also when there was no line at the start", async () => {
  vi.useFakeTimers();
  const reach = vi.mocked(readSessionReach);
  reach.mockResolvedValue({ kind: 'unreachable', user: { id: 'ann' } });
  let told: number | null = null;
  const Trial = () => {
    told = useProfileMmsi('ann', true);
    return null;
  };
  const root = createRoot(document.createElement('div'));
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  await act(async () => root.render(createElement(Trial)));
  await pass(60_000);
  expect(told).toBeNull();
  reach.mockResolvedValue({ kind: 'live', session: {} as never });
  await pass(60_000);
  expect(told).toBe(338_123_456);
  const { length } = reach.mock.calls;
  await pass(600_000);
  expect(reach).toHaveBeenCalledTimes(length);
  await act(async () => root.unmount());
  vi.useRealTimers();
});
