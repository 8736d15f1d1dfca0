// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, it, vi } from 'vitest';
import {
  type TileAccess,
  TileAccessError,
  type TileTokenProvider,
} from '../../tiles/mirl-tile-token.ts';
import { useTileAccess } from './use-tile-access.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// Vitest runs the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const ACCESS: TileAccess = { buildTag: 'b', buildTags: { CHART: 'b' } };

const pass = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)));

/** Long enough for everything that is still to come; the page is drawn after each step. */
async function passMinute() {
  // Twelve steps of 5 s make the minute. One single jump would not do: the next retry timer is set
  // only after React has rendered the new attempt, which happens as each act ends.
  for (let step = 0; step < 12; step += 1) await pass(5_000);
}

async function mount(mint: () => Promise<TileAccess>) {
  let latest: ReturnType<typeof useTileAccess> | undefined;
  // Only the key and mint are needed by the hook, so the cast stands in for the rest of the
  // provider.
  const provider = { key: 'k', mint: vi.fn(mint) } as unknown as TileTokenProvider;
  const Page = ({ epoch }: { epoch: number }) => {
    latest = useTileAccess(provider, 'CHART', epoch);
    return null;
  };
  const root = createRoot(document.createElement('div'));
  const show = (epoch: number) => act(async () => root.render(<Page epoch={epoch} />));
  await show(0);
  return {
    mints: () => vi.mocked(provider.mint).mock.calls.length,
    // A function, because latest is replaced by every render and a plain value would go stale.
    current: () => latest!.access,
    retry: () => act(async () => latest!.retry()),
    show,
  };
}

it('asks three times more when the network fails, and again after the user has asked', async () => {
  const offline = new TileAccessError('network_error', 'no answer');
  const { mints, current, retry } = await mount(() => Promise.reject(offline));
  expect(current()).toMatchObject({ kind: 'refused', error: offline });
  // One millisecond before the first retry is due, so only the first call has been made. The
  // minute then adds three retries, giving 4. Asking by hand resets the count, so one call and
  // three more retries give 8.
  await pass(4_999);
  expect(mints()).toBe(1);
  await passMinute();
  expect(mints()).toBe(4);
  await retry();
  await passMinute();
  expect(mints()).toBe(8);
});

// A plain Error is wrapped with the code unexpected_response, which isn't retried, so the count
// stays at 1.
it('takes a refusal for an answer, in words that say what came', async () => {
  const { mints, current } = await mount(() => Promise.reject(new Error('odd')));
  await passMinute();
  expect(mints()).toBe(1);
  expect(current()).toMatchObject({ error: { code: 'unexpected_response', message: 'odd' } });
});

// Each promise is left open and its resolver kept in order, so the test can answer the first
// question after the second has been asked.
it('asks anew for a new epoch, and drops an answer that comes too late', async () => {
  const answers: ((access: TileAccess) => void)[] = [];
  const { current, show } = await mount(() => new Promise((answer) => answers.push(answer)));
  await show(1);
  await act(async () => answers[0]!({ ...ACCESS, buildTag: 'old' }));
  expect(current().kind).toBe('minting');
  await act(async () => answers[1]!(ACCESS));
  expect(current()).toMatchObject({ kind: 'minted', access: ACCESS });
});
