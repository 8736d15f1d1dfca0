import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { dataFolderIn, settleDataFolder } from './data-place.ts';

let home: string;
let profile: string;
let snap: string;
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'home-'));
  profile = path.join(home, '.config', 'DUDAriva');
  snap = path.join(home, 'snap', 'chromium', 'common');
  mkdirSync(path.join(profile, 'browser'), { recursive: true });
  writeFileSync(path.join(profile, 'browser', 'marks'), 'home');
});
afterEach(() => rmSync(home, { recursive: true }));

const marks = (folder: string) => readFileSync(path.join(folder, 'marks'), 'utf8');

it('takes the marks along to a snap, and back to the next browser', () => {
  const away = settleDataFolder(profile, snap);
  expect(path.dirname(away)).toBe(snap);
  expect(marks(away)).toBe('home');
  expect([dataFolderIn(profile), settleDataFolder(profile, snap)]).toEqual([away, away]);
  const back = settleDataFolder(profile, null);
  expect([back, marks(back), existsSync(away)]).toEqual([
    path.join(profile, 'browser'),
    'home',
    false,
  ]);
});

it('finishes a move that was cut short', () => {
  const own = path.join(profile, 'browser');
  const away = settleDataFolder(profile, snap);
  // As it is between its steps, on the way back and on the way there.
  renameSync(own, `${own}.link`);
  expect(marks(settleDataFolder(profile, null))).toBe('home');
  symlinkSync(away, `${own}.link`);
  expect(marks(settleDataFolder(profile, null))).toBe('home');
  symlinkSync(away, `${own}.link`);
  renameSync(own, away);
  expect(settleDataFolder(profile, snap)).toBe(away);
  expect(marks(away)).toBe('home');
});

it('begins anew where the snap went with its data', () => {
  rmSync(settleDataFolder(profile, snap), { recursive: true });
  expect(settleDataFolder(profile, null)).toBe(path.join(profile, 'browser'));
  expect(settleDataFolder(profile, snap)).toContain(snap);
});

it('begins anew where the home was copied to another computer, under another name', () => {
  settleDataFolder(profile, snap);
  const before = home;
  home = `${before}-copied`;
  renameSync(before, home);
  profile = path.join(home, '.config', 'DUDAriva');
  expect(settleDataFolder(profile, null)).toBe(path.join(profile, 'browser'));
});

it.each(['absolute', 'relative'])('leaves a link of the user’s own to another disk: %s', (kind) => {
  const own = path.join(profile, 'browser');
  const disk = path.join(home, 'disk');
  const place = path.join(disk, 'boat');
  mkdirSync(disk);
  renameSync(own, place);
  symlinkSync(kind === 'absolute' ? place : path.relative(profile, place), own);
  expect([settleDataFolder(profile, null), dataFolderIn(profile)]).toEqual([place, place]);
  expect(marks(own)).toBe('home');
  renameSync(disk, `${disk} that is off`);
  expect(() => settleDataFolder(profile, null)).toThrow('Connect its disk');
  renameSync(`${disk} that is off`, disk);
  expect(marks(settleDataFolder(profile, snap))).toBe('home');
  expect(existsSync(place)).toBe(false);
});

/** Another file system, so that data has to be copied. */
const MEMORY = '/dev/shm';

it.runIf(existsSync(MEMORY))('leaves no half copy where the whole has no room', () => {
  // It can't be copied, as on a full disk.
  execFileSync('mkfifo', [path.join(profile, 'browser', 'stuck')]);
  const elsewhere = mkdtempSync(path.join(MEMORY, 'snap-'));
  try {
    expect(() => settleDataFolder(profile, elsewhere)).toThrow('Make room on the disk');
    expect(readdirSync(elsewhere)).toEqual([]);
    expect(marks(settleDataFolder(profile, null))).toBe('home');
  } finally {
    rmSync(elsewhere, { recursive: true });
  }
});
