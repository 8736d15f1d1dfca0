import type { Source } from 'pmtiles';
import type { FileStore } from '../../storage/file-store.ts';
import { isNotFound } from '../../storage/file-store.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import type { PackReader } from './pack-protocol.ts';
import { checkPackOnDisk, type PackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

export type PackOpenResult =
  | { kind: 'open'; reader: PackReader }
  /** The pack's file is missing or has changed; the record has been marked accordingly. */
  | { kind: 'lost'; pack: PackRecord }
  | { kind: 'unreadable'; pack: PackRecord; message: string };

/** Opens a pack that is still whole. */
export async function openPackReader(
  platform: Pick<HostPlatform, 'files' | 'records'>,
  userId: string,
  pack: PackRecord,
  now: () => number = Date.now,
): Promise<PackOpenResult> {
  const { files } = platform;
  try {
    const size = await files.size(pack.path).catch((failure: unknown) => {
      if (isNotFound(failure)) return null;
      throw failure;
    });
    const checked = checkPackOnDisk(pack, size, now());
    if (checked !== pack) {
      await new PackStore(platform).put(userId, checked);
      return { kind: 'lost', pack: checked };
    }
    const { PMTiles } = await import('pmtiles');
    const archive = new PMTiles(new PackFileSource(files, pack.path));
    const { minZoom, maxZoom } = await archive.getHeader();
    const { region, source } = pack;
    const readTile: PackReader['readTile'] = async (z, x, y) => {
      const tile = await archive.getZxy(z, x, y);
      return tile ? new Uint8Array(tile.data) : null;
    };
    return { kind: 'open', reader: { region, source, pack, minZoom, maxZoom, readTile } };
  } catch (failure) {
    const message = failure instanceof Error ? failure.message : String(failure);
    return { kind: 'unreadable', pack, message };
  }
}

/** Reads a stored pack piece by piece. */
class PackFileSource implements Source {
  readonly #files: Pick<FileStore, 'readRange'>;
  readonly #path: string;

  constructor(files: Pick<FileStore, 'readRange'>, path: string) {
    this.#files = files;
    this.#path = path;
  }

  getKey = (): string => this.#path;

  async getBytes(offset: number, length: number): Promise<{ data: ArrayBuffer }> {
    const bytes = await this.#files.readRange(this.#path, offset, length);
    const isWhole = bytes.byteLength === bytes.buffer.byteLength;
    return { data: isWhole ? bytes.buffer : bytes.slice().buffer };
  }
}
