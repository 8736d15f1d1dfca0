/*
 * Checks the pure rules around updates: whether to look, what to offer, when to look again, and
 * how versions and release notes are treated. Nothing here touches network, disk or clock, as
 * times and preferences are passed in as plain values.
 */
import { expect, it } from 'vitest';
import { isNewer } from '../../../src/lib/version-order.ts';
import { tidyNotes } from './release-notes.ts';
import {
  checksEnabled,
  decideOnFound,
  decideUpdateAction,
  offerText,
  shouldRecheck,
  type UpdateEnvironment,
} from './update-policy.ts';

/**
 * Passes every condition, so each row below shows the effect of its own change.
 */
const READY: UpdateEnvironment = {
  packaged: true,
  signed: true,
  signedWhy: null,
  userEnabled: true,
  feedUrl: 'https://updates.example.org/desktop/x.json',
  releaseDomain: 'example.org',
};

// The host notexample.org ends in the release domain but lacks the dot before it, so it is
// refused; its row also shows that both complaints are joined.
it.each([
  [{}, null],
  [{ packaged: false }, 'running from source; a dev build is not updatable'],
  [{ signed: false }, 'this build is not signed, so it cannot verify its successor'],
  [
    { signed: null },
    'code signature could not be verified; an unknown signature is treated as absent',
  ],
  [{ signed: null, signedWhy: 'no AppImage' }, 'no AppImage'],
  [{ feedUrl: ' ' }, 'no update feed is configured'],
  [{ feedUrl: 'x' }, 'update feed is not a URL: x'],
  [
    { feedUrl: 'http://notexample.org/' },
    'update feed must be https, got http; update feed host is not a example.org host: notexample.org',
  ],
  [{ userEnabled: false }, 'the user has not turned update checks on'],
])('with %o', (change, why) => {
  const decision = decideUpdateAction({ ...READY, ...change });
  expect(decision).toEqual(why === null ? { kind: 'check' } : { kind: 'none', why });
});

it('offers what is found, but nothing that waits for the end already', () => {
  const found = { version: '2.0.0', bytes: 5 };
  expect(decideOnFound(READY, found, '1.9.0')).toEqual({ kind: 'offer', ...found });
  expect(decideOnFound(READY, found, '2.0.0')).toEqual({
    kind: 'none',
    why: '2.0.0 is already downloaded and installs at quit',
  });
  // 95.5 rounds up to 96, and one byte less rounds down to 95.
  expect([95_500_000, 95_499_999].map((bytes) => offerText({ version: '2', bytes }))).toEqual([
    'DUDAriva 2 is available — 96 MB.',
    'DUDAriva 2 is available — 95 MB.',
  ]);
});

// Numbers are compared as numbers, so 10 comes after 9, also within a beta. Text that is no
// version is never newer.
it.each([
  ['1.10.0', '1.9.9', true],
  ['1.2.3', '1.2.3', false],
  ['1.2.2', '1.2.3', false],
  ['1.2.3', '1.2.3-beta.2', true],
  ['1.2.3-beta.10', '1.2.3-beta.2', true],
  ['newest', '1.2.3', false],
])('%s comes after %s: %s', (version, than, is) => {
  expect(isNewer(version, than)).toBe(is);
});

it('looks again after a while, unless the user wants to be left alone', () => {
  expect([shouldRecheck(null, 5, false), shouldRecheck(null, 5, true)]).toEqual([true, false]);
  // The interval counts as over at exactly 100, not one later.
  expect([99, 100].map((now) => shouldRecheck(0, now, false, 100))).toEqual([false, true]);
  const texts = [null, '{', '{}', '{"checks":"false"}', '{"checks":false}'];
  // Just the boolean false turns checks off; a missing or broken file, or the text "false", leaves
  // them on.
  expect(texts.map(checksEnabled)).toEqual([true, true, true, true, false]);
});

it('shows notes without what nobody can see, and no more than fits', () => {
  expect(tidyNotes('\u0007\u202e\r\n')).toBeNull();
  // Four line breaks shrink to two, which keeps one empty line between paragraphs.
  expect(tidyNotes(' a \r\n\r\n\r\n\r\nb\u200f\n')).toBe('a\n\nb');
  const lines = Array.from({ length: 41 }, (_, index) => `${index}`);
  expect(tidyNotes(lines.join('\n'))).toBe(`${lines.slice(0, 40).join('\n')}\n…`);
  // The line break and the ellipsis come on top of the 1200 characters.
  expect(tidyNotes('x'.repeat(1300))).toBe(`${'x'.repeat(1200)}\n…`);
});
