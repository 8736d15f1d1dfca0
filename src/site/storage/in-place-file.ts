import type { Bytes } from './file-store.ts';
import type { WriterFailure, WriterOrder } from './opfs-writer-worker.ts';

/** An open file whose bytes are there as soon as they are written, also when the tab is killed. */
export type InPlaceFile = {
  write(bytes: Bytes): Promise<void>;
  /** Lets go of the file, whatever was written. */
  close(): Promise<void>;
};

/** Opens a file of the browser's own file system; whatever lies behind `startAt` is cut off. */
export async function openInPlace(path: readonly string[], startAt: number): Promise<InPlaceFile> {
  const worker = new Worker(new URL('./opfs-writer-worker.ts', import.meta.url), {
    type: 'module',
  });
  let last: Promise<unknown> = Promise.resolve();
  const ask = (order: WriterOrder): Promise<void> => {
    const answer = last.then(() => carriedOut(worker, order));
    last = answer.catch(() => undefined);
    return answer;
  };
  const close = () => ask({ kind: 'close' }).finally(() => worker.terminate());
  try {
    await ask({ kind: 'open', path, startAt });
  } catch (error) {
    worker.terminate();
    throw error;
  }
  return { write: (bytes) => ask({ kind: 'write', bytes }), close };
}

const carriedOut = (worker: Worker, order: WriterOrder): Promise<void> =>
  new Promise((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<WriterFailure | null>) => {
      if (data) reject(Object.assign(new Error(data.message), { name: data.name }));
      else resolve();
    };
    worker.onerror = ({ message }) => reject(new Error(message || 'The file could not be opened'));
    worker.postMessage(order);
  });
