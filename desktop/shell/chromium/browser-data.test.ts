import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { endOrphan, settleSettings } from './browser-data.ts';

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
