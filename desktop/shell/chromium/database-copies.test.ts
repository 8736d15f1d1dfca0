import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DatabaseCopies } from './database-copies.ts';

let folder: string;
const inDatabase = (name: string) => path.join(folder, 'Default', 'IndexedDB', 'app.leveldb', name);
const write = (name: string, text: string) => {
  mkdirSync(path.dirname(inDatabase(name)), { recursive: true });
  writeFileSync(inDatabase(name), text);
};
const read = (name: string) => readFileSync(inDatabase(name), 'utf8');
/** Another launch of the application. */
async function start(): Promise<DatabaseCopies> {
  const copies = new DatabaseCopies(folder);
  await copies.prepare();
  return copies;
}

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'copies-'));
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

it('gives back what last opened whole, once', async () => {
  write('1.ldb', 'marks');
  write('2.log', 'a route');
  write('LOCK', '');
  await (await start()).keep();
  write('2.log', 'a route and a passage');
  // It never said that this opened whole.
  await start();
  write('2.log', '');

  const damaged = await start();
  expect(damaged.takenBackFrom).toBeNull();
  expect(await damaged.takeBack()).toBe(true);
  const returned = await start();
  expect([read('1.ldb'), read('2.log'), existsSync(inDatabase('LOCK'))]).toEqual([
    ...['marks', 'a route', false],
  ]);
  expect(returned.takenBackFrom).toBeCloseTo(Date.now(), -5);
  expect(await returned.takeBack()).toBe(false);

  write('2.log', 'a new route');
  const next = await start();
  expect([next.takenBackFrom, read('2.log')]).toEqual([null, 'a new route']);
});

it('has a copy whose files do not change with those they were made of', async () => {
  write('1.ldb', 'marks');
  await (await start()).keep();
  const again = await start();
  await again.keep();
  write('1.ldb', 'ruin!');
  expect(await again.takeBack()).toBe(true);
  await start();
  expect(read('1.ldb')).toBe('marks');
});

it('has what was written up to a sound end of a browser that had opened its database', async () => {
  const first = await start();
  await first.keep();
  write('1.ldb', 'marks of the first day');
  await first.end();
  const second = await start();
  write('1.ldb', 'ruin');
  await second.end();
  expect(await second.takeBack()).toBe(true);
  await start();
  expect(read('1.ldb')).toBe('marks of the first day');
});

it('has nothing to give back before a first good start, nor after it was told to forget', async () => {
  const first = await start();
  await first.keep();
  expect(await first.takeBack()).toBe(false);
  write('1.ldb', 'marks');
  const second = await start();
  await second.keep();
  await second.forget();
  expect(await second.takeBack()).toBe(false);
  await start();
  expect(read('1.ldb')).toBe('marks');
});

/** Stands for a file that there is no room to copy: a link that leads nowhere can't be copied either. */
const refuseCopyOf = (file: string) => symlinkSync('nowhere', file);

it('keeps the last whole copy when there was no room for a new one', async () => {
  write('1.ldb', 'marks');
  await (await start()).keep();
  write('1.ldb', 'marks of today');
  refuseCopyOf(inDatabase('2.ldb'));
  const cramped = await start();
  await cramped.keep();
  expect(await cramped.takeBack()).toBe(true);
  await start();
  expect(read('1.ldb')).toBe('marks');
});

it('puts the copy itself back where there is no room for another, and starts no more for it', async () => {
  write('1.ldb', 'marks');
  const first = await start();
  await first.keep();
  write('1.ldb', 'ruin');
  expect(await first.takeBack()).toBe(true);
  refuseCopyOf(path.join(folder, 'Database copies', 'good', 'obstacle'));
  const cramped = await start();
  expect([read('1.ldb'), await cramped.takeBack()]).toEqual(['marks', false]);
  await cramped.keep();
  await start();
  expect(read('1.ldb')).toBe('marks');
});
