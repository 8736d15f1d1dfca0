import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { macInstaller } from './mac-installer.ts';

const folder = mkdtempSync(join(tmpdir(), 'mac-'));
afterAll(() => rmSync(folder, { recursive: true }));

it('puts an application in the place of the old one only when it says itself that it is newer', async () => {
  // The program is made as a folder, which is enough: just its path is used.
  const program = join(folder, 'DUDAriva.app', 'Contents', 'MacOS', 'DUDAriva');
  mkdirSync(program, { recursive: true });
  let version = '1.0.0';
  // The last word for `ditto` is the folder to unpack into. The `new` folder marks the bundle, so
  // that it can be recognised after the swap.
  const installer = macInstaller('1.2.3', program, async (command, words) => {
    if (command === 'ditto') mkdirSync(join(words.at(-1)!, 'New.app', 'new'), { recursive: true });
    const output = command === 'plutil' ? `${version}\n` : 'designated => anchor';
    return { ok: true, output, errors: '' };
  });
  await expect(installer.judge('2.zip', '2.0.0')).rejects.toThrow(
    'DUDAriva 2.0.0 was not installed: it is version 1.0.0',
  );
  // The refused judgement left no successor, so there is nothing to install.
  expect(() => installer.install('2.zip', '2.0.0', false)).toThrow();
  version = '2.0.0';
  await installer.judge('2.zip', '2.0.0');
  expect(installer.install('2.zip', '2.0.0', false)).toEqual({ program });
  expect(existsSync(join(folder, 'DUDAriva.app', 'new'))).toBe(true);
  // The unpacking folder, with the old application in it, is gone too.
  expect(readdirSync(folder)).toEqual(['DUDAriva.app']);
});
