import { Sha256 } from './sha256.ts';

export type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Whole files and ranges of bytes under relative, plain paths ("packs/nw/12.pmtiles"). A missing
 * file fails with an error named "NotFoundError"; callers test the name, never the message.
 */
export type FileStore = {
  read(path: string): Promise<Bytes>;
  /** At most `length` bytes from `offset`, fewer at the end of the file. */
  readRange(path: string, offset: number, length: number): Promise<Bytes>;
  size(path: string): Promise<number>;
  write(path: string, bytes: Bytes): Promise<void>;
  openWrite(path: string, options?: { append?: boolean }): Promise<FileWriter>;
  /** A missing file is no failure. */
  remove(path: string): Promise<void>;
  exists(path: string): Promise<boolean>;
  /** Free bytes, or null when they cannot be told. */
  freeSpace(): Promise<number | null>;
  /** SHA-256 as 64 lower-case hexadecimal digits. */
  digest(path: string): Promise<string>;
  /** Removes what unfinished writes left behind, save for the target paths in `keep`; answers how many. */
  sweepPartials(keep: readonly string[]): Promise<number>;
  /** Bytes already held for an unfinished write of `path`. */
  partialSize(path: string): Promise<number>;
};

/** An open write. After the first of `close`, `keep` or `abort` the other two do nothing. */
export type FileWriter = {
  /** How many bytes were there already: the next byte lands at this offset. */
  readonly startedAt: number;
  /**
   * Where the device is full, what came before stays for a later `openWrite`, but for the last
   * `ROOM_MARGIN_BYTES`: everything else must still find room.
   */
  write(bytes: Bytes): Promise<void>;
  /** Finishes the file under its own name. */
  close(): Promise<void>;
  /** Leaves what was written for a later `openWrite` with `append`. */
  keep(): Promise<void>;
  abort(): Promise<void>;
};

export const isNotFound = (error: unknown): boolean =>
  error instanceof Error && error.name === 'NotFoundError';

export const writeAfterClose = (path: string): Error => new Error(`write after close on ${path}`);

const DIGEST_WINDOW = 8 * 1024 * 1024;

/** The digest of a file's first `size` bytes, holding one window of it at a time. */
export async function digestByWindows(
  files: Pick<FileStore, 'readRange'>,
  path: string,
  size: number,
): Promise<string> {
  const hasher = new Sha256();
  for (let offset = 0; offset < size; ) {
    const bytes = await files.readRange(path, offset, Math.min(DIGEST_WINDOW, size - offset));
    if (bytes.length === 0) break;
    hasher.update(bytes);
    offset += bytes.length;
  }
  return hasher.hex();
}
