/*
 * Checks that work which ends itself when told to rest still answers the page waiting for it, with
 * two copies of the module playing two pages.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { playPages } from './trial-pages.fixture.ts';

beforeEach(() => {
  vi.useFakeTimers();
  playPages();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function openPage() {
  // A fresh copy has its own page id and its own map of works, so each import acts as a separate
  // page.
  vi.resetModules();
  return import('./account-work.ts');
}

it('a page whose only work ends when it is told to rest says so before it falls silent', async () => {
  const [busy, removing] = [await openPage(), await openPage()];
  const leave = busy.workFor('ann', { writer: 'sync', rest: () => leave() });
  const act = vi.fn(async () => {});
  const removal = removing.whileWorkRests('ann', act);
  // Far less than the patience with a page that is frozen.
  await vi.advanceTimersByTimeAsync(100);
  expect(act).toHaveBeenCalled();
  await removal;
});
