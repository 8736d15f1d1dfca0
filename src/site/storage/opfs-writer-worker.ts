import { ROOM_MARGIN_BYTES } from '../../lib/room-margin.ts';

/** Writes one file of the browser's own file system where it stands, which only a worker may do. */

declare global {
  interface FileSystemFileHandle {
    /** Browsers offer this in workers only. */
    createSyncAccessHandle(): Promise<{
      write(bytes: Uint8Array, options: { at: number }): number;
      truncate(size: number): void;
      flush(): void;
      close(): void;
    }>;
  }
}

/** Answered by null, or by what went wrong. */
export type WriterOrder =
  | { kind: 'open'; path: readonly string[]; startAt: number }
  | { kind: 'write'; bytes: Uint8Array }
  | { kind: 'close' };

export type WriterFailure = { name: string; message: string };

/** So many bytes are written between two flushes; a power cut loses no more. */
const FLUSH_EVERY = 8 * 1024 * 1024;

let file: Awaited<ReturnType<FileSystemFileHandle['createSyncAccessHandle']>> | undefined;
let end = 0;
let flushedTo = 0;

globalThis.onmessage = ({ data }: MessageEvent<WriterOrder>) => {
  carryOut(data).then(
    () => postMessage(null),
    ({ name, message }: Error) => postMessage({ name, message } satisfies WriterFailure),
  );
};

async function carryOut(order: WriterOrder): Promise<void> {
  switch (order.kind) {
    case 'open':
      file = await open(order.path);
      file.truncate(order.startAt);
      end = order.startAt;
      flushedTo = end;
      return;
    case 'write':
      try {
        write(order.bytes);
      } catch (failure) {
        end = Math.max(0, end - ROOM_MARGIN_BYTES);
        file?.truncate(end);
        throw failure;
      }
      return;
    case 'close':
      file?.flush();
      file?.close();
  }
}

async function open(path: readonly string[]) {
  const name = path.at(-1) ?? '';
  let folder = await navigator.storage.getDirectory();
  for (const next of path.slice(0, -1)) folder = await folder.getDirectoryHandle(next);
  return (await folder.getFileHandle(name)).createSyncAccessHandle();
}

function write(bytes: Uint8Array): void {
  for (let done = 0; done < bytes.length; ) {
    const written = file?.write(bytes.subarray(done), { at: end }) ?? 0;
    if (written === 0) throw new DOMException('The device is full', 'QuotaExceededError');
    done += written;
    end += written;
  }
  if (end - flushedTo < FLUSH_EVERY) return;
  file?.flush();
  flushedTo = end;
}
