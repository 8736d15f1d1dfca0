// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import {
  checkReturnPath,
  keepReturnToForLetter,
  readRememberedReturnTo,
  readReturnTo,
  readReturnToOfLetter,
  rememberReturnTo,
  signInPathWithReturn,
  withReturnTo,
} from './return-to.ts';

// The dotted paths pass the checks on the text and are refused only once resolved, when their
// pathname starts with two slashes. The tab is refused as a control character, which a URL parser
// would skip.
it.each([
  '//evil.example/x',
  '/\\evil.example',
  '/\t/evil.example',
  '/.//evil.example',
  '/a/..//evil.example',
  'https://evil.example/',
  'javascript:alert(1)',
  'account',
  '/a\u0000b',
  '',
  null,
])('refuses the return path %j', (path) => {
  expect(checkReturnPath(path)).toBeNull();
  expect(signInPathWithReturn(path)).toBe('/signin');
});

it('carries a path of this site to the sign-in pages and back', () => {
  const chart = '/app/chart?c=50.5,-1.25&z=9#x';
  const signIn = withReturnTo('/signup', chart);
  expect(readReturnTo(new URL(signIn, 'https://site.example').search)).toBe(chart);

  rememberReturnTo(chart);
  expect(readRememberedReturnTo()).toBe(chart);
  // A refused path also clears the one remembered before, so no stale way back remains.
  rememberReturnTo('//evil.example');
  expect(readRememberedReturnTo()).toBeNull();
});

it('keeps the path for the letter of a sign-up: for a day, and for no other road in', () => {
  vi.useFakeTimers();
  keepReturnToForLetter('/app/chart');
  // Reading does not use the path up, so the letter can be opened twice.
  expect([readReturnToOfLetter(), readReturnToOfLetter()]).toEqual(['/app/chart', '/app/chart']);
  vi.advanceTimersByTime(25 * 3_600_000);
  expect(readReturnToOfLetter()).toBeNull();
  // The earlier path has expired at 25 hours, so a fresh one is needed to show that
  // rememberReturnTo removes it, even when given null.
  keepReturnToForLetter('/app/chart');
  rememberReturnTo(null);
  expect(readReturnToOfLetter()).toBeNull();
  vi.useRealTimers();
});
