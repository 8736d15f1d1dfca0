/*
 * Plays pages that share one `OneWriter` name and checks which of them serves a request when a
 * page ends, freezes or fails to take the work up. `openPage` builds a page whose answers carry
 * its name, while `served` gathers what was served across the pages of a test. Each page leaves
 * its ending in `close`, which runs before the globals are put back.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { OneWriter } from './one-writer.ts';
import { freezable, playPages } from './trial-pages.fixture.ts';

const PATIENCE = { timeout: 30_000 };

let served: string[] = [];
let close: (() => void)[] = [];

beforeEach(() => {
  playPages();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  for (const end of close) end();
  [served, close] = [[], []];
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

function openPage(page: string, takeUp = async () => {}) {
  let shared!: OneWriter<string, string>;
  const heard: unknown[] = [];
  const lose = vi.fn();
  const freeze = freezable(() => {
    shared = new OneWriter<string, string>({
      name: 'log',
      silentAfterMs: 1_000,
      lose,
      hear: (news) => void heard.push(news),
      async takeUp() {
        await takeUp();
        return async (request) => {
          if (request === 'nonsense') throw new Error('What?');
          served.push(`${request} by ${page}`);
          // Reached only by a request that didn't throw, so the other pages hear of `a` and `b`
          // but not of `nonsense`.
          shared.tell(request);
          return `done by ${page}`;
        };
      },
    });
  });
  close.push(() => shared.end());
  return { shared, heard, lose, freeze, ask: (request: string) => shared.ask(request) };
}

it('has one page do the work of all, and another once it is gone', async () => {
  const [one, two, three] = ['one', 'two', 'three'].map((page) => openPage(page));
  expect(await one!.ask('a')).toBe('done by one');
  expect(await two!.ask('b')).toBe('done by one');
  await expect(two!.ask('nonsense')).rejects.toThrow('What?');
  await vi.waitFor(() => expect(three!.heard).toEqual(['a', 'b']), PATIENCE);
  // Not awaited yet: `c` is unanswered when the first page ends, and the second serves it itself
  // once it gets the lock.
  const asked = two!.ask('c');
  one!.shared.end();
  expect(await asked).toBe('done by two');
  expect(await three!.ask('d')).toBe('done by two');
});

it('takes the work away from a page that is silent, which then asks like the others', async () => {
  const [one, two] = ['one', 'two'].map((page) => openPage(page));
  await one!.ask('a');
  one!.freeze(true);
  // Each request has its own timer of 1,000 ms, but the first to run out takes the lock, and both
  // are served then.
  expect(await Promise.all(['b', 'c'].map(two!.ask))).toEqual(['done by two', 'done by two']);
  one!.freeze(false);
  await vi.waitFor(() => expect(one!.lose).toHaveBeenCalled(), PATIENCE);
  expect(await one!.ask('d')).toBe('done by two');
  two!.shared.end();
  expect(await one!.ask('e')).toBe('done by one');
  expect(served.filter((one) => one.endsWith('two'))).toEqual(['b by two', 'c by two', 'd by two']);
});

it('tries again to take the work up when that has failed', async () => {
  // Only the first attempt fails. The request that meets the failure starts the next attempt,
  // which serves the second request.
  const takeUp = vi.fn().mockRejectedValueOnce(new Error('not loaded'));
  const { ask } = openPage('one', takeUp);
  await expect(ask('a')).rejects.toThrow('not loaded');
  expect(await ask('a')).toBe('done by one');
});
