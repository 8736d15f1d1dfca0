import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { StateFile } from './state-file.ts';

it('keeps the last of several texts, each whole, and outlives a failed write', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'state-'));
  const file = new StateFile(join(folder, 'profile', 'mode.json'));
  expect(await file.read()).toBeNull();
  await file.write(null);

  const long = 'x'.repeat(1 << 20);
  await Promise.all([file.write(long), file.write('short'), file.write('last')]);
  expect(await file.read()).toBe('last');
  expect(await readdir(join(folder, 'profile'))).toEqual(['mode.json']);

  // A folder in the way of the unfinished copy.
  const inTheWay = join(folder, 'profile', 'mode.json.tmp');
  await mkdir(inTheWay);
  await expect(file.write('lost')).rejects.toThrow();
  expect(await file.read()).toBe('last');
  await rm(inTheWay, { recursive: true });
  await file.write(null);
  expect(await file.read()).toBeNull();
  await rm(folder, { recursive: true });
});
