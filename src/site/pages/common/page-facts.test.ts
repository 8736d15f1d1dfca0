// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { BROWSER_LIMITS, CAPABILITY_GROUPS, PLATFORM_ONLY_CAPABILITIES } from './capabilities.ts';
import { guessDesktopPlatform, otherDownloads } from './desktop-downloads.ts';
import { heroAllowed, whenNearAndIdle } from './hero-gate.ts';
import {
  blogPostingNode,
  breadcrumbsNode,
  organizationNode,
  webPageNode,
} from './structured-data.ts';

// Stubbed globals and a fake clock would otherwise carry over into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('names each capability once, and each limit by capabilities that exist', () => {
  // The counts are pinned group by group, in order, so a capability that is added, dropped or
  // moved to another group fails here until the numbers are changed too.
  expect(CAPABILITY_GROUPS.map(({ items }) => items.length)).toEqual([10, 6, 7, 8, 6]);
  // This one id is in neither list, yet a limit may cover it, so it joins by hand. It must not
  // turn up in the lists as well, or the next check fails.
  const ids = [...CAPABILITY_GROUPS.flatMap(({ items }) => items), ...PLATFORM_ONLY_CAPABILITIES]
    .map(({ id }) => id)
    .concat('chart.worldBase');
  // A set drops duplicates, so the sizes agree only if no id occurs twice.
  expect(new Set(ids).size).toBe(ids.length);
  for (const id of BROWSER_LIMITS.flatMap(({ covers }) => covers)) expect(ids).toContain(id);
});

it.each([
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 'windows'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'mac'],
  ['Mozilla/5.0 (X11; CrOS x86_64 14541.0.0)', 'linux'],
  ['Mozilla/5.0 (Linux; Android 14; Pixel 8)', null],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)', null],
  [undefined, null],
])('offers %s the download for %s', (agent, platform) => {
  // The Android agent also says Linux and the iPhone's says Mac OS X, so both rows would name a
  // desktop if phones weren't ruled out first.
  expect(guessDesktopPlatform(agent)).toBe(platform);
  expect(otherDownloads('windows').map((entry) => entry.platform)).toEqual(['mac', 'linux']);
});

it('describes a page to search engines without empty members', () => {
  const trail = breadcrumbsNode({ name: 'Developers', path: '/developers' });
  expect(trail).toMatchObject({
    '@id': expect.stringMatching(/\/developers#breadcrumbs$/),
    itemListElement: [
      { position: 1, name: 'Home' },
      { position: 2, name: 'Developers' },
    ],
  });
  // The member has to be absent, not merely undefined.
  expect(webPageNode('/a', 'A', 'b')).not.toHaveProperty('mainEntity');
  const post = { path: '/blog/a', headline: 'A', description: 'b', datePublished: '2027-01-01' };
  expect(blogPostingNode({ ...post, image: '' })).not.toHaveProperty('image');
  expect(organizationNode().sameAs).not.toContain('');
});

it('starts a live map once, when it is near and the browser idle, and never after it was left', () => {
  vi.useFakeTimers();
  // With no idle callback to ask, the wait for an idle browser can be driven by the fake clock.
  vi.stubGlobal('requestIdleCallback', undefined);
  // Keeps the listener of the observer made last, so that the test can play the browser and report
  // the element as near.
  let tell = (_: object[]) => {};
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(listener: (entries: object[]) => void) {
        tell = listener;
      }
      observe() {}
      disconnect() {}
    },
  );
  const start = vi.fn();
  whenNearAndIdle(document.body, start);
  vi.advanceTimersByTime(60_000);
  // Time alone starts nothing: a minute passes, but nearness hasn't been reported.
  expect(start).not.toHaveBeenCalled();
  tell([{ isIntersecting: true }]);
  // The first report already let go of the observer, so this second one is ignored and can't queue
  // another start.
  tell([{ isIntersecting: true }]);
  vi.advanceTimersByTime(60_000);
  expect(start).toHaveBeenCalledTimes(1);
  const cancel = whenNearAndIdle(document.body, start);
  tell([{ isIntersecting: true }]);
  // Cancelled after the element came near but before the browser was idle. The count below stays
  // at 1, from the first map.
  cancel();
  vi.advanceTimersByTime(60_000);
  expect(start).toHaveBeenCalledTimes(1);
});

it('starts none where nothing can be drawn, or data is dear', () => {
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, 'getContext');
  getContext.mockReturnValue(null);
  expect(heroAllowed()).toBe(false);
  // A context without the extension for giving it back still counts as able to draw.
  getContext.mockReturnValue({ getExtension: () => null } as never);
  expect(heroAllowed()).toBe(true);
  // Of the connection types, only 2g and slow-2g hold the map back, so 3g passes.
  vi.stubGlobal('navigator', { connection: { effectiveType: '3g' } });
  expect(heroAllowed()).toBe(true);
  vi.stubGlobal('navigator', { connection: { saveData: true } });
  expect(heroAllowed()).toBe(false);
});
