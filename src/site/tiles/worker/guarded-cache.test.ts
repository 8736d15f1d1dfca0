import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GuardedCache } from './guarded-cache.ts';
import { TrialCaches } from './trial-caches.fixture.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A cache with a tile of last year's passage, silent from now on, and a chart that asks for others. */
async function silenced() {
  const trial = new TrialCaches();
  await (await trial.storage.open('tiles')).put('https://t/passage', new Response('kept'));
  const speak = trial.silence('tiles');
  const cache = new GuardedCache(trial.storage, 'tiles');
  /** As the worker serves a tile; a network that has none answers null. */
  const serve = async (url: string, text: string | null) => {
    const stored = await cache.match(url);
    void cache.outlast();
    if (stored) return stored.text();
    const asking = text === null ? Promise.reject(new Error('lost')) : new Response(text);
    const answer = await cache.unlessFound(Promise.resolve(asking), url).catch(() => null);
    if (answer) await cache.put(url, answer.clone());
    return answer?.text() ?? null;
  };
  const during = async <T>(ms: number, work: Promise<T>) => {
    const [result] = await Promise.all([work, vi.advanceTimersByTimeAsync(ms)]);
    return result;
  };
  const stored = async () => {
    const keys = (await trial.storage.open('tiles')).keys();
    const names = keys.then((all) => all.map(({ url }) => url.slice('https://t/'.length)).sort());
    return during(1, Promise.race([names, new Promise((end) => setTimeout(end, 1, 'silent'))]));
  };
  return { trial, speak, serve, during, stored };
}

it.each([3_000, 55_000])('keeps all tiles of a cache that is silent for %d ms', async (ms) => {
  const { speak, serve, during, stored } = await silenced();
  const view = ['one', null, 'three'].map((text, i) => serve(`https://t/${i + 1}`, text));
  await vi.advanceTimersByTimeAsync(ms);
  expect(await stored()).toBe('silent');
  speak();
  expect(await during(1, Promise.all(view))).toEqual(['one', null, 'three']);
  expect(await stored()).toEqual(['1', '3', 'passage']);
});

it('puts another in the place of a cache that answers nothing for a minute in which the computer was awake', async () => {
  const { serve, during, stored } = await silenced();
  await during(12_000, Promise.all([serve('https://t/1', 'one'), serve('https://t/2', null)]));
  // The clock goes on while the computer sleeps, and no timer does.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1e9);
  await vi.advanceTimersByTimeAsync(40_000);
  expect(await stored()).toBe('silent');
  clock.mockRestore();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await stored()).toEqual(['1']);
  expect(await during(1, serve('https://t/1', 'anew'))).toBe('one');
});

it('leaves a cache gone that was deleted while it was silent', async () => {
  const { trial, speak, serve, during } = await silenced();
  await during(3_000, serve('https://t/1', 'of the older build'));
  await trial.storage.delete('tiles');
  speak();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await trial.storage.keys()).toEqual([]);
});
