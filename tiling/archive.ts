import { createHash } from 'node:crypto';
import { type FileHandle, mkdir, open, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Tiles of one content: `run` of them, one after another in the archive's order of ids. */
export interface ArchiveTile {
  id: number;
  run: number;
  /** Gzipped, as it travels. */
  data: Uint8Array;
}

export interface ArchiveAbout {
  minZoom: number;
  maxZoom: number;
  /** West, south, east, north in degrees. */
  bounds: [number, number, number, number];
  metadata: Record<string, unknown>;
}

interface Entry {
  id: number;
  run: number;
  offset: number;
  length: number;
}

const HEADER_BYTES = 127;
/** Readers fetch the header and the root directory in one go of this size. */
const FIRST_READ_BYTES = 16_384;
const SMALLEST_LEAF = 4_096;

const UNCOMPRESSED = 1;
const GZIPPED = 2;
const VECTOR_TILES = 1;

/**
 * Writes a PMTiles archive of version 3 from tiles in any order. Equal tiles are stored once. Directories
 * stay uncompressed, so that a server can hand out the tiles as they lie there.
 */
export async function writeArchive(
  path: string,
  tiles: Iterable<ArchiveTile> | AsyncIterable<ArchiveTile>,
  about: ArchiveAbout,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const unfinished = `${path}.${process.pid}.part`;
  try {
    const file = await open(unfinished, 'w');
    try {
      const { entries, contents, dataBytes, addressed } = await writeTiles(file, tiles);
      const { root, leaves } = writeDirectories(entries);
      const metadata = Buffer.from(JSON.stringify(about.metadata));
      await file.writev([leaves, metadata], FIRST_READ_BYTES + dataBytes);
      const header = writeHeader(about, {
        rootBytes: root.length,
        metadataBytes: metadata.length,
        leafBytes: leaves.length,
        dataBytes,
        addressed,
        entries: entries.length,
        contents,
      });
      await file.writev([header, root], 0);
      // Or a power cut could leave its name on half of it.
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

/** The tiles come after the room of the first read, since the directories aren't known before them. */
async function writeTiles(
  file: FileHandle,
  tiles: Iterable<ArchiveTile> | AsyncIterable<ArchiveTile>,
) {
  const places = new Map<string, { offset: number; length: number }>();
  const placed: Entry[] = [];
  let dataBytes = 0;
  let addressed = 0;
  let unwritten: Uint8Array[] = [];
  let unwrittenAt = FIRST_READ_BYTES;
  const write = async () => {
    if (unwritten.length > 0) await file.writev(unwritten, unwrittenAt);
    unwritten = [];
    unwrittenAt = FIRST_READ_BYTES + dataBytes;
  };
  for await (const { id, run, data } of tiles) {
    const print = createHash('sha1').update(data).digest('base64');
    let place = places.get(print);
    if (!place) {
      place = { offset: dataBytes, length: data.length };
      places.set(print, place);
      unwritten.push(data);
      dataBytes += data.length;
      if (unwritten.length >= 1000) await write();
    }
    addressed += run;
    placed.push({ id, run, ...place });
  }
  await write();
  const entries: Entry[] = [];
  for (const entry of placed.sort((a, b) => a.id - b.id)) {
    const last = entries.at(-1);
    if (last && entry.id < last.id + last.run) throw new Error(`Tile ${entry.id} comes twice.`);
    if (last && last.offset === entry.offset && entry.id === last.id + last.run) {
      last.run += entry.run;
    } else entries.push(entry);
  }
  return { entries, contents: places.size, dataBytes, addressed };
}

/** One directory when it fits into the reader's first read, else leaves under a small root. */
function writeDirectories(entries: Entry[]): { root: Buffer; leaves: Buffer } {
  const whole = writeDirectory(entries);
  const room = FIRST_READ_BYTES - HEADER_BYTES;
  if (whole.length <= room) return { root: whole, leaves: Buffer.alloc(0) };
  for (let size = SMALLEST_LEAF; ; size *= 2) {
    const leaves: Buffer[] = [];
    const pointers: Entry[] = [];
    let offset = 0;
    for (let i = 0; i < entries.length; i += size) {
      const leaf = writeDirectory(entries.slice(i, i + size));
      leaves.push(leaf);
      // A run of 0 says that the entry points to a leaf.
      pointers.push({ id: entries[i]!.id, run: 0, offset, length: leaf.length });
      offset += leaf.length;
    }
    const root = writeDirectory(pointers);
    if (root.length <= room) return { root, leaves: Buffer.concat(leaves) };
  }
}

function writeDirectory(entries: Entry[]): Buffer {
  const bytes: number[] = [];
  const varint = (value: number) => {
    let rest = value;
    while (rest >= 0x80) {
      bytes.push((rest % 0x80) | 0x80);
      rest = Math.floor(rest / 0x80);
    }
    bytes.push(rest);
  };
  varint(entries.length);
  entries.forEach(({ id }, i) => {
    varint(id - (entries[i - 1]?.id ?? 0));
  });
  for (const { run } of entries) varint(run);
  for (const { length } of entries) varint(length);
  entries.forEach(({ offset }, i) => {
    const before = entries[i - 1];
    varint(before && offset === before.offset + before.length ? 0 : offset + 1);
  });
  return Buffer.from(bytes);
}

interface Sizes {
  rootBytes: number;
  metadataBytes: number;
  leafBytes: number;
  dataBytes: number;
  addressed: number;
  entries: number;
  contents: number;
}

function writeHeader({ minZoom, maxZoom, bounds }: ArchiveAbout, sizes: Sizes): Buffer {
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('PMTiles');
  header.writeUInt8(3, 7);
  const leavesAt = FIRST_READ_BYTES + sizes.dataBytes;
  const numbers = [
    ...[HEADER_BYTES, sizes.rootBytes],
    ...[leavesAt + sizes.leafBytes, sizes.metadataBytes],
    ...[leavesAt, sizes.leafBytes],
    ...[FIRST_READ_BYTES, sizes.dataBytes],
    ...[sizes.addressed, sizes.entries, sizes.contents],
  ];
  numbers.forEach((value, i) => {
    header.writeBigUInt64LE(BigInt(value), 8 + 8 * i);
  });
  const clustered = 0;
  header.set([clustered, UNCOMPRESSED, GZIPPED, VECTOR_TILES, minZoom, maxZoom], 96);
  const [west, south, east, north] = bounds;
  const degrees = (value: number, at: number) => header.writeInt32LE(Math.round(value * 1e7), at);
  [west, south, east, north].forEach((value, i) => {
    degrees(value, 102 + 4 * i);
  });
  header.writeUInt8(minZoom, 118);
  degrees((west + east) / 2, 119);
  degrees((south + north) / 2, 123);
  return header;
}
