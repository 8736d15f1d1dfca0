import { WEB_WORDS } from '../device/host-words.ts';
import {
  type Bytes,
  digestByWindows,
  type FileStore,
  isNotFound,
  writeAfterClose,
} from './file-store.ts';
import { openInPlace } from './in-place-file.ts';
import { plainPathProblem } from './plain-path.ts';
import { sha256Hex } from './sha256-hex.ts';

/** Files up to this size are read whole and digested by the browser, which is many times faster. */
const SUBTLE_BUDGET = 512 * 1024 * 1024;

type Root = () => Promise<FileSystemDirectoryHandle>;

/**
 * Files in the browser's own file system. An unfinished download is the target file itself, shorter
 * than it will be, so there are no partial files to sweep.
 */
export function createOpfsFileStore(
  root: Root = navigatorOpfsRoot,
  openForWriting = openInPlace,
): FileStore {
  async function locate(path: string, create: boolean) {
    const folders = splitPath(path);
    const name = folders.pop()!;
    let folder = await root();
    for (const next of folders) folder = await folder.getDirectoryHandle(next, { create });
    return { folder, name };
  }

  async function openFile(path: string): Promise<File> {
    const { folder, name } = await locate(path, false);
    return (await folder.getFileHandle(name)).getFile();
  }

  const store: FileStore = {
    read: async (path) => bytesOf(await openFile(path)),

    async readRange(path, offset, length) {
      checkWhole('offset', offset);
      checkWhole('length', length);
      const file = await openFile(path);
      return bytesOf(file.slice(offset, offset + length));
    },

    size: async (path) => (await openFile(path)).size,

    async write(path, bytes) {
      const { folder, name } = await locate(path, true);
      const target = await folder.getFileHandle(name, { create: true });
      const stream = await target.createWritable();
      try {
        await stream.write(bytes);
      } catch (error) {
        // The old content stays when the new does not fit.
        await stream.abort().catch(() => undefined);
        throw error;
      }
      await stream.close();
    },

    async openWrite(path, options) {
      const { folder, name } = await locate(path, true);
      const target = await folder.getFileHandle(name, { create: true });
      const startedAt =
        options?.append === true
          ? await target.getFile().then(
              (file) => file.size,
              () => 0,
            )
          : 0;
      // A killed tab may still hold the file for a moment.
      const file = await whenReleased(() => openForWriting(splitPath(path), startedAt));

      let finished = false;
      const finish = async () => {
        if (finished) return;
        finished = true;
        await file.close();
      };
      return {
        startedAt,
        async write(bytes) {
          if (finished) throw writeAfterClose(path);
          await file.write(bytes);
        },
        close: finish,
        keep: finish,
        async abort() {
          if (finished) return;
          finished = true;
          await file.close().catch(() => undefined);
          await removeReleased(folder, name).catch(() => undefined);
        },
      };
    },

    async remove(path) {
      try {
        const { folder, name } = await locate(path, false);
        await removeReleased(folder, name);
      } catch (error) {
        if (!isNotFound(error)) throw error;
      }
    },

    async exists(path) {
      try {
        const { folder, name } = await locate(path, false);
        await folder.getFileHandle(name);
        return true;
      } catch (error) {
        if (isNotFound(error)) return false;
        throw error;
      }
    },

    async freeSpace() {
      const { usage, quota } = await estimateStorage();
      return usage === null || quota === null ? null : Math.max(0, quota - usage);
    },

    async digest(path) {
      const size = await store.size(path);
      if (size > SUBTLE_BUDGET || !globalThis.crypto?.subtle) {
        return digestByWindows(store, path, size);
      }
      return sha256Hex(await store.read(path));
    },

    async sweepPartials(keep) {
      for (const path of keep) splitPath(path);
      return 0;
    },

    partialSize: (path) => store.size(path).catch(() => 0),
  };
  return store;
}

export const webFiles = createOpfsFileStore();

const removeReleased = (folder: FileSystemDirectoryHandle, name: string): Promise<void> =>
  whenReleased(() => folder.removeEntry(name, { recursive: true }));

/** The browser answers that a writer has ended a moment before it lets go of the writer's file. */
async function whenReleased<T>(act: () => Promise<T>): Promise<T> {
  for (let waitMs = 1; ; waitMs *= 2) {
    try {
      return await act();
    } catch (error) {
      const held = error instanceof Error && error.name === 'NoModificationAllowedError';
      if (!held || waitMs > 500) throw error;
      await new Promise((resolve) => setTimeout(resolve, waitMs));
    }
  }
}

export async function navigatorOpfsRoot(): Promise<FileSystemDirectoryHandle> {
  if (typeof navigator === 'undefined' || !navigator.storage?.getDirectory) {
    throw named(
      'FilesUnavailableError',
      `${WEB_WORDS.ThisHost} has no Origin Private File System, so chart packs cannot be stored here. Safari in a private window is the common case.`,
    );
  }
  return navigator.storage.getDirectory();
}

export function splitPath(path: string): string[] {
  const problem = plainPathProblem(path);
  if (problem !== null) throw named('FilePathError', problem);
  return path.split('/');
}

/** Whether what this browser keeps for the site is safe from being cleared to make room. */
export type StorageStanding = {
  persisted: boolean;
  usageBytes: number | null;
  quotaBytes: number | null;
  /** False when the browser offers no way to ask. */
  known: boolean;
};

/** Asks the browser to keep the site's data for good, and tells where that stands. Never fails. */
export async function requestStorageStanding(): Promise<StorageStanding> {
  const storage = typeof navigator === 'undefined' ? undefined : navigator.storage;
  if (!storage?.persisted) {
    return { persisted: false, usageBytes: null, quotaBytes: null, known: false };
  }
  const persisted = await storage
    .persisted()
    .then((already) => already || (storage.persist?.() ?? false))
    .catch(() => false);
  const { usage, quota } = await estimateStorage();
  return { persisted, usageBytes: usage, quotaBytes: quota, known: true };
}

async function estimateStorage(): Promise<{ usage: number | null; quota: number | null }> {
  try {
    const estimate = await navigator.storage.estimate();
    return { usage: estimate.usage ?? null, quota: estimate.quota ?? null };
  } catch {
    return { usage: null, quota: null };
  }
}

function checkWhole(what: 'offset' | 'length', value: number): void {
  if (!Number.isInteger(value) || value < 0) {
    throw new RangeError(`readRange ${what} ${value} is not a non-negative integer`);
  }
}

const bytesOf = async (blob: Blob): Promise<Bytes> => new Uint8Array(await blob.arrayBuffer());

function named(name: string, message: string): Error {
  const error = new Error(message);
  error.name = name;
  return error;
}
