import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { openHostStores } from './host-stores.ts';
import { hostFileIo, type ProtectedStorage, secureFile } from './hub-secure-store.ts';

const folder = mkdtempSync(join(tmpdir(), 'host-files-'));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const keyring = { available: true, locked: false, basic: false };
const storage: ProtectedStorage = {
  isAvailable: () => keyring.available,
  isBasicText: () => keyring.basic,
  seal: (text) => Buffer.from(text).reverse(),
  unseal(bytes) {
    if (keyring.locked) throw new Error('locked');
    return Buffer.from(bytes).reverse().toString();
  },
};
const path = join(folder, 'host', 'identity.bin');
const file = secureFile(path, { storage, io: hostFileIo });

it('seals where the system can, reads both kinds, and tells a locked file from a damaged one', () => {
  keyring.available = false;
  file.save('{}');
  expect(readFileSync(path).toString('latin1')).toBe('ZAVOSS1P{}');
  expect(file.protection()).toBe('none');
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(statSync(join(folder, 'host')).mode & 0o777).toBe(0o700);

  keyring.available = true;
  expect(file.load()).toBe('{}');
  file.save('secret');
  expect(readFileSync(path).includes('secret')).toBe(false);
  expect([file.load(), file.protection()]).toEqual(['secret', 'os']);
  keyring.basic = true;
  expect(file.protection()).toBe('obfuscated');

  keyring.locked = true;
  expect([file.load(), file.isLocked()]).toEqual([null, true]);
  for (const damaged of ['', 'ZAVOSS1', 'ZAVOSS1X{}', '{"v":1}']) {
    writeFileSync(path, damaged);
    expect([file.load(), file.isLocked()]).toEqual([null, false]);
  }
});

it('takes the identity, the devices and the networks back together once the keyring opens', () => {
  Object.assign(keyring, { available: true, locked: false, basic: false });
  const open = () => openHostStores(join(folder, 'boat'), { storage, io: hostFileIo });
  const first = open();
  first.identity.save('one');
  first.devices.save('phones of one');

  keyring.locked = true;
  for (const start of [1, 2]) {
    const between = open();
    // Plain, or the next start would find two that are locked.
    expect([between.identity.load(), between.identity.protection()]).toEqual([
      start === 1 ? null : 'two',
      'none',
    ]);
    for (const file of Object.values(between)) file.save('two');
  }
  keyring.locked = false;
  for (let start = 0; start < 2; start++) {
    const { identity, devices, approvals } = open();
    expect([identity.load(), devices.load(), approvals.load()]).toEqual([
      'one',
      'phones of one',
      '',
    ]);
    expect(identity.protection()).toBe('os');
  }
});
