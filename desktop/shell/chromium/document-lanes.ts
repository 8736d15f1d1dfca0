import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { MAX_PART_BYTES, MessageReader, type PackedMessage, packMessage } from '../message.ts';
import { PAGE_HOST, PAGE_ORIGIN } from './origin.ts';
import { LANE_PATH } from './page/names.ts';
import type { PageServer } from './page-server.ts';

const HELLO_WAIT_MS = 5_000;
const SECRET_WAIT_MS = 1_000;
const MAX_SECRET_BYTES = 64;
const MAX_WAITING_PUSHES = 1_000;
/** A page that takes nothing for this long in bytes gets no further pushes until it does. */
const MAX_WAITING_BYTES = 64 * 1024 * 1024;

interface Piece {
  data: Buffer;
  isBinary: boolean;
}

export interface LaneOwner {
  request(channel: string, values: unknown[]): Promise<unknown>;
  notice(channel: string, values: unknown[]): void;
}

/** The way to one document's bridge script, over all connections that it makes. */
export interface DocumentLane {
  connect(socket: WebSocket, following: readonly Piece[]): void;
  onRetire(forget: () => void): void;
  push(channel: string, payload: unknown): void;
  /** No more pushes; what the document still sends is heard until its connection closes. */
  retire(): void;
  end(): void;
}

/**
 * Bridge scripts connect here. Each document makes up a secret and tells it to the core over the
 * browser's own pipe first; a connection that doesn't begin with a secret told that way is nobody.
 */
export class DocumentLanes {
  readonly #sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_PART_BYTES,
    perMessageDeflate: false,
    skipUTF8Validation: true,
  });
  readonly #expected = new Map<string, (socket: WebSocket, following: Piece[]) => void>();
  readonly #strangers = new Map<string, () => void>();

  constructor(server: PageServer) {
    server.http.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      const { host, origin } = request.headers;
      if (host !== PAGE_HOST || origin !== PAGE_ORIGIN || request.url !== LANE_PATH) {
        socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
        return;
      }
      this.#sockets.handleUpgrade(request, socket, head, (connection) => this.#greet(connection));
    });
  }

  /** Waits for the connection of the document that made up this secret. */
  expect(secret: string, owner: LaneOwner): DocumentLane {
    const lane = new Lane(owner);
    this.expectAgain(secret, lane);
    return lane;
  }

  /** The document's connection broke, and it made up another secret for the next one. */
  expectAgain(secret: string, lane: DocumentLane): void {
    this.#expected.set(secret, (socket, following) => lane.connect(socket, following));
    lane.onRetire(() => this.#expected.delete(secret));
    this.#strangers.get(secret)?.();
  }

  close(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
  }

  #greet(socket: WebSocket): void {
    socket.on('error', () => socket.terminate());
    const late = setTimeout(() => socket.terminate(), HELLO_WAIT_MS);
    socket.once('close', () => clearTimeout(late));
    socket.once('message', async (hello: Buffer) => {
      clearTimeout(late);
      // What follows may be here already, and waits until it is known whose it is.
      const following: Piece[] = [];
      const keep = (data: Buffer, isBinary: boolean) => following.push({ data, isBinary });
      socket.on('message', keep);
      const secret = hello.length <= MAX_SECRET_BYTES ? hello.toString() : '';
      if (!this.#expected.has(secret)) {
        socket.pause();
        await this.#told(secret);
        socket.resume();
      }
      socket.off('message', keep);
      const connect = this.#expected.get(secret);
      this.#expected.delete(secret);
      if (connect) connect(socket, following);
      else socket.terminate();
    });
  }

  /** The secret comes by another way than the connection and may be the later of the two. */
  #told(secret: string): Promise<void> {
    return new Promise<void>((resolve) => {
      this.#strangers.set(secret, resolve);
      setTimeout(resolve, SECRET_WAIT_MS).unref();
    }).finally(() => this.#strangers.delete(secret));
  }
}

class Lane implements DocumentLane {
  readonly #owner: LaneOwner;
  #forget = () => {};
  #socket: WebSocket | null = null;
  /** Messages that wait for a connection. */
  #waiting: PackedMessage[] = [];
  #ended = false;

  constructor(owner: LaneOwner) {
    this.#owner = owner;
  }

  onRetire(forget: () => void): void {
    this.#forget = forget;
  }

  connect(socket: WebSocket, following: readonly Piece[]): void {
    if (this.#ended) {
      socket.terminate();
      return;
    }
    this.#socket = socket;
    const reader = new MessageReader();
    const read = (data: Buffer, isBinary: boolean) => {
      try {
        const message = reader.take(isBinary ? data : data.toString());
        if (message) this.#receive(message.value);
      } catch {
        socket.terminate();
      }
    };
    for (const { data, isBinary } of following) read(data, isBinary);
    socket.on('message', read);
    socket.on('close', () => {
      if (this.#socket === socket) this.#socket = null;
    });
    for (const message of this.#waiting.splice(0)) this.#send(message);
  }

  push(channel: string, payload: unknown): void {
    if (this.#ended) return;
    const message = packMessage(['push', channel, payload]);
    if (this.#socket) {
      if (this.#socket.bufferedAmount < MAX_WAITING_BYTES) this.#send(message);
    } else if (this.#waiting.length < MAX_WAITING_PUSHES) {
      this.#waiting.push(message);
    }
  }

  retire(): void {
    this.#ended = true;
    this.#waiting = [];
    this.#forget();
  }

  end(): void {
    this.retire();
    this.#socket?.terminate();
  }

  #receive(message: unknown): void {
    if (!Array.isArray(message)) return;
    const [kind, ...rest] = message;
    if (kind === 'notice') {
      const [channel, values] = rest;
      if (typeof channel === 'string' && Array.isArray(values)) this.#owner.notice(channel, values);
      return;
    }
    const [id, channel, values] = rest;
    if (kind !== 'request' || typeof channel !== 'string' || !Array.isArray(values)) return;
    void this.#owner
      .request(channel, values)
      .then((value) => packMessage(['answer', id, value]))
      .catch((error: unknown) => packMessage(['failure', id, failureMessage(error)]))
      .then((answer) => this.#send(answer));
  }

  #send({ text, bytes }: PackedMessage): void {
    if (this.#socket?.readyState !== 1) return;
    this.#socket.send(text);
    for (const part of bytes) this.#socket.send(part);
  }
}
