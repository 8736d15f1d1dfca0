import { mkdtemp, readdir, rm, symlink, truncate, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { KeptResults } from './kept-results.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kept-'));
});
afterEach(() => rm(folder, { recursive: true }));

it('makes a result once, and again when a power cut left its file empty', async () => {
  const kept = new KeptResults(folder);
  let made = 0;
  const result = () => kept.of('tiles', async () => ({ made: ++made }));
  expect([await result(), await result()]).toEqual([{ made: 1 }, { made: 1 }]);
  await truncate(join(folder, 'tiles'));
  expect(await result()).toEqual({ made: 2 });
});

it('drops what is old, but nothing that a kept result names', async () => {
  const kept = new KeptResults(folder);
  const [tiles, withdrawn] = [await kept.put('tiles'), await kept.put('withdrawn')];
  for (const name of [tiles, withdrawn]) await utimes(join(folder, name), 0, 0);
  await kept.dropOld([tiles]);
  expect(await readdir(folder)).toEqual([tiles]);
  // Like a file that another build renames between the look at the folder and the one at the file.
  await symlink('renamed', join(folder, 'unfinished.part'));
  await kept.dropOld([tiles]);
});
