import { createHash } from 'node:crypto';
import {
  APPIMAGE_MARK,
  APPIMAGE_MARK_AT,
  KEY_SECTION,
  SIGNATURE_SECTION,
  VERSION_SECTION,
} from '../src/updates/appimage-signature.ts';
import { type Signer, signDetached } from './openpgp-signing.ts';

// A program file (ELF) with a head before it, in which its version and its signature lie. Only there
// does the updater look for them; the program's own sections stand at its end.

/** Whole pages of memory, also where they are large. */
const HEAD_BYTES = 0x10000;
const TABLE_AT = 0x400;
const SECTION_NAMES = '.shstrtab';
/**
 * Covers the program. Helpers of some desktops run a copy of the file, which they end where its last
 * section does: so it is the last one in the table, too.
 */
const PROGRAM_SECTION = '.program';

/** Of each section its place in the head and its kind (1: data of the program, 3: names). */
const SECTIONS = [
  { name: SECTION_NAMES, offset: 0x800, size: 0x100, kind: 3 },
  { name: VERSION_SECTION, offset: 0x900, size: 0x100, kind: 1 },
  { name: SIGNATURE_SECTION, offset: 0x1000, size: 0x1000, kind: 1 },
  { name: KEY_SECTION, offset: 0x2000, size: 0x2000, kind: 1 },
] as const;

/** Places in the file's header, in its table of what is loaded, and in its table of sections. */
const ELF = { bytes: 64, loads: 32, sections: 40, loadSize: 54, loadCount: 56, sectionSize: 58 };
const SECTION_ENTRY = { bytes: 64, kind: 4, offset: 24, size: 32 };

/** Makes a program an AppImage of this version, not signed yet. */
export function asAppImage(program: Buffer, version: string): Buffer {
  const file = Buffer.alloc(HEAD_BYTES + program.length);
  program.copy(file, HEAD_BYTES);
  program.copy(file, 0, 0, ELF.bytes);
  file.write(APPIMAGE_MARK, APPIMAGE_MARK_AT, 'latin1');
  moveLoads(file);
  writeSections(file);
  write(file, VERSION_SECTION, version);
  return file;
}

/** Writes the signature into the file. */
export function signAppImage(file: Buffer, signer: Signer): void {
  const digest = createHash('sha256').update(file).digest('hex');
  write(file, SIGNATURE_SECTION, signDetached(signer, Buffer.from(digest)));
  write(file, KEY_SECTION, signer.pinned.armoredPublicKey);
}

/** Leaves out what a program has for those who look for faults in it: all that the system doesn't load. */
export function onlyWhatIsLoaded(program: Buffer): Buffer {
  const [at, size] = [
    Number(program.readBigUInt64LE(ELF.loads)),
    program.readUInt16LE(ELF.loadSize),
  ];
  const entries = Array.from(
    { length: program.readUInt16LE(ELF.loadCount) },
    (_, i) => at + i * size,
  );
  const ends = entries.map((entry) =>
    Number(program.readBigUInt64LE(entry + 8) + program.readBigUInt64LE(entry + 32)),
  );
  const loaded = Buffer.from(program.subarray(0, Math.max(...ends)));
  loaded.writeBigUInt64LE(0n, ELF.sections);
  loaded.fill(0, ELF.sectionSize + 2, ELF.bytes);
  return loaded;
}

/** What the system loads stands later in the file now, and at the same place in memory. */
function moveLoads(file: Buffer): void {
  const at = Number(file.readBigUInt64LE(ELF.loads)) + HEAD_BYTES;
  const [size, count] = [file.readUInt16LE(ELF.loadSize), file.readUInt16LE(ELF.loadCount)];
  file.writeBigUInt64LE(BigInt(at), ELF.loads);
  for (let entry = at; entry < at + size * count; entry += size)
    file.writeBigUInt64LE(file.readBigUInt64LE(entry + 8) + BigInt(HEAD_BYTES), entry + 8);
}

function writeSections(file: Buffer): void {
  const program = { offset: HEAD_BYTES, size: file.length - HEAD_BYTES };
  const sections = [...SECTIONS, { name: PROGRAM_SECTION, ...program, kind: 1 }];
  const names = `\0${sections.map(({ name }) => `${name}\0`).join('')}`;
  write(file, SECTION_NAMES, names);
  for (const [index, { name, offset, size, kind }] of sections.entries()) {
    const entry = TABLE_AT + (index + 1) * SECTION_ENTRY.bytes;
    file.writeUInt32LE(names.indexOf(`\0${name}\0`) + 1, entry);
    file.writeUInt32LE(kind, entry + SECTION_ENTRY.kind);
    file.writeBigUInt64LE(BigInt(offset), entry + SECTION_ENTRY.offset);
    file.writeBigUInt64LE(BigInt(size), entry + SECTION_ENTRY.size);
  }
  file.writeBigUInt64LE(BigInt(TABLE_AT), ELF.sections);
  // The size of an entry, how many there are with the empty one, and which one holds the names.
  for (const [index, value] of [SECTION_ENTRY.bytes, sections.length + 1, 1].entries())
    file.writeUInt16LE(value, ELF.sectionSize + index * 2);
}

function write(file: Buffer, name: (typeof SECTIONS)[number]['name'], text: string): void {
  const section = SECTIONS.find((each) => each.name === name);
  if (!section || text.length > section.size) throw new Error(`${name} has no room for its text`);
  file.write(text, section.offset, 'latin1');
}
