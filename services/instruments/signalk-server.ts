import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { listOf, membersOf, parseJson } from '../../src/lib/unknown-values.ts';

const STREAM_PATH = '/signalk/v1/stream';
const SELF = 'vessels.urn:mrn:imo:mmsi:338123456';

/** Values by their Signal K paths, such as "navigation.position". */
export type SignalKValues = Readonly<Record<string, unknown>>;

/** A small Signal K server: its stream sends what a client has subscribed to, and nothing before. */
export class SignalKServer {
  readonly #http = createServer((_request, answer) => answer.writeHead(404).end());
  readonly #sockets = new WebSocketServer({ server: this.#http, path: STREAM_PATH });
  readonly #subscribed = new Map<WebSocket, ReadonlySet<unknown>>();

  constructor() {
    // A taken port is told to whoever listens on it, and here a second time.
    this.#sockets.on('error', () => {});
    this.#sockets.on('connection', (socket) => {
      socket.on('error', () => {});
      socket.on('close', () => this.#subscribed.delete(socket));
      socket.on('message', (text) => {
        const wanted = listOf(membersOf(parseJson(String(text))).subscribe);
        const paths = wanted.map((entry) => membersOf(entry).path);
        this.#subscribed.set(socket, new Set(paths));
      });
      const hello = { name: 'trial harbour', version: '2.0.0', self: SELF, roles: ['main'] };
      socket.send(JSON.stringify({ ...hello, timestamp: new Date().toISOString() }));
    });
  }

  /** Starts listening and answers the port. */
  async listen(port: number, host = '127.0.0.1'): Promise<number> {
    this.#http.listen(port, host);
    await once(this.#http, 'listening');
    return (this.#http.address() as AddressInfo).port;
  }

  get subscribers(): number {
    return this.#subscribed.size;
  }

  /** One delta, to each client the part that it wants. */
  send(values: SignalKValues, source = 'gps.GP', at = new Date()): void {
    for (const [socket, paths] of this.#subscribed) {
      const wanted = Object.entries(values).filter(([path]) => paths.has(path));
      if (wanted.length === 0) continue;
      const update = {
        $source: source,
        timestamp: at.toISOString(),
        values: wanted.map(([path, value]) => ({ path, value })),
      };
      socket.send(JSON.stringify({ context: SELF, updates: [update] }));
    }
  }

  close(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
    this.#http.close();
  }
}
