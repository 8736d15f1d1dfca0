import { join } from 'node:path';
import {
  type BridgeResult,
  countProblem,
  err,
  ok,
} from '../../../src/desktop-bridge/bridge-result.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { readOwnFile } from '../../shell/own-files.ts';

export const BASEMAP_DIRNAME = 'basemap';
export const BASEMAP_FILENAME = 'ZAVO_BASE.pmtiles';

type Archive = BridgeResult<Uint8Array<ArrayBuffer>>;

/**
 * The world basemap that ships with the application, so that a chart without any network still has
 * its land. The file is small: it is read once, when a page first asks, and kept.
 */
export class EmbeddedBasemap {
  readonly path: string;
  #archive: Promise<Archive> | null = null;

  constructor(bundleFolder: string) {
    this.path = join(bundleFolder, BASEMAP_DIRNAME, BASEMAP_FILENAME);
  }

  async size(): Promise<BridgeResult<number>> {
    const archive = await this.#load();
    return archive.status === 'ok' ? ok(archive.value.length) : archive;
  }

  /** At most `length` bytes; past the end there are none. */
  async readRange(offset: number, length: number): Promise<BridgeResult<Uint8Array<ArrayBuffer>>> {
    const problem =
      countProblem('readRange offset', offset) ?? countProblem('readRange length', length);
    if (problem) return problem;
    const archive = await this.#load();
    // A copy: the page's share must not carry the whole archive's memory with it.
    return archive.status === 'ok' ? ok(archive.value.slice(offset, offset + length)) : archive;
  }

  /** A file that could not be read stays unread until the application starts again. */
  #load(): Promise<Archive> {
    this.#archive ??= readOwnFile(this.path).then(
      (bytes) =>
        bytes
          ? ok(new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length))
          : err('NotFoundError', `no embedded basemap at "${this.path}"`),
      (failure: unknown) => err('BasemapReadError', failureMessage(failure)),
    );
    return this.#archive;
  }
}
