import { createHash } from 'node:crypto';
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { type PinnedKey, verifyDetachedSignature } from './openpgp-signature.ts';

// A signed AppImage carries its signature in a section of the runtime at its head. What is signed is
// the digest of the file, with that section and the one for the signer's key filled with zeros. The
// section with its version is signed along with the rest.

export const SIGNATURE_SECTION = '.sha256_sig';
export const KEY_SECTION = '.sig_key';
export const VERSION_SECTION = '.version';
export const APPIMAGE_MARK = 'AI\x02';
export const APPIMAGE_MARK_AT = 8;
/** The sections lie in this much of the file. */
export const HEAD_BYTES = 1024 * 1024;
const CHUNK = 4 * 1024 * 1024;

const SECTIONS: readonly string[] = [SIGNATURE_SECTION, KEY_SECTION, VERSION_SECTION];

interface ByteRange {
  offset: number;
  size: number;
}

export type SignatureSlots =
  { signature: ByteRange; key: ByteRange; version: ByteRange | null } | { problem: string };

export type AppImageVerdict =
  /** `version`: as the signed file says itself, or null when it doesn't. */
  | { kind: 'signed'; fingerprint: string; version: string | null }
  | { kind: 'unsigned' }
  | { kind: 'rejected' | 'unverifiable'; detail: string };

/** Whether a pinned key signed the file. Gives way to other work while it reads. */
export async function verifyAppImage(
  path: string,
  keys: readonly PinnedKey[],
  now = new Date(),
): Promise<AppImageVerdict> {
  try {
    const file = await open(path);
    try {
      const { size } = await file.stat();
      const head = Buffer.alloc(Math.min(size, HEAD_BYTES));
      const { bytesRead } = await file.read(head, 0, head.length, 0);
      const found = whatIsSigned(head.subarray(0, bytesRead), size);
      if ('kind' in found) return found;
      const digest = new SlottedDigest(found.slots);
      for (let offset = 0; ; ) {
        const read = await file.read(digest.buffer, 0, CHUNK, offset);
        if (read.bytesRead === 0) break;
        digest.take(read.bytesRead, offset);
        offset += read.bytesRead;
      }
      return judgeAppImage(found.text, digest.hex(), keys, now, found.version);
    } finally {
      await file.close();
    }
  } catch (error) {
    return unreadable(path, error);
  }
}

/** Verifies without waiting, for the moment of installing. */
export function verifyAppImageSync(
  path: string,
  keys: readonly PinnedKey[],
  now = new Date(),
): AppImageVerdict {
  try {
    const file = openSync(path, 'r');
    try {
      const { size } = fstatSync(file);
      const head = Buffer.alloc(Math.min(size, HEAD_BYTES));
      const found = whatIsSigned(head.subarray(0, readSync(file, head, 0, head.length, 0)), size);
      if ('kind' in found) return found;
      const digest = new SlottedDigest(found.slots);
      for (let offset = 0; ; ) {
        const read = readSync(file, digest.buffer, 0, CHUNK, offset);
        if (read === 0) break;
        digest.take(read, offset);
        offset += read;
      }
      return judgeAppImage(found.text, digest.hex(), keys, now, found.version);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    return unreadable(path, error);
  }
}

interface SignedWords {
  /** The signature's text, and what doesn't count for its digest. */
  text: string;
  slots: readonly ByteRange[];
  version: string | null;
}

/** The verdict when there is nothing to check. */
function whatIsSigned(head: Buffer, fileSize: number): AppImageVerdict | SignedWords {
  const slots = findSignatureSlots(head, fileSize);
  if ('problem' in slots) return { kind: 'unverifiable', detail: slots.problem };
  const { signature, key, version } = slots;
  const text = slotText(head, signature);
  if (text === null) return { kind: 'unsigned' };
  return { text, slots: [signature, key], version: version && versionText(head, version) };
}

/** The version that a program file says it is, whoever made it; null when it says none. */
export function versionOf(head: Buffer): string | null {
  const slots = findSignatureSlots(head, head.length);
  return 'problem' in slots ? null : slots.version && versionText(head, slots.version);
}

const versionText = (head: Buffer, section: ByteRange): string | null =>
  slotText(head, section)?.replace(/\0+$/, '') ?? null;

const unreadable = (path: string, error: unknown): AppImageVerdict => ({
  kind: 'unverifiable',
  detail: `could not read ${path}: ${failureMessage(error)}`,
});

/** Reads the file's ELF header, its section headers and their names. */
export function findSignatureSlots(head: Buffer, fileSize: number): SignatureSlots {
  if (head.length < 64 || head.toString('latin1', 0, 4) !== '\x7fELF')
    return { problem: 'not an ELF file' };
  if (head.toString('latin1', APPIMAGE_MARK_AT, APPIMAGE_MARK_AT + 3) !== APPIMAGE_MARK)
    return { problem: 'not a type-2 AppImage' };
  if (head[4] !== 2 || head[5] !== 1) return { problem: 'not a 64-bit little-endian runtime' };
  const [entrySize, count, nameIndex] = [58, 60, 62].map((at) => head.readUInt16LE(at)) as [
    number,
    number,
    number,
  ];
  if (entrySize < 64 || count < 1 || nameIndex >= count)
    return { problem: 'no usable section header table' };
  const table = { offset: Number(head.readBigUInt64LE(40)), size: entrySize * count };
  if (!isWithin(table, head.length))
    return { problem: 'the section header table is not within the runtime' };
  const sectionAt = (index: number) => {
    const at = table.offset + index * entrySize;
    return {
      nameOffset: head.readUInt32LE(at),
      offset: Number(head.readBigUInt64LE(at + 24)),
      size: Number(head.readBigUInt64LE(at + 32)),
    };
  };
  const names = sectionAt(nameIndex);
  if (!isWithin(names, head.length))
    return { problem: 'the section name table is not within the runtime' };
  const nameTable = head.subarray(names.offset, names.offset + names.size);
  const found = new Map<string, ByteRange>();
  for (let index = 0; index < count; index += 1) {
    const { nameOffset, offset, size } = sectionAt(index);
    const end = nameOffset < nameTable.length ? nameTable.indexOf(0, nameOffset) : -1;
    const name = end < 0 ? '' : nameTable.toString('latin1', nameOffset, end);
    if (!SECTIONS.includes(name)) continue;
    if (found.has(name)) return { problem: `two ${name} sections` };
    const section = { offset, size };
    if (size === 0 || !isWithin(section, Math.min(fileSize, head.length)))
      return { problem: `the ${name} section is not within the runtime` };
    found.set(name, section);
  }
  const [signature, key] = [found.get(SIGNATURE_SECTION), found.get(KEY_SECTION)];
  if (!signature || !key) return { problem: 'the runtime has no signature sections' };
  if (!areApart(signature, key)) return { problem: 'the signature and key sections overlap' };
  const version = found.get(VERSION_SECTION) ?? null;
  // What is no part of the digest could be changed by anybody.
  return version && !(areApart(version, signature) && areApart(version, key))
    ? { problem: 'the version is not signed' }
    : { signature, key, version };
}

const areApart = (one: ByteRange, other: ByteRange): boolean =>
  one.offset + one.size <= other.offset || other.offset + other.size <= one.offset;

const isWithin = ({ offset, size }: ByteRange, end: number): boolean =>
  Number.isSafeInteger(offset) && Number.isSafeInteger(size) && offset + size <= end;

/** Null while the section holds nothing but zeros. */
export function slotText(head: Buffer, { offset, size }: ByteRange): string | null {
  const slot = head.subarray(offset, offset + size);
  return slot.every((byte) => byte === 0) ? null : slot.toString('latin1');
}

/** The digest of a file that is read piece by piece, its slots taken as zeros. */
class SlottedDigest {
  readonly buffer = Buffer.alloc(CHUNK);
  readonly #hash = createHash('sha256');
  readonly #slots: readonly ByteRange[];

  constructor(slots: readonly ByteRange[]) {
    this.#slots = slots;
  }

  /** The buffer holds so many bytes, which stand at this place in the file. */
  take(size: number, fileOffset: number): void {
    const chunk = this.buffer.subarray(0, size);
    zeroRanges(chunk, fileOffset, this.#slots);
    this.#hash.update(chunk);
  }

  hex(): string {
    return this.#hash.digest('hex');
  }
}

export function zeroRanges(chunk: Buffer, fileOffset: number, ranges: readonly ByteRange[]): void {
  for (const { offset, size } of ranges) {
    const start = Math.max(0, offset - fileOffset);
    const end = Math.min(chunk.length, offset + size - fileOffset);
    if (start < end) chunk.fill(0, start, end);
  }
}

export function judgeAppImage(
  text: string | null,
  digest: string,
  keys: readonly PinnedKey[],
  now: Date,
  version: string | null = null,
): AppImageVerdict {
  if (text === null) return { kind: 'unsigned' };
  const verdict = verifyDetachedSignature(text, Buffer.from(digest, 'latin1'), keys, now);
  switch (verdict.kind) {
    case 'valid':
      return { kind: 'signed', fingerprint: verdict.fingerprint, version };
    case 'not-pinned': {
      const issuer = verdict.issuer === null ? '' : ` (${verdict.issuer})`;
      return { kind: 'rejected', detail: `signed by a key this build does not trust${issuer}` };
    }
    case 'bad':
      return { kind: 'rejected', detail: verdict.detail };
    case 'malformed': {
      const detail = `the signature section holds no readable signature — ${verdict.detail}`;
      return { kind: 'rejected', detail };
    }
    case 'unsupported':
      return { kind: 'unverifiable', detail: verdict.detail };
  }
}
