import * as v from 'valibot';
import { readerOf, record } from '../../lib/schema.ts';
import { mintRowId } from '../storage/uuid.ts';

/** A page that doesn't even say that it has heard a request for so long is frozen, or as good as gone. */
const GONE_AFTER_MS = 5_000;

export interface OneWriterParts<Request, Answer> {
  /** The name of the work. Pages that share the work use the same one, and nothing else does. */
  name: string;
  /** Called when this page becomes the writer, until `lose`. Answers how it serves each request. */
  takeUp(): Promise<(request: Request) => Promise<Answer>>;
  /** Another page has taken the work over. */
  lose(): void;
  /** What the page that writes has told the others. */
  hear(news: unknown): void;
  silentAfterMs?: number;
}

interface Asked<Request, Answer> {
  request: Request;
  resolve(answer: Answer): void;
  reject(failure: unknown): void;
  patience: ReturnType<typeof setTimeout>;
}

const message = v.union([
  record({ kind: v.literal('ask'), id: v.string(), request: v.unknown() }),
  record({ kind: v.literal('heard'), id: v.string() }),
  record({ kind: v.literal('answer'), id: v.string(), answer: v.unknown() }),
  record({ kind: v.literal('failure'), id: v.string(), text: v.string() }),
  record({ kind: v.literal('news'), news: v.unknown() }),
]);
type Message = v.InferOutput<typeof message>;
const readMessage = readerOf(message);

/**
 * Work that only one page of this origin may do at a time. Whichever page holds the lock does it; the
 * others hand it their requests. When it is gone, or doesn't answer, one of them takes its place and
 * does what nobody has answered yet: a request may be served twice.
 */
export class OneWriter<Request, Answer> {
  readonly #parts: OneWriterParts<Request, Answer>;
  readonly #channel: BroadcastChannel | null;
  readonly #asked = new Map<string, Asked<Request, Answer>>();
  /** What serves requests while this page is the writer; null while another one is. */
  #serve: Promise<(request: Request) => Promise<Answer>> | null = null;
  #endWaiting = new AbortController();
  #release: () => void = () => {};
  #hasEnded = false;

  constructor(parts: OneWriterParts<Request, Answer>) {
    this.#parts = parts;
    this.#channel =
      typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(parts.name);
    if (this.#channel)
      this.#channel.onmessage = ({ data }: MessageEvent<unknown>) => {
        const heard = readMessage(data);
        if (heard) this.#receive(heard);
      };
    this.#wait();
  }

  ask(request: Request): Promise<Answer> {
    if (this.#serve) return this.#doOwn(request);
    return new Promise((resolve, reject) => {
      const id = mintRowId();
      const { silentAfterMs = GONE_AFTER_MS } = this.#parts;
      const patience = setTimeout(() => this.#replace(), silentAfterMs);
      this.#asked.set(id, { request, resolve, reject, patience });
      this.#post({ kind: 'ask', id, request });
    });
  }

  tell(news: unknown): void {
    this.#post({ kind: 'news', news });
  }

  end(): void {
    this.#hasEnded = true;
    this.#serve = null;
    this.#endWaiting.abort();
    this.#release();
    this.#channel?.close();
    for (const { patience } of this.#asked.values()) clearTimeout(patience);
    this.#asked.clear();
  }

  async #doOwn(request: Request): Promise<Answer> {
    const serving = this.#serve;
    const serve = await serving?.catch((failure: unknown) => {
      if (this.#serve === serving) this.#takeUp();
      throw failure;
    });
    try {
      return await serve!(request);
    } catch (failure) {
      // Another page writes now, and this one's write was refused.
      if (this.#serve !== serving && !this.#hasEnded) return this.ask(request);
      throw failure;
    }
  }

  #takeUp(): void {
    this.#serve = this.#parts.takeUp();
    // Who asks hears of a failure, and has it tried again.
    this.#serve.catch(() => undefined);
  }

  /** Takes the lock once it is free. */
  #wait(): void {
    this.#endWaiting = new AbortController();
    this.#lock({ signal: this.#endWaiting.signal });
  }

  /** Takes the lock away from a page that is silent. */
  #replace(): void {
    if (this.#serve || this.#hasEnded) return;
    console.warn(`[page] ${this.#parts.name}: another page does not answer, this one takes over`);
    this.#endWaiting.abort();
    this.#lock({ steal: true });
  }

  #lock(options: LockOptions): void {
    const locks = typeof navigator === 'undefined' ? undefined : navigator.locks;
    // A browser without locks has no way to tell who writes: each page does, as if it were alone.
    if (!locks) {
      this.#begin();
      return;
    }
    locks
      .request(this.#parts.name, options, () => {
        if (this.#hasEnded) return;
        this.#begin();
        return new Promise<void>((resolve) => {
          this.#release = resolve;
        });
      })
      .catch(() => {
        if (options.signal?.aborted || this.#hasEnded) return;
        this.#serve = null;
        this.#parts.lose();
        this.#wait();
      });
  }

  #begin(): void {
    this.#takeUp();
    const asked = [...this.#asked.values()];
    this.#asked.clear();
    for (const { request, resolve, reject, patience } of asked) {
      clearTimeout(patience);
      this.#doOwn(request).then(resolve, reject);
    }
  }

  #receive(message: Message): void {
    if (message.kind === 'news') {
      if (!this.#serve) this.#parts.hear(message.news);
      return;
    }
    const { id } = message;
    if (message.kind === 'ask') {
      if (this.#serve) void this.#answer(id, message.request as Request);
      return;
    }
    const asked = this.#asked.get(id);
    if (!asked) return;
    clearTimeout(asked.patience);
    if (message.kind === 'heard') return;
    this.#asked.delete(id);
    if (message.kind === 'answer') asked.resolve(message.answer as Answer);
    else asked.reject(new Error(message.text));
  }

  async #answer(id: string, request: Request): Promise<void> {
    this.#post({ kind: 'heard', id });
    try {
      this.#post({ kind: 'answer', id, answer: await this.#doOwn(request) });
    } catch (failure) {
      this.#post({ kind: 'failure', id, text: String(failure) });
    }
  }

  #post(message: Message): void {
    if (!this.#hasEnded) this.#channel?.postMessage(message);
  }
}
