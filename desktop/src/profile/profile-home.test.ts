import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import {
  describeOutcome,
  type ProfileFiles,
  profileDirs,
  profileFiles,
  settleProfile,
} from './profile-home.ts';

let data: string;
let home: string;
let strayed: string;
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'profile-'));
  [home, strayed] = profileDirs(data);
  mkdirSync(strayed, { recursive: true });
  writeFileSync(join(strayed, 'own'), 'mine');
});
afterEach(() => rmSync(data, { recursive: true }));

const settle = (changes: Partial<ProfileFiles> = {}) => {
  const files = { ...profileFiles(() => null), host: 'boat', isAlive: (pid: number) => pid === 7 };
  const { userData, outcome } = settleProfile(data, { ...files, now: () => 0, ...changes });
  return [userData, describeOutcome(outcome)];
};

it('brings a strayed profile home and leaves a link', () => {
  expect(settle()).toEqual([home, `moved home from ${strayed}`]);
  expect(readFileSync(join(home, 'own'), 'utf8')).toBe('mine');
  expect(readlinkSync(strayed)).toBe(home);
  expect(settle()).toEqual([home, 'home']);
});

it('keeps the profile that was there', () => {
  mkdirSync(home);
  writeFileSync(join(home, 'own'), 'other');
  const aside = `${home}.replaced-1970-01-01T00-00-00-000Z`;
  const linkDir = () => {
    throw new Error('no links here');
  };
  expect(settle({ linkDir })).toEqual([
    home,
    `moved home from ${strayed}; the profile already here is kept at ${aside}; no link left at the old path`,
  ]);
  expect(readFileSync(join(aside, 'own'), 'utf8')).toBe('other');
  expect(existsSync(join(strayed, '..'))).toBe(false);
});

it.each([
  ['a running copy', 'boat-7', 'boat-7'],
  ['a copy on another machine', 'other-8', 'other-8'],
  ['a copy that has ended', 'boat-8', null],
])('moves nothing under %s', (_, lock, holder) => {
  mkdirSync(home);
  symlinkSync(lock, join(home, 'SingletonLock'));
  const [folder, words] = settle();
  expect(folder).toBe(home);
  if (holder === null) expect(words).toMatch(/^moved home/);
  else expect(words).toBe(`not moved — ${home} is in use (${holder})`);
});

it('uses a strayed profile where it is while somebody holds its storage', () => {
  const storageHolder = (profile: string) => (profile === strayed ? 12 : null);
  expect(settle({ storageHolder })).toEqual([
    strayed,
    `not moved — ${strayed} is in use (Local Storage held by pid 12)`,
  ]);
});

it('puts the profile at home back when the other one can’t be moved', () => {
  mkdirSync(home);
  writeFileSync(join(home, 'own'), 'other');
  const { rename } = profileFiles(() => null);
  const fails = (from: string, to: string) => {
    if (from === strayed) throw new Error('busy');
    rename(from, to);
  };
  expect(settle({ rename: fails })).toEqual([
    strayed,
    `NOT MOVED — ${strayed} could not be moved home: busy`,
  ]);
  expect(readFileSync(join(home, 'own'), 'utf8')).toBe('other');
});
