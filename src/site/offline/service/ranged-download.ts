import { beginsAt } from '../../../lib/file-answer.ts';
import type { Bytes } from '../../storage/file-store.ts';
import { HttpError } from './http-error.ts';

export interface DownloadRequest {
  /** The first byte that is wanted; 0 for the whole file. */
  resumeFrom: number;
  /** The size of the whole file. */
  total: number;
  /** Ending it pauses the download. */
  signal?: AbortSignal;
  /** Called once before any data, with the place where the answer really begins. */
  open(offset: number): Promise<void>;
  /** Gets each piece in order; the next one is read when it has been taken. */
  sink(bytes: Bytes): Promise<void>;
  /** Told how much of the file there is, with what was there before. */
  onProgress(bytes: number): void;
}

/** The longest wait for the next piece. */
const STALL_MS = 30_000;

const abortFailure = (message: string) => new DOMException(message, 'AbortError');

export const isAbort = (failure: unknown): boolean =>
  failure instanceof Error && failure.name === 'AbortError';

/** Downloads a file from an offset on. Ends when the caller says so, the network goes, or nothing comes. */
export async function downloadWithStall(url: string, request: DownloadRequest): Promise<void> {
  const { signal } = request;
  const ending = new AbortController();
  const end = (reason: unknown) => {
    if (!ending.signal.aborted) ending.abort(reason);
  };
  const pause = () => end(isAbort(signal?.reason) ? signal?.reason : abortFailure('paused'));
  if (signal?.aborted) throw isAbort(signal.reason) ? signal.reason : abortFailure('paused');
  const loseConnection = () => end(abortFailure('the connection was lost'));
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waitForMore = () => {
    clearTimeout(timer);
    timer = setTimeout(() => end(abortFailure('no data arrived for 30 seconds')), STALL_MS);
  };
  signal?.addEventListener('abort', pause);
  globalThis.addEventListener?.('offline', loseConnection);
  waitForMore();
  try {
    await fetchFromOffset(url, request, { signal: ending.signal, waitForMore });
  } catch (failure) {
    throw isAbort(failure) && ending.signal.aborted ? ending.signal.reason : failure;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', pause);
    globalThis.removeEventListener?.('offline', loseConnection);
  }
}

interface Watch {
  signal: AbortSignal;
  waitForMore(): void;
}

async function fetchFromOffset(url: string, request: DownloadRequest, watch: Watch): Promise<void> {
  const { resumeFrom, total, open, sink, onProgress } = request;
  // The browser's own cache would keep a second copy of a pack.
  const answer = await fetch(url, {
    signal: watch.signal,
    cache: 'no-store',
    headers: resumeFrom > 0 ? { Range: `bytes=${resumeFrom}-` } : {},
  });
  if (answer.status === 416 && resumeFrom > 0) {
    await answer.body?.cancel();
    return fetchFromOffset(url, { ...request, resumeFrom: 0 }, watch);
  }
  if (!answer.ok) throw new HttpError(`download failed (${answer.status})`, answer.status);
  const start = beginsAt(answer, { kept: resumeFrom, total });
  if (start === null) {
    await answer.body?.cancel();
    throw abortFailure('something else has answered in the place of the service');
  }
  await open(start);
  let bytes = start;
  for await (const piece of piecesOf(answer)) {
    watch.waitForMore();
    await sink(piece);
    bytes += piece.length;
    onProgress(bytes);
  }
}

async function* piecesOf(answer: Response): AsyncGenerator<Bytes> {
  const { body } = answer;
  if (!body) {
    yield new Uint8Array(await answer.arrayBuffer());
    return;
  }
  const reader = body.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      yield value;
    }
  } finally {
    // The sink has failed and takes no more, so the download ends.
    await reader.cancel().catch(() => undefined);
  }
}
