/*
 * Carries out file operations inside one root folder and turns their outcomes into result records.
 * Most calls that take a path go through `#at`, which resolves it first and gives a thrown failure
 * an error code; `#reading` and `#writing` build on it. Writing in pieces starts with `openWrite`,
 * which checks the path and answers an id; chunks follow under that id, and closing, keeping or
 * aborting ends it. The bytes gather in a part file until then. Removing and sweeping ask the
 * shared `PartWriters` which parts are in use, so that they don't delete one under its writer.
 */
import { createHash } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import {
  access,
  type FileHandle,
  mkdir,
  open,
  readFile,
  stat,
  statfs,
  truncate,
  unlink,
} from 'node:fs/promises';
import { dirname } from 'node:path';
import {
  type BridgeResult,
  countProblem,
  err,
  ok,
} from '../../../src/desktop-bridge/bridge-result.ts';
import type { FileWriterStart } from '../../../src/desktop-bridge/channel-values.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { ChartStoreRequests } from './file-requests.ts';
import { PartWriters, partOf, replaceFile, sweepParts, type WriterOwner } from './part-files.ts';
import { isMissing, StorePaths } from './store-paths.ts';

type Bytes = Uint8Array<ArrayBuffer>;

/**
 * A digest reads the file in pieces of this size, 8 MiB, so that a large pack is never in memory
 * whole.
 */
const DIGEST_PIECE_BYTES = 8 * 1024 * 1024;

/** The chart store: files under one folder of the profile. Every operation answers, none throws. */
export class DesktopFiles implements ChartStoreRequests {
  readonly #paths: StorePaths;
  /**
   * Holds the open writers of all owners; its `parts` are the files that `remove` and
   * `sweepPartials` must leave alone.
   */
  readonly #writers = new PartWriters();

  constructor(root: string) {
    this.#paths = new StorePaths(root);
  }

  /** Resolves a path by its text alone; links are not followed. */
  absolutePathFor(path: string): BridgeResult<string> {
    return this.#paths.absolute(path);
  }

  read(path: string): Promise<BridgeResult<Bytes>> {
    return this.#reading(path, async (file) => {
      const { buffer, byteOffset, length } = await readFile(file);
      // A view and no copy. Offset and length are needed because a Buffer may be a slice of a
      // larger ArrayBuffer.
      return new Uint8Array(buffer, byteOffset, length);
    });
  }

  async readRange(path: string, offset: number, length: number): Promise<BridgeResult<Bytes>> {
    const problem =
      countProblem('readRange offset', offset) ?? countProblem('readRange length', length);
    // Numbers are checked before the path, so an offset of 1.5 is a RangeError even where no file
    // exists.
    if (problem) return problem;
    return this.#reading(path, async (file) => {
      // Answered without opening anything, so an empty range of a missing file succeeds; the path
      // has still been checked.
      if (length === 0) return new Uint8Array(0);
      // `await using` closes the handle even when the read fails.
      await using handle = await open(file);
      return await readPiece(handle, offset, length);
    });
  }

  digest(path: string): Promise<BridgeResult<string>> {
    return this.#reading(path, async (file) => {
      const hash = createHash('sha256');
      // A failure to open the file surfaces in this loop, so `#reading` can tell a missing file
      // from other failures.
      for await (const piece of createReadStream(file, { highWaterMark: DIGEST_PIECE_BYTES }))
        hash.update(piece);
      return hash.digest('hex');
    });
  }

  size(path: string): Promise<BridgeResult<number>> {
    return this.#at(path, 'FileStatError', async (file) => {
      const found = await statOf(file);
      if (!found) return notFound(path);
      return found.isFile() ? ok(found.size) : notAFile(path);
    });
  }

  exists(path: string): Promise<BridgeResult<boolean>> {
    return this.#at(path, 'FileStatError', async (file) => {
      const found = await statOf(file);
      if (!found) return ok(false);
      if (!found.isFile()) return notAFile(path);
      // Rejects when the file is there but can't be read, which then becomes a FileStatError
      // instead of `true`.
      await access(file, constants.R_OK);
      return ok(true);
    });
  }

  /** Also what there is of an unfinished one, unless it is being written. A missing file is no failure. */
  remove(path: string): Promise<BridgeResult<null>> {
    return this.#at(path, 'FileRemoveError', async (file) => {
      // Only a missing file is passed over. Any other failure, such as a folder at this path, ends
      // the removal before the part is touched.
      await unlink(file).catch(nullIfMissing);
      const part = partOf(file);
      if (!this.#writers.parts.includes(part)) await unlink(part).catch(nullIfMissing);
      return ok(null);
    });
  }

  write(path: string, bytes: Uint8Array): Promise<BridgeResult<null>> {
    return this.#writing(path, async (file) => {
      await replaceFile(file, bytes);
      return null;
    });
  }

  /**
   * The page's handlers pass no owner, so their calls count as 'renderer'. Code that writes on its
   * own names another owner, which keeps a page from reaching its writers by guessing an id.
   */
  openWrite(
    path: string,
    append = false,
    owner: WriterOwner = 'renderer',
  ): Promise<BridgeResult<FileWriterStart>> {
    return this.#writing(path, (file) => this.#writers.open(file, append, owner));
  }

  /**
   * Takes no path: `openWrite` has checked it, and the id stands for it from then on.
   */
  writeChunk(id: number, bytes: Uint8Array, owner: WriterOwner = 'renderer') {
    return written(this.#writers.write(id, bytes, owner));
  }

  closeWrite(id: number, owner: WriterOwner = 'renderer') {
    return written(this.#writers.close(id, owner));
  }

  keepWrite(id: number, owner: WriterOwner = 'renderer') {
    return written(this.#writers.keep(id, owner));
  }

  abortWrite(id: number, owner: WriterOwner = 'renderer') {
    return written(this.#writers.abort(id, owner));
  }

  /** When the page that wrote is gone: a later one can go on with the parts. */
  closeAllWriters(owner: WriterOwner = 'renderer'): Promise<void> {
    return this.#writers.keepAll(owner);
  }

  /**
   * Answers 0 when there is no part, so the result can serve directly as the offset to resume
   * from.
   */
  partialSize(path: string): Promise<BridgeResult<number>> {
    return this.#at(path, 'FileStatError', async (file) =>
      ok((await statOf(partOf(file)))?.size ?? 0),
    );
  }

  /** Cuts the part to at most `count` bytes; answers how many it has then. */
  async truncatePartial(path: string, count: number): Promise<BridgeResult<number>> {
    const problem = countProblem('truncatePartial length', count);
    if (problem) return problem;
    return this.#at(path, 'FileWriteError', async (file) => {
      const size = (await statOf(partOf(file)))?.size ?? 0;
      // `truncate` would fill a shorter file with zeros up to `count`, so it only runs when there
      // is something to cut: 100 bytes cut to 40 become 40, and a later 60 leaves them at 40.
      if (size > count) await truncate(partOf(file), count);
      return ok(Math.min(size, count));
    });
  }

  /** Deletes the parts that nobody goes on with; answers how many there were. */
  async sweepPartials(keep: readonly string[] = []): Promise<BridgeResult<number>> {
    const kept = keep.map((path) => this.absolutePathFor(path));
    // A path that can't be resolved names no part in this store, so it is dropped and the sweep
    // goes on.
    const spared = kept.flatMap((file) => (file.status === 'ok' ? [partOf(file.value)] : []));
    return ok(await sweepParts(this.#paths.root, new Set([...spared, ...this.#writers.parts])));
  }

  /** Free bytes of the store's disk, or null when they can't be told. */
  async freeSpace(): Promise<BridgeResult<number | null>> {
    try {
      // `statfs` needs a folder that exists, and before the first write there may be none.
      await mkdir(this.#paths.root, { recursive: true });
      const { bavail, bsize } = await statfs(this.#paths.root);
      return ok(Math.max(0, bavail * bsize));
    } catch {
      return ok(null);
    }
  }

  /** `code` names a failure that the action itself doesn't answer. */
  async #at<Value>(
    path: string,
    code: string,
    act: (file: string) => Promise<BridgeResult<Value>>,
  ): Promise<BridgeResult<Value>> {
    const file = await this.#paths.resolve(path);
    if (file.status === 'error') return file;
    // `act` has to be async: a failure thrown synchronously would miss this catch and reject the
    // caller's promise.
    return act(file.value).catch((failure: unknown) => err(code, failureMessage(failure)));
  }

  #reading<Value>(
    path: string,
    read: (file: string) => Promise<Value>,
  ): Promise<BridgeResult<Value>> {
    return this.#at(path, 'FileReadError', async (file) => {
      // Null stands for a missing file here, so `read` must never resolve to null for any other
      // reason.
      const value = await read(file).catch(nullIfMissing);
      return value === null ? notFound(path) : ok(value);
    });
  }

  #writing<Value>(
    path: string,
    write: (file: string) => Promise<Value>,
  ): Promise<BridgeResult<Value>> {
    return this.#at(path, 'FileWriteError', async (file) => {
      // The part is a file of its own, and could be a link where the target is none.
      const part = await this.#paths.resolve(partOf(path));
      if (part.status === 'error') return part;
      // Only after both paths have passed, so that a refused one leaves no folders behind.
      await mkdir(dirname(file), { recursive: true });
      return ok(await write(file));
    });
  }
}

const notFound = (path: string) => err('NotFoundError', `no file at "${path}"`);
const notAFile = (path: string) => err('FileTypeError', `"${path}" is not a file`);

/**
 * Gives any rejection of a writer the same code, be it a full disk or an id that is no longer
 * open.
 */
const written = (writing: Promise<void>): Promise<BridgeResult<null>> =>
  writing.then(
    () => ok(null),
    (failure: unknown) => err('FileWriteError', failureMessage(failure)),
  );

/** At most `length` bytes; past the end of the file there are none. */
async function readPiece(handle: FileHandle, offset: number, length: number): Promise<Bytes> {
  const { size } = await handle.stat();
  // Sized by what the file can give, not by what was asked. With 8 bytes, offset 6 and length 100
  // give min(100, 2) = 2; offset 9 gives -1, which becomes 0.
  const bytes = new Uint8Array(Math.max(0, Math.min(length, size - offset)));
  let filled = 0;
  // One read may return fewer bytes than asked, so it goes on from where the last one stopped.
  while (filled < bytes.length) {
    const { bytesRead } = await handle.read(bytes, filled, bytes.length - filled, offset + filled);
    // The file has shrunk since its size was taken; without this the loop would never end.
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return bytes.subarray(0, filled);
}

const statOf = (file: string) => stat(file).catch(nullIfMissing);

/**
 * For use in `catch`: turns "missing" into null and throws everything else again, so that real
 * failures still reach `#at`.
 */
function nullIfMissing(failure: unknown): null {
  if (isMissing(failure)) return null;
  throw failure;
}
