import type { Dirent } from 'node:fs';
import { type FileHandle, open, readdir, rename, rm, unlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileWriterStart } from '../../../src/desktop-bridge/channel-values.ts';
import { heardElsewhere } from '../../../src/lib/dropped-failures.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { ROOM_MARGIN_BYTES } from '../../../src/lib/room-margin.ts';
import { tellsFullDisk } from '../../../src/lib/tells-full-disk.ts';

/**
 * A file appears under its name only when it is whole. Until then its bytes are in a ".part" file
 * beside it, which outlives a writer that stops half way.
 */
export const partOf = (file: string): string => `${file}.part`;

/** Who writes: a page, or the core's own downloads. Neither can touch the other's writers. */
export type WriterOwner = 'renderer' | 'overnight';

interface OpenWriter {
  owner: WriterOwner;
  handle: FileHandle;
  part: string;
  target: string;
  /** Chunks go one after another; fails when one of them did. */
  lastChunk: Promise<void>;
}

/** The whole file at once. After a power cut there is the old file or the new one. */
export async function replaceFile(file: string, bytes: Uint8Array): Promise<void> {
  const part = partOf(file);
  try {
    await writeFile(part, bytes, { flush: true });
    await rename(part, file);
  } catch (failure) {
    await removed(part);
    throw failure;
  }
}

/** Files that arrive piece by piece. A writer that is gone, or another owner's, counts as closed. */
export class PartWriters {
  readonly #open = new Map<number, OpenWriter>();
  #lastId = 0;

  /** Parts that are being written now. */
  get parts(): string[] {
    return [...this.#open.values()].map(({ part }) => part);
  }

  async open(target: string, append: boolean, owner: WriterOwner): Promise<FileWriterStart> {
    const part = partOf(target);
    const handle = await open(part, append ? 'a' : 'w').catch(async (failure: unknown) => {
      if (!append) await removed(part);
      throw failure;
    });
    const startedAt = append ? (await handle.stat()).size : 0;
    this.#lastId += 1;
    this.#open.set(this.#lastId, { owner, handle, part, target, lastChunk: Promise.resolve() });
    return { id: this.#lastId, startedAt };
  }

  /** A chunk that can't be written ends its writer. Of the part a full disk leaves all but the margin. */
  async write(id: number, bytes: Uint8Array, owner: WriterOwner): Promise<void> {
    const writer = this.#open.get(id);
    if (writer?.owner !== owner) throw new Error(`no open writer ${id}`);
    writer.lastChunk = writer.lastChunk.then(() => writer.handle.appendFile(bytes));
    try {
      await writer.lastChunk;
    } catch (failure) {
      if (this.#take(id, owner)) await (isFull(failure) ? makeRoom(writer) : discard(writer));
      throw failure;
    }
  }

  /** Closes the part and gives the file its own name. */
  async close(id: number, owner: WriterOwner): Promise<void> {
    const writer = this.#take(id, owner);
    if (!writer) return;
    const { handle, part, target } = writer;
    try {
      await writer.lastChunk;
      await handle.sync();
      await handle.close();
      await rename(part, target);
    } catch (failure) {
      await discard(writer);
      throw failure;
    }
  }

  /** Leaves the part for a later writer that appends. */
  async keep(id: number, owner: WriterOwner): Promise<void> {
    const writer = this.#take(id, owner);
    await writer?.lastChunk.catch(heardElsewhere);
    await writer?.handle.close();
  }

  async abort(id: number, owner: WriterOwner): Promise<void> {
    const writer = this.#take(id, owner);
    if (writer) await discard(writer);
  }

  async keepAll(owner: WriterOwner): Promise<void> {
    await Promise.allSettled([...this.#open.keys()].map((id) => this.keep(id, owner)));
  }

  #take(id: number, owner: WriterOwner): OpenWriter | null {
    const writer = this.#open.get(id);
    if (writer?.owner !== owner) return null;
    this.#open.delete(id);
    return writer;
  }
}

/** Deletes every part under a folder but the spared ones; answers how many there were. */
export async function sweepParts(folder: string, spared: ReadonlySet<string>): Promise<number> {
  // Without the folder there are no parts.
  const entries: Dirent[] = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const counts = await Promise.all(
    entries.map(async (entry) => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return sweepParts(path, spared);
      if (!entry.name.endsWith('.part') || spared.has(path)) return 0;
      return unlink(path).then(
        () => 1,
        () => 0,
      );
    }),
  );
  return counts.reduce((sum, count) => sum + count, 0);
}

const isFull = (failure: unknown): boolean => tellsFullDisk(failureMessage(failure));

async function makeRoom(writer: OpenWriter): Promise<void> {
  const { handle } = writer;
  try {
    const left = (await handle.stat()).size - ROOM_MARGIN_BYTES;
    if (left <= 0) return await discard(writer);
    await handle.truncate(left);
    await handle.close();
  } catch {
    await discard(writer);
  }
}

async function discard({ handle, part }: OpenWriter): Promise<void> {
  // The part is deleted even if it can't be closed.
  await handle.close().catch(() => {});
  await removed(part);
}

/** What can't be removed now is swept at the next start. */
const removed = (file: string): Promise<void> => rm(file, { force: true }).catch(() => {});
