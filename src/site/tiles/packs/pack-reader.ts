import type { Source } from 'pmtiles';
import { tileName } from '../../../lib/map/tile-place.ts';
import type { FileStore } from '../../storage/file-store.ts';
import { isNotFound } from '../../storage/file-store.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { loadAhead } from '../../ui/loaded-later.tsx';
import { type PackReader, UnreadableTileError } from './pack-protocol.ts';
import { checkPackOnDisk, type PackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

const loadArchives = () => import('pmtiles');
// The first pack may be opened at sea.
loadAhead(loadArchives);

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
    const checked = checkPackOnDisk(pack, await sizeOf(files, pack), now());
    if (checked !== pack) {
      await new PackStore(platform).put(userId, checked);
      return { kind: 'lost', pack: checked };
    }
    const { PMTiles } = await loadArchives();
    const openArchive = () => new PMTiles(new PackFileSource(files, pack.path));
    let archive = openArchive();
    const { minZoom, maxZoom } = await archive.getHeader();
    const { region, source } = pack;
    const read: PackReader['readTile'] = async (z, x, y) => {
      const tile = await archive.getZxy(z, x, y);
      return tile ? new Uint8Array(tile.data) : null;
    };
    const readTile: PackReader['readTile'] = (z, x, y) =>
      read(z, x, y).catch(async (failure: unknown) => {
        if (await isGone(files, pack)) throw failure;
        // The first archive remembers a directory that it couldn't read as unreadable.
        archive = openArchive();
        return read(z, x, y).catch((cause: unknown) => {
          throw new UnreadableTileError(`${region} ${tileName({ z, x, y })}`, { cause });
        });
      });
    return { kind: 'open', reader: { region, source, pack, minZoom, maxZoom, readTile } };
  } catch (failure) {
    const message = failure instanceof Error ? failure.message : String(failure);
    return { kind: 'unreadable', pack, message };
  }
}

/** Null when there is no file. */
const sizeOf = (files: Pick<FileStore, 'size'>, { path }: PackRecord): Promise<number | null> =>
  files.size(path).catch((failure: unknown) => {
    if (isNotFound(failure)) return null;
    throw failure;
  });

/** A file that can't be looked at is no reason to give up the pack. */
const isGone = (files: Pick<FileStore, 'size'>, pack: PackRecord): Promise<boolean> =>
  sizeOf(files, pack).then(
    (size) => size !== pack.expectedBytes,
    () => false,
  );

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
