import { type FileHandle, open } from 'node:fs/promises';
import { PMTiles, type Source } from 'pmtiles';

/** Reads the tiles of an archive on disk as they lie there, gzipped. */
export class TileArchive {
  readonly #file: FileHandle;
  readonly #archive: PMTiles;

  private constructor(file: FileHandle, path: string) {
    this.#file = file;
    const source: Source = {
      getKey: () => path,
      getBytes: async (offset, length) => {
        const bytes = new Uint8Array(length);
        const { bytesRead } = await file.read(bytes, 0, length, offset);
        return { data: bytes.buffer.slice(0, bytesRead) };
      },
    };
    // Our archives compress their tiles only, and those are passed on compressed.
    this.#archive = new PMTiles(source, undefined, async (bytes) => bytes);
  }

  static async open(path: string): Promise<TileArchive> {
    return new TileArchive(await open(path), path);
  }

  async tile(z: number, x: number, y: number): Promise<Uint8Array | null> {
    const found = await this.#archive.getZxy(z, x, y);
    return found ? new Uint8Array(found.data) : null;
  }

  close(): Promise<void> {
    return this.#file.close();
  }
}
