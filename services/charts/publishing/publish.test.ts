/*
 * Checks on real folders in a temporary place which of them `dropLeftovers` removes.
 */
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { dropLeftovers } from './publish.ts';

it('writes into no folder of a publication that was stopped, and leaves one alone that is at work', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'publish-'));
  // The parent process is still running, so its folder must stay; this process's own number counts
  // as one that was stopped.
  const kept = ['charts', `charts.${process.ppid}.part`];
  for (const name of [...kept, `charts.${process.pid}.part`, `charts.${process.pid}.old`]) {
    await mkdir(join(parent, name, 'v1'), { recursive: true });
  }
  await dropLeftovers(join(parent, 'charts'));
  expect((await readdir(parent)).sort()).toEqual(kept);
  await rm(parent, { recursive: true });
});
