import { readSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { type Header, PMTiles, type Source, tileIdToZxy } from 'pmtiles';

/** Reads the tiles of an archive on disk as they lie there, gzipped. */
export class TileArchive {
  readonly #archive: PMTiles;
  readonly close: () => Promise<void>;
  readonly #readNow: (offset: number, length: number) => Uint8Array;

  private constructor({ source, close, readNow }: Awaited<ReturnType<typeof fileSource>>) {
    // Our archives compress their tiles only, and those are passed on compressed.
    this.#archive = new PMTiles(source, undefined, async (bytes) => bytes);
    this.close = close;
    this.#readNow = readNow;
  }

  static async open(path: string): Promise<TileArchive> {
    return new TileArchive(await fileSource(path));
  }

  async tile(z: number, x: number, y: number): Promise<Uint8Array | null> {
    const found = await this.#archive.getZxy(z, x, y);
    return found ? new Uint8Array(found.data) : null;
  }

  /** Of all tiles, equal ones counted each. */
  async count(): Promise<number> {
    return (await this.#archive.getHeader()).numAddressedTiles;
  }

  /** Where there are tiles, those of far views first. */
  async *places(): AsyncGenerator<TilePlace> {
    for await (const { places } of this.runs()) yield* places;
  }

  /** The same, with what lies there: equal tiles that follow each other are one run. */
  async *runs(): AsyncGenerator<TileRun> {
    const header = await this.#archive.getHeader();
    yield* this.#runsIn(header, header.rootDirectoryOffset, header.rootDirectoryLength);
  }

  async *#runsIn(header: Header, at: number, bytes: number): AsyncGenerator<TileRun> {
    const { cache, source } = this.#archive;
    for (const entry of await cache.getDirectory(source, at, bytes, header)) {
      const { tileId, runLength, offset, length } = entry;
      // An entry without tiles names a directory further down.
      if (runLength === 0) {
        yield* this.#runsIn(header, header.leafDirectoryOffset + offset, length);
        continue;
      }
      yield {
        places: Array.from({ length: runLength }, (_, i) => tileIdToZxy(tileId + i)),
        read: () => this.#readNow(header.tileDataOffset + offset, length),
      };
    }
  }
}

interface TileRun {
  places: TilePlace[];
  /** At once: for a hundred thousand tiles, to wait takes longer than to read. */
  read(): Uint8Array;
}

export type TilePlace = readonly [z: number, x: number, y: number];

/** Lets an archive reader read a file; the caller closes it. */
export async function fileSource(path: string): Promise<{
  source: Source;
  close: () => Promise<void>;
  readNow: (offset: number, length: number) => Uint8Array;
}> {
  const file = await open(path);
  return {
    source: {
      getKey: () => path,
      getBytes: async (offset, length) => {
        const bytes = new Uint8Array(length);
        const { bytesRead } = await file.read(bytes, 0, length, offset);
        return { data: bytes.buffer.slice(0, bytesRead) };
      },
    },
    close: () => file.close(),
    readNow: (offset, length) => {
      const bytes = new Uint8Array(length);
      readSync(file.fd, bytes, 0, length, offset);
      return bytes;
    },
  };
}
