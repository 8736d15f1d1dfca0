/*
 * Checks the file store over the desktop bridge against two bridges that keep their files in a
 * map. One has whole-file calls alone, the other adds streamed writes to a ".part" entry beside
 * the target. A test calls the store or a writer, the bridge answers with a good or bad result,
 * and the store turns that into a value or a thrown error. The map is exposed as `disk`, so a test
 * can see what has really been written.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import type { BridgeResult, FilesBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { createBridgeFileStore } from './desktop-platform.ts';
import type { Bytes } from './file-store.ts';

const bytes = (text: string): Bytes => new TextEncoder().encode(text);
const text = (data: Uint8Array) => new TextDecoder().decode(data);
const ok = async <T>(value: T): Promise<BridgeResult<T>> => ({ status: 'ok', value });
const bad = async (code: string): Promise<BridgeResult<never>> => ({
  status: 'error',
  code,
  message: code,
});

/** A chart store in memory, with the members of an application that cannot stream. */
function plainStore(disk = new Map<string, Bytes>()): FilesBridge & { disk: Map<string, Bytes> } {
  const found = (path: string) => disk.get(path);
  return {
    disk,
    // An empty file is an empty array, which still counts as found; a path without an entry gives
    // undefined and so the bad answer.
    read: async (path) => (found(path) ? ok(found(path)!) : bad('NotFoundError')),
    readRange: async (path, offset, length) => ok(found(path)!.slice(offset, offset + length)),
    size: async (path) => (found(path) ? ok(found(path)!.length) : bad('NotFoundError')),
    write: async (path, data) => {
      // The copy keeps the stored file from changing when the caller reuses its buffer.
      disk.set(path, data.slice());
      return ok(null);
    },
    remove: async (path) => {
      disk.delete(path);
      return ok(null);
    },
    exists: async (path) => ok(disk.has(path)),
  };
}

/** The same with streamed writes to a partial file beside the target; chunks of "full" do not fit. */
function streamingStore(): FilesBridge & { disk: Map<string, Bytes> } {
  const store = plainStore();
  const { disk } = store;
  const open = new Map<number, string>();
  const partial = (path: string) => disk.get(`${path}.part`) ?? bytes('');
  return {
    ...store,
    openWrite: async (path, append) => {
      if (!append) disk.set(`${path}.part`, bytes(''));
      // Entries stay in the map after closing, so its size is a fresh id: the first writer gets 0,
      // the second 1.
      open.set(open.size, path);
      return ok({ id: open.size - 1, startedAt: partial(path).length });
    },
    writeChunk: async (id, data) => {
      const path = open.get(id)!;
      if (text(data) === 'full') {
        // Losing the partial file with the chunk leaves `closeWrite` nothing to move, yet it still
        // answers ok. The writer has to remember the failure by itself.
        disk.delete(`${path}.part`);
        return bad('FileWriteError');
      }
      disk.set(`${path}.part`, bytes(text(partial(path)) + text(data)));
      return ok(null);
    },
    closeWrite: async (id) => {
      const path = open.get(id)!;
      if (disk.has(`${path}.part`)) disk.set(path, partial(path));
      disk.delete(`${path}.part`);
      return ok(null);
    },
    keepWrite: async () => ok(null),
    abortWrite: async (id) => {
      disk.delete(`${open.get(id)}.part`);
      return ok(null);
    },
    partialSize: async (path) => ok(partial(path).length),
  };
}

it('names a failure after the code of the answer', async () => {
  const store = createBridgeFileStore(plainStore());
  await expect(store.read('none')).rejects.toMatchObject({ name: 'NotFoundError' });
});

it('resumes a download that was kept', async () => {
  const bridge = streamingStore();
  const store = createBridgeFileStore(bridge);
  const first = await store.openWrite('pack');
  await first.write(bytes('12345678'));
  await first.keep();
  // Kept bytes lie under "pack.part", so the target name doesn't exist yet.
  expect(await store.exists('pack')).toBe(false);
  expect(await store.partialSize('pack')).toBe(8);

  const second = await store.openWrite('pack', { append: true });
  expect(second.startedAt).toBe(8);
  await second.write(bytes('90'));
  await second.close();
  expect(text(await store.read('pack'))).toBe('1234567890');

  // `close` came first, so this abort must leave the finished file alone.
  await second.abort();
  expect(await store.exists('pack')).toBe(true);
  await expect(second.write(bytes('x'))).rejects.toThrow('write after close on pack');
});

it('does not call a file finished when a part of it did not fit', async () => {
  const store = createBridgeFileStore(streamingStore());
  const writer = await store.openWrite('pack');
  await expect(writer.write(bytes('full'))).rejects.toMatchObject({ name: 'FileWriteError' });
  await expect(writer.close()).rejects.toMatchObject({ name: 'FileWriteError' });
});

it('makes do with an application that can neither stream nor digest', async () => {
  const bridge = plainStore();
  const store = createBridgeFileStore(bridge);
  const writer = await store.openWrite('pack', { append: true });
  expect(writer.startedAt).toBe(0);
  // One buffer serves for both chunks: a writer that held on to it without copying would end with
  // "twotwo".
  const reused = bytes('one');
  await writer.write(reused);
  reused.set(bytes('two'));
  await writer.write(reused);
  expect(bridge.disk.size).toBe(0);
  await writer.close();
  expect(text(await store.read('pack'))).toBe('onetwo');
  expect(await store.digest('pack')).toBe(createHash('sha256').update('onetwo').digest('hex'));
  expect(await store.freeSpace()).toBeNull();
  expect(await store.partialSize('pack')).toBe(0);
  expect(await store.sweepPartials([])).toBe(0);

  const huge = await store.openWrite('huge');
  // The limit is checked before the chunk is copied, so an object with nothing but a length will
  // do. It is one byte over the ceiling.
  const tooLarge = { length: 1_500_000_001 } as Bytes;
  await expect(huge.write(tooLarge)).rejects.toThrow('This copy of the app cannot download');
  await expect(huge.write(bytes('x'))).rejects.toThrow('write after close on huge');
});
