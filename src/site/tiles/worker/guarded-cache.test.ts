import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GuardedCache } from './guarded-cache.ts';
import { TrialCaches } from './trial-caches.fixture.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('gives a silent cache up once all tiles have come that the chart has asked for', async () => {
  const trial = new TrialCaches();
  await trial.storage.open('tiles');
  trial.silence('tiles');
  const cache = new GuardedCache(trial.storage, 'tiles');
  /** As the worker serves a tile. */
  const serve = async (url: string, network: Promise<Response>) => {
    const stored = await cache.match(url);
    if (stored) return stored.text();
    const answer = await cache.unlessFound(network, url);
    await cache.put(url, answer.clone());
    await cache.storeWhole();
    return answer.text();
  };
  const after = (ms: number, text: string | null) =>
    new Promise<Response>((resolve, reject) =>
      setTimeout(
        () => (text === null ? reject(new Error('lost')) : resolve(new Response(text))),
        ms,
      ),
    );
  const stored = async () => {
    const keys = (await trial.storage.open('tiles')).keys().then((all) => all.length);
    return Promise.race([keys, after(1, 'silent').then((answer) => answer.text())]);
  };
  const during = async <T>(ms: number, work: Promise<T>) => {
    const [result] = await Promise.all([work, vi.advanceTimersByTimeAsync(ms)]);
    return result;
  };

  const lost = expect(serve('https://t/1', after(4_000, null))).rejects.toThrow('lost');
  expect(await during(3_000, serve('https://t/2', after(3_000, 'two')))).toBe('two');
  await during(9_000, lost);
  expect(await during(1, stored())).toBe('silent');

  const rest = Promise.all([
    serve('https://t/3', after(10, 'three')),
    serve('https://t/4', after(500, 'four')),
  ]);
  expect(await during(500, rest)).toEqual(['three', 'four']);
  expect(await during(1, stored())).toBe(3);
  expect(await during(1, serve('https://t/2', after(1, 'anew')))).toBe('two');
});
