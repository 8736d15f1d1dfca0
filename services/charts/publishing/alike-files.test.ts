/*
 * Runs two editions through real folders under the system's temporary one, the second taking the
 * first as its predecessor, and compares inode numbers to tell a shared file from a copy.
 */
import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { AlikeFiles } from './alike-files.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'alike-'));
});
afterEach(() => rm(folder, { recursive: true }));

it('writes only what has changed, and leaves the edition that is served as it is', async () => {
  const [served, next] = ['served', 'next'].map((name) => join(folder, name)) as [string, string];
  const first = new AlikeFiles(served, next);
  for (const name of ['sea/1', 'sea/2', 'buoy']) first.add(name, name === 'buoy' ? 'here' : 'sea');
  const second = new AlikeFiles(next, served);
  // Both buoy contents are four bytes long, so the sizes agree and only comparing the bytes shows
  // the change.
  const isKnown = ['sea/1', 'buoy'].map((name) =>
    second.add(name, name === 'buoy' ? 'gone' : 'sea'),
  );
  expect([...isKnown, second.keep('sea/2'), second.keep('land/1')]).toEqual([
    true,
    false,
    true,
    true,
  ]);
  // Keeping `land/1` succeeded because it was never there, so no folder is made for it.
  expect((await readdir(next)).sort()).toEqual(['buoy', 'sea']);
  const fileAt = async (...path: string[]) => (await stat(join(folder, ...path))).ino;
  expect(await fileAt('served', 'sea', '2')).toBe(await fileAt('served', 'sea', '1'));
  expect(await fileAt('next', 'sea', '1')).toBe(await fileAt('served', 'sea', '1'));
  expect(await readFile(join(served, 'buoy'), 'utf8')).toBe('here');
  expect(await readFile(join(next, 'buoy'), 'utf8')).toBe('gone');
});
