// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import {
  checkReturnPath,
  readRememberedReturnTo,
  readReturnTo,
  rememberReturnTo,
  signInPathWithReturn,
  withReturnTo,
} from './return-to.ts';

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
  rememberReturnTo('//evil.example');
  expect(readRememberedReturnTo()).toBeNull();
});
