import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { MAX_PART_BYTES, MessageReader, type PackedMessage, packMessage } from '../message.ts';
import { PAGE_HOST, PAGE_ORIGIN } from './origin.ts';
import { LANE_PATH } from './page/names.ts';
import type { PageServer } from './page-server.ts';

const HELLO_WAIT_MS = 5_000;
const MAX_EARLY_PUSHES = 1_000;
/** A page that takes nothing for this long in bytes gets no further pushes until it does. */
const MAX_WAITING_BYTES = 64 * 1024 * 1024;

export interface LaneOwner {
  request(channel: string, values: unknown[]): Promise<unknown>;
  notice(channel: string, values: unknown[]): void;
}

/** The connection of one document's bridge script. */
export interface DocumentLane {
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
  readonly #expected = new Map<string, (socket: WebSocket) => void>();
  readonly #strangers = new Map<string, (known: boolean) => void>();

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
    const lane = new Lane(owner, () => this.#expected.delete(secret));
    this.#expected.set(secret, (socket) => lane.connect(socket));
    this.#strangers.get(secret)?.(true);
    return lane;
  }

  close(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
  }

  #greet(socket: WebSocket): void {
    socket.on('error', () => socket.terminate());
    const late = setTimeout(() => socket.terminate(), HELLO_WAIT_MS);
    socket.once('close', () => clearTimeout(late));
    socket.once('message', async (data: Buffer) => {
      clearTimeout(late);
      const secret = data.length <= 64 ? data.toString() : '';
      // The secret comes by another way than the connection and may be the later of the two.
      socket.pause();
      if (!this.#expected.has(secret)) await this.#told(secret);
      const connect = this.#expected.get(secret);
      this.#expected.delete(secret);
      if (connect) connect(socket);
      else socket.terminate();
      socket.resume();
    });
  }

  #told(secret: string): Promise<boolean> {
    return new Promise<boolean>((resolve) => {
      this.#strangers.set(secret, resolve);
      setTimeout(resolve, HELLO_WAIT_MS, false).unref();
    }).finally(() => this.#strangers.delete(secret));
  }
}

class Lane implements DocumentLane {
  readonly #owner: LaneOwner;
  readonly #forget: () => void;
  #socket: WebSocket | null = null;
  #early: PackedMessage[] = [];
  #ended = false;

  constructor(owner: LaneOwner, forget: () => void) {
    this.#owner = owner;
    this.#forget = forget;
  }

  connect(socket: WebSocket): void {
    if (this.#ended) {
      socket.terminate();
      return;
    }
    this.#socket = socket;
    const reader = new MessageReader();
    socket.on('message', (data: Buffer, isBinary) => {
      try {
        const message = reader.take(isBinary ? data : data.toString());
        if (message) this.#receive(message.value);
      } catch {
        socket.terminate();
      }
    });
    socket.on('close', () => this.end());
    for (const message of this.#early) this.#send(message);
    this.#early = [];
  }

  push(channel: string, payload: unknown): void {
    if (this.#ended) return;
    const message = packMessage(['push', channel, payload]);
    if (this.#socket) {
      if (this.#socket.bufferedAmount < MAX_WAITING_BYTES) this.#send(message);
    } else if (this.#early.length < MAX_EARLY_PUSHES) {
      this.#early.push(message);
    }
  }

  retire(): void {
    this.#ended = true;
    this.#early = [];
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
    this.#owner
      .request(channel, values)
      .then((value) => packMessage(['answer', id, value]))
      .catch((error: unknown) =>
        packMessage(['failure', id, error instanceof Error ? error.message : String(error)]),
      )
      .then((answer) => this.#send(answer));
  }

  #send({ text, bytes }: PackedMessage): void {
    if (this.#socket?.readyState !== 1) return;
    this.#socket.send(text);
    for (const part of bytes) this.#socket.send(part);
  }
}
