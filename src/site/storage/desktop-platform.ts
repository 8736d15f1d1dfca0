/*
 * Serves the platform's files through the desktop application's bridge and leaves its other
 * storage and the network to the base platform. Bad answers become thrown errors in `unwrap`,
 * except where a count falls back to 0. Opening a file for writing picks a streaming writer when
 * the bridge has the calls for it, otherwise one that gathers the chunks in memory. Both writers
 * end with the first close, keep or abort and refuse writes after that.
 */
import type {
  BridgeResult,
  DesktopBridge,
  FilesBridge,
} from '../../desktop-bridge/desktop-bridge.ts';
import { joinedBytes } from '../../lib/joined-bytes.ts';
import { DESKTOP_WORDS } from '../device/host-words.ts';
import {
  type Bytes,
  digestByWindows,
  type FileStore,
  type FileWriter,
  writeAfterClose,
} from './file-store.ts';
import { type HostPlatform, webPlatform } from './platform.ts';

/** On the desktop only the files differ: they lie in the application's chart store. */
export function createDesktopPlatform(
  bridge: DesktopBridge,
  base: HostPlatform = webPlatform,
): HostPlatform {
  return {
    kind: 'desktop',
    words: DESKTOP_WORDS,
    kv: base.kv,
    records: base.records,
    net: base.net,
    files: createBridgeFileStore(bridge.files),
  };
}

/** Members that an older application may lack have a plainer way of their own. */
export function createBridgeFileStore(files: FilesBridge): FileStore {
  const store: FileStore = {
    read: async (path) => unwrap(await files.read(path)),
    readRange: async (path, offset, length) => unwrap(await files.readRange(path, offset, length)),
    size: async (path) => unwrap(await files.size(path)),
    async write(path, bytes) {
      // A failed write arrives as an answer, so without `unwrap` it would pass for done.
      unwrap(await files.write(path, bytes));
    },
    async openWrite(path, options) {
      // The buffered writer takes no notice of `append`: it starts at 0, and the caller must send
      // the file from its first byte.
      if (!canStream(files)) return bufferedWriter(files, path);
      return streamingWriter(files, path, options?.append === true);
    },
    async remove(path) {
      unwrap(await files.remove(path));
    },
    exists: async (path) => unwrap(await files.exists(path)),
    freeSpace: async () => (files.freeSpace ? unwrap(await files.freeSpace()) : null),
    async digest(path) {
      if (files.digest) return unwrap(await files.digest(path));
      return digestByWindows(store, path, await store.size(path));
    },
    sweepPartials: (keep) => countOrZero(() => files.sweepPartials?.([...keep])),
    partialSize: (path) => countOrZero(() => files.partialSize?.(path)),
  };
  return store;
}

/** The value of a good answer; a bad one becomes a failure named after its code. */
export function unwrap<T>(answer: BridgeResult<T>): T {
  if (answer.status === 'ok') return answer.value;
  const failure = new Error(answer.message);
  failure.name = answer.code;
  throw failure;
}

/**
 * A member that is lacking, a rejected call and a bad answer all count as 0, so asking never fails
 * the caller.
 */
async function countOrZero(ask: () => Promise<BridgeResult<number>> | undefined): Promise<number> {
  try {
    const answer = await ask();
    return answer ? unwrap(answer) : 0;
  } catch {
    return 0;
  }
}

type StreamingFiles = FilesBridge &
  Required<Pick<FilesBridge, 'openWrite' | 'writeChunk' | 'closeWrite' | 'abortWrite'>>;

/**
 * `keepWrite` is not asked for here, because `keep` has a way to do without it.
 */
const canStream = (files: FilesBridge): files is StreamingFiles =>
  Boolean(files.openWrite && files.writeChunk && files.closeWrite && files.abortWrite);

async function streamingWriter(
  files: StreamingFiles,
  path: string,
  append: boolean,
): Promise<FileWriter> {
  const { id, startedAt } = unwrap(await files.openWrite(path, append));
  // Set before anything is awaited, so a second ending call returns at once even while the first
  // is still under way.
  let finished = false;
  /** The chart store drops a writer whose chunk failed, and closing it then answers that all is well. */
  let failure: { cause: unknown } | null = null;
  const discard = async () => {
    try {
      await files.abortWrite(id);
    } catch {
      // The application sweeps what is left behind.
    }
  };

  return {
    startedAt,
    async write(bytes) {
      if (finished) throw writeAfterClose(path);
      try {
        unwrap(await files.writeChunk(id, bytes));
      } catch (cause) {
        // Wrapped in an object, so that it counts as a failure whatever was thrown. A later good
        // chunk doesn't clear it, so `close` can't finish a file with a gap.
        failure = { cause };
        throw cause;
      }
    },
    async close() {
      if (finished) return;
      finished = true;
      if (failure) {
        await discard();
        throw failure.cause;
      }
      unwrap(await files.closeWrite(id));
    },
    async keep() {
      if (finished) return;
      finished = true;
      if (files.keepWrite) unwrap(await files.keepWrite(id));
      else await discard();
    },
    async abort() {
      if (finished) return;
      finished = true;
      await discard();
    },
  };
}

const LEGACY_BUFFER_CEILING = 1_500_000_000;

/** Holds the whole file in memory until it is closed, for an application that cannot stream. */
export function bufferedWriter(files: Pick<FilesBridge, 'write'>, path: string): FileWriter {
  let held: Bytes[] = [];
  let size = 0;
  let finished = false;
  const drop = async () => {
    held = [];
    finished = true;
  };
  return {
    startedAt: 0,
    async write(bytes) {
      if (finished) throw writeAfterClose(path);
      // Reaching the ceiling exactly is allowed: 1,400,000,000 bytes held and a chunk of
      // 100,000,000 pass, while one byte more drops everything held.
      if (size + bytes.length > LEGACY_BUFFER_CEILING) {
        await drop();
        throw new Error(
          'This copy of the app cannot download a region this large. It is held in memory in one piece before it is written, and a newer version of the app writes it straight to disk instead.',
        );
      }
      held.push(bytes.slice());
      size += bytes.length;
    },
    async close() {
      if (finished) return;
      const whole = joinedBytes(held);
      // The chunks are joined first because `drop` empties the list. Dropping before the write
      // lets a second `close` return at once; if the write fails, nothing is left to try again
      // with.
      await drop();
      unwrap(await files.write(path, whole));
    },
    keep: drop,
    abort: drop,
  };
}
