/*
 * Carries the browser's debugging protocol over two streams. A command goes out with a running
 * number and waits in a map until the answer with the same number settles it; a message without a
 * number is an event and goes to the listeners kept under its session and name. The browser's own
 * conversation and those of its pages share one pipe, one counter and both maps, and `session`
 * gives a view that adds its id to what it sends and hears. Once a stream fails or closes, `end`
 * rejects what still waits and later commands are refused.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
export type EventName = keyof Events;
export type EventOf<Name extends EventName> = Events[Name] extends [infer Event]
  ? Event
  : undefined;

/** One conversation with the browser: with itself, or with one of its pages. */
export interface Session {
  send<Name extends keyof Commands>(
    command: Name,
    ...values: Commands[Name]['paramsType']
  ): Promise<Commands[Name]['returnType']>;
  on<Name extends EventName>(name: Name, listener: (event: EventOf<Name>) => void): () => void;
}

interface Waiting {
  command: string;
  session: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

/** The debugging protocol over the browser's pipe: JSON texts, each ended by a zero byte. */
export class ProtocolPipe implements Session {
  readonly #out: Writable;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Set<(event: never) => void>>();
  #count = 0;
  #ended = false;

  constructor(out: Writable, back: Readable) {
    this.#out = out;
    out.on('error', () => this.end());
    back.on('error', () => this.end());
    back.on('close', () => this.end());
    // Holds the start of a message whose zero byte hasn't come yet. After "a", the chunk "b\0c\0d"
    // yields "ab" and "c" and leaves "d" here.
    let pieces: Buffer[] = [];
    back.on('data', (piece: Buffer) => {
      let rest = piece;
      for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
        pieces.push(rest.subarray(0, end));
        // Text is decoded from the joined bytes, so a character split between two chunks stays
        // whole.
        const text = (pieces.length === 1 ? pieces[0]! : Buffer.concat(pieces)).toString();
        pieces = [];
        rest = rest.subarray(end + 1);
        this.#receive(JSON.parse(text));
      }
      if (rest.length > 0) pieces.push(rest);
    });
  }

  send<Name extends keyof Commands>(
    command: Name,
    ...values: Commands[Name]['paramsType']
  ): Promise<Commands[Name]['returnType']> {
    return this.#send(undefined, command, values[0]);
  }

  on<Name extends EventName>(name: Name, listener: (event: EventOf<Name>) => void): () => void {
    return this.#on(undefined, name, listener);
  }

  session(id: string): Session {
    return {
      send: (command, ...values) => this.#send(id, command, values[0]),
      on: (name, listener) => this.#on(id, name, listener),
    };
  }

  /** Everything still waiting fails; listeners of a session that is over are forgotten. */
  end(session?: string): void {
    if (session === undefined) this.#ended = true;
    for (const [id, waiting] of this.#waiting) {
      if (session !== undefined && waiting.session !== session) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error(`${waiting.command}: the window is gone`));
    }
    for (const key of [...this.#listeners.keys()])
      if (session === undefined || key.startsWith(`${session} `)) this.#listeners.delete(key);
  }

  #send<Result>(sessionId: string | undefined, command: string, params: unknown): Promise<Result> {
    if (this.#ended) return Promise.reject(new Error(`${command}: the browser has ended`));
    const id = ++this.#count;
    return new Promise((resolve, reject) => {
      // Entered before the write, so that the answer finds its entry.
      this.#waiting.set(id, { command, session: sessionId, resolve, reject });
      // `JSON.stringify` leaves out an undefined `sessionId`; such a command is for the browser
      // itself.
      this.#out.write(`${JSON.stringify({ id, method: command, params, sessionId })}\0`);
    });
  }

  #on(session: string | undefined, name: string, listener: (event: never) => void): () => void {
    // The browser's own key starts with the space. `end` matches the space too, so ending "S1"
    // leaves the listeners of "S12" alone.
    const key = `${session ?? ''} ${name}`;
    const listeners = this.#listeners.get(key) ?? new Set();
    listeners.add(listener);
    this.#listeners.set(key, listeners);
    return () => listeners.delete(listener);
  }

  #receive(message: {
    id?: number;
    result?: unknown;
    error?: { message: string };
    method?: string;
    params?: unknown;
    sessionId?: string;
  }): void {
    if (message.id !== undefined) {
      // An answer to a command that `end` has already rejected finds no entry and is dropped.
      const waiting = this.#waiting.get(message.id);
      this.#waiting.delete(message.id);
      if (message.error) waiting?.reject(new Error(`${waiting.command}: ${message.error.message}`));
      else waiting?.resolve(message.result as never);
      return;
    }
    const listeners = this.#listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? [];
    // Goes over a copy, because a listener may add or remove listeners while it runs.
    for (const listener of [...listeners]) listener(message.params as never);
  }
}
