/*
 * Runs the key store against a real temporary folder, whose "keys" sub-folder doesn't exist until
 * the first call.
 */
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { keptKey } from './kept-key.ts';

it('keeps its key, and replaces one that a full disk left empty', () => {
  const folder = mkdtempSync(join(tmpdir(), 'key-'));
  const path = join(folder, 'keys', 'own');
  const key = keptKey(path);
  expect(keptKey(path)).toEqual(key);
  // The mask picks the permission bits of group and others; none may be set.
  expect(statSync(path).mode & 0o077).toBe(0);
  writeFileSync(path, '');
  expect(keptKey(path)).toHaveLength(32);
  rmSync(folder, { recursive: true });
});
