/*
 * Judges one signed AppImage and damaged copies of it with both the waiting and the synchronous
 * verifier, which have to reach equal verdicts. The signed file is built and its sections are
 * located while the module loads, because the table rows below need those offsets to place their
 * damage. Each variant is then written to one shared temporary path and checked from disk.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { appImage, MAKER, STRANGER } from './appimage.fixture.ts';
import { findSignatureSlots, verifyAppImage, verifyAppImageSync } from './appimage-signature.ts';

const { fingerprint } = MAKER.pinned;
const CHANGED = 'the data is not what was signed — it changed after signing';

const folder = mkdtempSync(join(tmpdir(), 'appimage-'));
const path = join(folder, 'DUDAriva.AppImage');
afterAll(() => rmSync(folder, { recursive: true }));

const signed = appImage('1.3.0');
const slots = findSignatureSlots(signed, signed.length);
// Narrows the union, and stops here if the fixture itself has no usable sections.
if ('problem' in slots) throw new Error(slots.problem);
const { signature, key, version } = slots;
/** Where the table describes the section at a place. */
const headerOf = (offset: number): number => {
  const entry = Buffer.alloc(8);
  entry.writeBigUInt64LE(BigInt(offset));
  // A section header keeps its file offset 24 bytes in, so a match at 1024 means the header starts
  // at 1000. This relies on the first match for these eight bytes being that field.
  return signed.indexOf(entry) - 24;
};
const with_ = (change: (file: Buffer) => unknown) => {
  // Buffer.from copies the bytes, so damage in one row can't reach another.
  const file = Buffer.from(signed);
  change(file);
  return file;
};

// The synchronous verifier is wrapped in an async function so that the cases can await either one.
describe.each([
  ['without holding up the process', verifyAppImage],
  [
    'at once',
    async (...given: Parameters<typeof verifyAppImageSync>) => verifyAppImageSync(...given),
  ],
])('judges a file %s', (_, check) => {
  // The key section counts as zeros in the digest, so overwriting it changes nothing, while the
  // version is digested and may not change. Byte 10 is the last of the AppImage mark, and 40 holds
  // the section table's offset. 2^60 is no safe integer and 2^50 is one, but reaches past the end:
  // isWithin turns down both.
  it.each([
    ['signed', signed, { kind: 'signed', fingerprint, version: '1.3.0' }],
    [
      'signed, whatever key it brings along',
      with_((file) => file.write('another key', key.offset)),
      { kind: 'signed', fingerprint, version: '1.3.0' },
    ],
    ['without a signature', appImage('1.3.0', null), { kind: 'unsigned' }],
    [
      'with one byte changed',
      with_((file) => file.writeUInt8(file.at(-1)! ^ 1, file.length - 1)),
      { kind: 'rejected', detail: CHANGED },
    ],
    [
      'with another version written into it',
      with_((file) => file.write('9', version!.offset)),
      { kind: 'rejected', detail: CHANGED },
    ],
    [
      'signed by another key',
      appImage('1.3.0', STRANGER),
      {
        kind: 'rejected',
        detail: `signed by a key this build does not trust (${STRANGER.pinned.fingerprint})`,
      },
    ],
    [
      'with words in place of a signature',
      with_((file) => file.fill(0, signature.offset, key.offset).write('honest', signature.offset)),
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
      with_((file) => file.writeBigUInt64LE(2n ** 50n, headerOf(signature.offset) + 32)),
      { kind: 'unverifiable', detail: 'the .sha256_sig section is not within the runtime' },
    ],
    [
      'whose version lies where nothing is signed',
      with_((file) => file.writeBigUInt64LE(BigInt(key.offset), headerOf(version!.offset) + 24)),
      { kind: 'unverifiable', detail: 'the version is not signed' },
    ],
    [
      'that is a text',
      Buffer.from('#!/bin/sh'),
      { kind: 'unverifiable', detail: 'not an ELF file' },
    ],
  ])('%s', async (_what, file, verdict) => {
    writeFileSync(path, file);
    expect(await check(path, [MAKER.pinned])).toEqual(verdict);
  });

  it('that is not there', async () => {
    // A failed open becomes a verdict, not a rejection, so callers handle it like any other file
    // that can't be checked.
    expect(await check(join(folder, 'none'), [MAKER.pinned])).toMatchObject({
      kind: 'unverifiable',
      detail: expect.stringMatching(/^could not read .*none: /),
    });
  });
});
