import { createHash } from 'node:crypto';
import { mkdir, open, rename, rm } from 'node:fs/promises';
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
 * Writes a PMTiles archive of version 3 from tiles in ascending order of id. Equal tiles are stored
 * once. Directories stay uncompressed, so that a server can hand out the tiles as they lie there.
 */
export async function writeArchive(
  path: string,
  tiles: Iterable<ArchiveTile>,
  about: ArchiveAbout,
): Promise<void> {
  const { entries, contents, dataBytes, addressed } = placeTiles(tiles);
  const { root, leaves } = writeDirectories(entries);
  const metadata = Buffer.from(JSON.stringify(about.metadata));
  const header = writeHeader(about, {
    rootBytes: root.length,
    metadataBytes: metadata.length,
    leafBytes: leaves.length,
    dataBytes,
    addressed,
    entries: entries.length,
    contents: contents.length,
  });

  await mkdir(dirname(path), { recursive: true });
  const unfinished = `${path}.${process.pid}.part`;
  try {
    const file = await open(unfinished, 'w');
    try {
      await file.writev([header, root, metadata, leaves]);
      for (let i = 0; i < contents.length; i += 1000) {
        await file.writev(contents.slice(i, i + 1000));
      }
    } finally {
      await file.close();
    }
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

function placeTiles(tiles: Iterable<ArchiveTile>) {
  const entries: Entry[] = [];
  const contents: Uint8Array[] = [];
  const places = new Map<string, { offset: number; length: number }>();
  let dataBytes = 0;
  let addressed = 0;
  for (const { id, run, data } of tiles) {
    const last = entries.at(-1);
    if (last && id < last.id + last.run) throw new Error(`Tile ${id} is out of order.`);
    const print = createHash('sha1').update(data).digest('base64');
    let place = places.get(print);
    if (!place) {
      place = { offset: dataBytes, length: data.length };
      places.set(print, place);
      contents.push(data);
      dataBytes += data.length;
    }
    addressed += run;
    if (last && last.offset === place.offset && id === last.id + last.run) last.run += run;
    else entries.push({ id, run, ...place });
  }
  return { entries, contents, dataBytes, addressed };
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
  const rootAt = HEADER_BYTES;
  const metadataAt = rootAt + sizes.rootBytes;
  const leavesAt = metadataAt + sizes.metadataBytes;
  const dataAt = leavesAt + sizes.leafBytes;
  const numbers = [
    ...[rootAt, sizes.rootBytes],
    ...[metadataAt, sizes.metadataBytes],
    ...[leavesAt, sizes.leafBytes],
    ...[dataAt, sizes.dataBytes],
    ...[sizes.addressed, sizes.entries, sizes.contents],
  ];
  numbers.forEach((value, i) => {
    header.writeBigUInt64LE(BigInt(value), 8 + 8 * i);
  });
  const clustered = 1;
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
