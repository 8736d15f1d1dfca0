/*
 * Downloads one pack over HTTP into the chart store, going on from a partial file where it can. A
 * transfer opens the store's writer, asks for the missing bytes, appends them as they arrive, and
 * then commits, keeps or drops the part according to its size. Deep inside, an `Ending` is thrown
 * to leave with a ready outcome; any other failure is turned into an interruption that keeps the
 * part. The byte count is shared by all steps and follows what the store has accepted, so each
 * outcome can say where to go on.
 */
import type { BridgeResult } from '../../../src/desktop-bridge/bridge-result.ts';
import { beginsAt } from '../../../src/lib/file-answer.ts';
import type { DesktopFiles } from '../chart-store/files.ts';

export const STALL_MS = 30_000;
const OWNER = 'overnight';

export interface TransferOrder {
  url: string;
  path: string;
  /** Above 0: go on with the part that is there, from its own size. */
  resumeFrom: number;
  /**
   * The size that decides between complete, cut short and too long once the body has ended.
   */
  expectedBytes: number;
  files: Pick<DesktopFiles, 'openWrite' | 'writeChunk' | 'keepWrite' | 'abortWrite' | 'closeWrite'>;
  fetch: typeof fetch;
  signal: AbortSignal;
  stallMs?: number;
  onProgress?(bytesOnDisk: number): void;
}

export type TransferOutcome =
  | { kind: 'complete'; bytesOnDisk: number }
  /** What was granted can't give the pack. */
  | { kind: 'refused'; message: string; bytesOnDisk: number }
  /** Can go on from there. */
  | {
      kind: 'interrupted';
      cause: 'signal' | 'expired' | 'network' | 'stall';
      bytesOnDisk: number;
    };

/** Moves a granted pack into the chart store. Every way to end is an outcome. */
export const transferBundle = (order: TransferOrder): Promise<TransferOutcome> =>
  new Transfer(order).run();

class Stall extends Error {
  override name = 'Stall';

  constructor() {
    super('no data arrived in time');
  }
}

/** Ends the transfer with its outcome. */
class Ending {
  readonly outcome: TransferOutcome;

  constructor(outcome: TransferOutcome) {
    this.outcome = outcome;
  }
}

class Transfer {
  readonly #order: TransferOrder;
  /**
   * Separate from the caller's signal, because a stall or a failed write must also stop the
   * request, and a caller's signal can't be aborted from here.
   */
  readonly #requests = new AbortController();
  /**
   * Null while nothing is open. `#keep` and `#drop` reset it, so a second call after either does
   * nothing.
   */
  #writer: number | null = null;
  /**
   * Starts at the size that the store reports on opening, not at `resumeFrom`.
   */
  #bytes = 0;

  constructor(order: TransferOrder) {
    this.#order = order;
  }

  async run(): Promise<TransferOutcome> {
    const { signal } = this.#order;
    const end = () => this.#requests.abort(signal.reason);
    signal.addEventListener('abort', end);
    try {
      return await this.#transfer();
    } catch (failure) {
      // Whoever throws an `Ending` has already dealt with the part, so it isn't kept again here.
      if (failure instanceof Ending) return failure.outcome;
      await this.#keep();
      // A stall may arrive as the failure itself or as the reason of the aborted request. It is
      // looked for first; what is neither a stall nor the caller's abort counts as the network.
      const isStalled = [failure, this.#requests.signal.reason].some((why) => why instanceof Stall);
      return this.#interrupted(isStalled ? 'stall' : signal.aborted ? 'signal' : 'network');
    } finally {
      signal.removeEventListener('abort', end);
    }
  }

  async #transfer(): Promise<TransferOutcome> {
    const { resumeFrom, expectedBytes, signal } = this.#order;
    await this.#open(resumeFrom > 0);
    // A part of 100 out of 100 bytes needs no request, and is committed even when the signal is
    // already aborted.
    if (expectedBytes > 0 && this.#bytes === expectedBytes) return this.#commit();
    // A part of 120 for a 100-byte pack can't be its beginning, so it is thrown away and the count
    // goes back to the start.
    if (expectedBytes > 0 && this.#bytes > expectedBytes) await this.#restart();
    // The listener in `run` misses a signal that was aborted before it was added, so this check is
    // what stops the request then.
    if (signal.aborted) {
      await this.#keep();
      return this.#interrupted('signal');
    }
    const answer = await this.#request();
    if (!answer.body) {
      await this.#keep();
      return this.#interrupted('network');
    }
    await this.#write(answer.body);
    if (this.#bytes === expectedBytes) return this.#commit();
    // The body ended early, say at 40 of 100: the part is good as far as it goes and is kept.
    if (this.#bytes < expectedBytes) {
      await this.#keep();
      return this.#interrupted('network');
    }
    const sent = this.#bytes;
    // Too many bytes can't be mended by going on. The part is removed, so the outcome reports 0
    // bytes on disk.
    await this.#drop();
    return refused(`the server sent ${sent} bytes of a ${expectedBytes}-byte bundle`);
  }

  /** The answer whose body goes on where the part ends. */
  async #request(): Promise<Response> {
    const kept = this.#bytes;
    let answer = await this.#ask(kept);
    // The server rejects the range, so the whole file is asked for once. The old part stays until
    // a usable answer is there; a second 416 falls through to the refusal below.
    if (answer.status === 416 && kept > 0) {
      await dropBody(answer);
      answer = await this.#ask(0);
    }
    const { status } = answer;
    const isBusy = status >= 500 || status === 408 || status === 429;
    // Has to come before the general check of `ok`: a 403 means an address that ran out, which a
    // new grant can mend, and not a final refusal.
    if (status === 403) throw await this.#endWith(answer, this.#interrupted('expired'));
    if (isBusy) throw await this.#endWith(answer, this.#interrupted('network'));
    if (!answer.ok) {
      const message = `the download was refused (${status})`;
      throw await this.#endWith(answer, refused(message, this.#bytes));
    }
    const start = beginsAt(answer, { kept, total: this.#order.expectedBytes });
    // The answer doesn't fit the part, for instance a login page or a range from elsewhere.
    // Nothing of it may be written.
    if (start === null) throw await this.#endWith(answer, this.#interrupted('network'));
    // With 40 bytes kept and a whole file coming, the answer begins at 0. Appending it would spoil
    // the pack, so the part is emptied first.
    if (start < kept) await this.#restart();
    return answer;
  }

  #ask(from: number): Promise<Response> {
    const { url, fetch: request } = this.#order;
    return this.#soon(
      request(url, {
        signal: this.#requests.signal,
        cache: 'no-store',
        headers: from > 0 ? { Range: `bytes=${from}-` } : {},
      }),
    );
  }

  async #write(body: ReadableStream<Uint8Array>): Promise<void> {
    const { files, onProgress } = this.#order;
    const reader = body.getReader();
    for (;;) {
      // The timer is set anew for each read: a slow download may take any length of time as long
      // as something keeps arriving.
      const { done, value } = await this.#soon(reader.read());
      if (done) return;
      if (value.length === 0) continue;
      const written = await files.writeChunk(this.#writer ?? 0, value, OWNER);
      if (written.status === 'error') {
        // The store has deleted the part already.
        this.#requests.abort();
        throw new Ending(refused(written.message));
      }
      // Counted only after the store has taken the chunk, so the number never runs ahead of the
      // disk.
      this.#bytes += value.length;
      onProgress?.(this.#bytes);
    }
  }

  /** Waits no longer than data may stay away. */
  #soon<Value>(work: Promise<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        const stall = new Stall();
        // Aborts the request too; rejecting alone would leave it running in the background.
        this.#requests.abort(stall);
        reject(stall);
      }, this.#order.stallMs ?? STALL_MS);
      // If the work ends after the stall, `resolve` or `reject` has no effect any more, and its
      // late failure is still handled.
      work.finally(() => clearTimeout(timer)).then(resolve, reject);
    });
  }

  async #open(append: boolean): Promise<void> {
    const { files, path } = this.#order;
    const { id, startedAt } = fromStore(await files.openWrite(path, append, OWNER));
    this.#writer = id;
    this.#bytes = startedAt;
  }

  async #restart(): Promise<void> {
    await this.#drop();
    await this.#open(false);
  }

  async #commit(): Promise<TransferOutcome> {
    // A close that the store refuses throws an `Ending`, so `complete` is returned only after a
    // successful close.
    fromStore(await this.#order.files.closeWrite(this.#writer ?? 0, OWNER));
    return { kind: 'complete', bytesOnDisk: this.#bytes };
  }

  async #keep(): Promise<void> {
    if (this.#writer !== null) await this.#order.files.keepWrite(this.#writer, OWNER);
    this.#writer = null;
  }

  async #drop(): Promise<void> {
    if (this.#writer !== null) await this.#order.files.abortWrite(this.#writer, OWNER);
    this.#writer = null;
  }

  /**
   * Returns the `Ending` instead of throwing it, so that the `throw` stands at the call and the
   * compiler sees that the path stops there.
   */
  async #endWith(answer: Response, outcome: TransferOutcome): Promise<Ending> {
    await dropBody(answer);
    await this.#keep();
    return new Ending(outcome);
  }

  #interrupted(cause: Extract<TransferOutcome, { kind: 'interrupted' }>['cause']): TransferOutcome {
    return { kind: 'interrupted', cause, bytesOnDisk: this.#bytes };
  }
}

const refused = (message: string, bytesOnDisk = 0): TransferOutcome => ({
  kind: 'refused',
  message,
  bytesOnDisk,
});

/**
 * The body isn't wanted any more, so a failure to cancel it must not replace the outcome.
 */
const dropBody = (answer: Response): Promise<void> =>
  answer.body?.cancel().catch(() => undefined) ?? Promise.resolve();

/** What the store refuses can't be mended by trying again. */
function fromStore<Value>(result: BridgeResult<Value>): Value {
  if (result.status === 'ok') return result.value;
  throw new Ending(refused(result.message));
}
