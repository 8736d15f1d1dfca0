/*
 * Checks that addresses translate between the core's origin and the browser's in both directions,
 * and that lookalikes stay untouched.
 */
import { expect, it } from 'vitest';
import { toBrowser, toCore } from './origin.ts';

it.each([
  ['app://dudariva/app/chart?c=1#x', 'http://dudariva.localhost/app/chart?c=1#x'],
  ['app://dudariva', 'http://dudariva.localhost'],
  [
    "connect-src 'self' app://dudariva https://a.b",
    "connect-src 'self' http://dudariva.localhost https://a.b",
  ],
  ['https://tiles.example.org/?from=1', 'https://tiles.example.org/?from=1'],
])('%s ⇄ %s', (core, browser) => {
  expect(toBrowser(core)).toBe(browser);
  expect(toCore(browser)).toBe(core);
});

// A longer name, a further domain label and a longer scheme each break the match.
it.each(['app://dudariva2/x', 'app://dudariva.example/x', 'myapp://dudariva/x'])(
  '%s is somebody else’s',
  (address) => {
    expect(toBrowser(address)).toBe(address);
  },
);

// Only port 80 may follow the host, and only plain http matches.
it.each([
  'http://dudariva.localhost.example.org/',
  'http://dudariva.localhost:8080/',
  'https://dudariva.localhost/',
])('%s is not the application', (address) => {
  expect(toCore(address)).toBe(address);
});
