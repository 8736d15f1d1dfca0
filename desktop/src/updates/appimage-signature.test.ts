import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { appImage } from './appimage.fixture.ts';
import { verifyAppImage, verifyAppImageSync } from './appimage-signature.ts';
import { OTHER_SIGNATURES, RELEASE_KEY, SIGNATURES } from './signatures.fixture.ts';

const NOW = new Date('2027-01-02T12:00:00Z');
const FINGERPRINT = RELEASE_KEY.fingerprint.replace(/ /g, '');
const CHANGED = 'the data is not what was signed — it changed after signing';

const folder = mkdtempSync(join(tmpdir(), 'appimage-'));
const path = join(folder, 'DUDAriva.AppImage');
afterAll(() => rmSync(folder, { recursive: true }));

const release = (signature: string, key = '') =>
  appImage({ payload: 'DUDAriva 1.3.0', signature, key });
const signed = release(SIGNATURES['1.3.0']);
const with_ = (change: (file: Buffer) => unknown) => {
  const file = Buffer.from(signed);
  change(file);
  return file;
};

describe.each([
  ['without holding up the process', verifyAppImage],
  [
    'at once',
    async (...given: Parameters<typeof verifyAppImageSync>) => verifyAppImageSync(...given),
  ],
])('judges a file %s', (_, check) => {
  it.each([
    ['signed', signed, { kind: 'signed', fingerprint: FINGERPRINT }],
    [
      'signed, whatever key it brings along',
      release(SIGNATURES['1.3.0'], 'another key'),
      { kind: 'signed', fingerprint: FINGERPRINT },
    ],
    ['without a signature', release(''), { kind: 'unsigned' }],
    [
      'with one byte changed',
      with_((file) => file.writeUInt8(file.at(-1)! ^ 1, file.length - 1)),
      { kind: 'rejected', detail: CHANGED },
    ],
    [
      'signed by another key',
      release(OTHER_SIGNATURES.byAnotherKey),
      {
        kind: 'rejected',
        detail:
          'signed by a key this build does not trust (40264B33F9D99AF4FE954CA1888ED82208A6325F)',
      },
    ],
    [
      'with words in place of a signature',
      release('signed, honestly'),
      {
        kind: 'rejected',
        detail: 'the signature section holds no readable signature — no "BEGIN PGP SIGNATURE" line',
      },
    ],
    [
      'of the first type',
      with_((file) => file.writeUInt8(1, 10)),
      { kind: 'unverifiable', detail: 'not a type-2 AppImage' },
    ],
    [
      'whose section table lies elsewhere',
      with_((file) => file.writeBigUInt64LE(2n ** 60n, 40)),
      { kind: 'unverifiable', detail: 'the section header table is not within the runtime' },
    ],
    [
      'whose signature runs past its end',
      with_((file) => file.writeBigUInt64LE(2n ** 50n, 64 + 2 * 64 + 32)),
      { kind: 'unverifiable', detail: 'the .sha256_sig section is not within the runtime' },
    ],
    [
      'that is a text',
      Buffer.from('#!/bin/sh'),
      { kind: 'unverifiable', detail: 'not an ELF file' },
    ],
  ])('%s', async (_what, file, verdict) => {
    writeFileSync(path, file);
    expect(await check(path, [RELEASE_KEY], NOW)).toEqual(verdict);
  });

  it('that is not there', async () => {
    expect(await check(join(folder, 'none'), [RELEASE_KEY], NOW)).toMatchObject({
      kind: 'unverifiable',
      detail: expect.stringMatching(/^could not read .*none: /),
    });
  });
});
