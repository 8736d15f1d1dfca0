import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { endOrphan, makeRoom, renewProof, settleSettings } from './browser-data.ts';

const disk = vi.hoisted(() => ({ bavail: 0, bsize: 4096 }));
vi.mock('node:fs', async (original) => ({
  ...(await original<typeof import('node:fs')>()),
  statfsSync: () => disk,
}));

const folder = mkdtempSync(path.join(tmpdir(), 'browser-'));
const file = path.join(folder, 'Default', 'Preferences');
afterAll(() => rmSync(folder, { recursive: true }));

it.each([
  ['missing', () => rmSync(file, { recursive: true, force: true })],
  ['empty', () => writeFileSync(file, '')],
  ['cut off', () => writeFileSync(file, '{"profile":{"name')],
])('gives the browser new settings when they are %s, and keeps good ones', (_, ruin) => {
  ruin();
  settleSettings(folder);
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  expect(settings.translate).toEqual({ enabled: false });
  writeFileSync(file, '{"own":1}');
  settleSettings(folder);
  expect(readFileSync(file, 'utf8')).toBe('{"own":1}');
});

it('takes away the lock that a power cut left, also under another name of the computer', async () => {
  symlinkSync('another-4194305', path.join(folder, 'SingletonLock'));
  await endOrphan(folder);
  expect(readdirSync(folder)).not.toContain('SingletonLock');
});

it('gives up its caches for a start on a full disk, and nothing that pages have stored', () => {
  const places = ['Cache', 'Local Storage', 'IndexedDB'].map((name) =>
    path.join(folder, 'Default', name),
  );
  for (const place of places) mkdirSync(place, { recursive: true });
  disk.bavail = 100_000;
  makeRoom(folder);
  expect(places.map(existsSync)).toEqual([true, true, true]);
  disk.bavail = 0;
  makeRoom(folder);
  expect(places.map(existsSync)).toEqual([false, true, true]);
});

it('leads to a browser that has run for weeks, though the system has cleared its old files away', () => {
  const temporary = path.join(folder, 'tmp');
  mkdirSync(temporary);
  symlinkSync(path.join(temporary, 'SingletonSocket'), path.join(folder, 'SingletonSocket'));
  symlinkSync('4711', path.join(folder, 'SingletonCookie'));
  for (const _ of ['cleared', 'there']) {
    renewProof(folder);
    expect(readlinkSync(path.join(temporary, 'SingletonCookie'))).toBe('4711');
  }
});
