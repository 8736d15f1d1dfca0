import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readlinkSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { InstanceLock, type Launch } from './instance-lock.ts';

let profile: string;
beforeEach(() => {
  profile = mkdtempSync(path.join(tmpdir(), 'lock-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true }));

const launch = (...words: string[]): Launch => ({ arguments: words, folder: '/here' });

it.each([
  ['a short folder', ''],
  ['a folder whose name is too long for a socket', 'x'.repeat(120)],
])('lets the second copy hand over its arguments, in %s', async (_, name) => {
  const folder = path.join(profile, name);
  const heard: Launch[] = [];
  const first = await InstanceLock.take(folder, launch('a'), (other) => heard.push(other));
  expect(readlinkSync(path.join(folder, 'SingletonLock'))).toMatch(new RegExp(`-${process.pid}$`));
  expect(await InstanceLock.take(folder, launch('b', 'c'), () => {})).toBeNull();
  expect(heard).toEqual([launch('b', 'c')]);
  first?.release();
  expect(existsSync(path.join(folder, 'SingletonLock'))).toBe(false);
  const next = await InstanceLock.take(folder, launch('d'), () => {});
  expect(next).not.toBeNull();
  next?.release();
});

it('gives the profile of a killed copy to exactly one of several that start at once', async () => {
  const socket = path.join(profile, 'instance.sock');
  const dies = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', dies, socket]);
  expect(existsSync(socket)).toBe(true);

  const heard: Launch[] = [];
  const locks = await Promise.all(
    ['a', 'b', 'c', 'd'].map((word) =>
      InstanceLock.take(profile, launch(word), (other) => heard.push(other)),
    ),
  );
  expect(locks.filter((lock) => lock)).toHaveLength(1);
  expect(heard).toHaveLength(3);
  for (const lock of locks) lock?.release();
});
