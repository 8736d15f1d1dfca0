import { expect, it } from 'vitest';
import { ConsoleDigest } from './console-digest.ts';

const MINUTE = 60_000;

it('tells a message once, and after ten minutes how many more there were', () => {
  const digest = new ConsoleDigest();
  expect(digest.next('error', 'load 3 of http://a/b?c failed', 0)).toBe(
    'error: load 3 of http://a/b?c failed',
  );
  for (let count = 0; count < 499; count += 1)
    expect(digest.next('error', 'load 4 of http://d failed', MINUTE)).toBeNull();
  expect(digest.next('error', 'load 5 of http://e failed', 10 * MINUTE)).toBe(
    'error, 500 more since it was last told: load 5 of http://e failed',
  );
  expect(digest.next('warning', 'load 5 of http://e failed', 10 * MINUTE)).toBe(
    'warning: load 5 of http://e failed',
  );
});

it('remembers a hundred kinds and counts the rest together', () => {
  const digest = new ConsoleDigest();
  const word = (at: number) => String.fromCharCode(97 + (at % 26), 97 + Math.floor(at / 26));
  const told = Array.from({ length: 103 }, (_, at) => digest.next('error', word(at), 0));
  expect(told.slice(0, 101)).toEqual(told.slice(0, 101).map((_, at) => `error: ${word(at)}`));
  expect(told.slice(101)).toEqual([null, null]);
  expect(digest.next('error', 'new', 11 * MINUTE)).toBe(
    'error, 3 more since it was last told: new',
  );
});

it('counts the warnings of the graphics, and says when it will hear no more of them', () => {
  const digest = new ConsoleDigest();
  const slow = '[.WebGL-0x1] GL Driver Message: performance warning: stall';
  const plain = '[.WebGL-0x1]Performance Warning: stall';
  expect(digest.next('warning', plain, 0)).toBe(
    `warning: ${plain} (WebGL performance warnings are counted from here, not logged one by one)`,
  );
  expect(digest.next('warning', plain, 1)).toBeNull();
  expect(digest.next('warning', slow, 1)).toBe(`warning: ${slow}`);
  expect(digest.next('warning', 'WebGL: too many errors, no more', 2)).toMatch(
    /^warning: WebGL: too many errors, no more — .*; 1 WebGL performance warnings since they were last counted$/,
  );
  expect(digest.next('warning', plain, 10 * MINUTE + 2)).toBe(
    'warning: 1 more WebGL performance warnings since they were last counted',
  );
});
