/*
 * Runs one HTTPS listener for each address, all on the same port, and carries both plain requests
 * and WebSocket streams over them. A request is tied to a paired device by its token and then goes
 * to its route, while an upgrade becomes a stream in a shared set. Changes in the position, the
 * course, the recording and the pairing are pushed to that set, and a stream leaves it when its
 * socket closes. Addresses can be swapped while it runs; closing says goodbye to the streams
 * before it cuts the connections.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import { describeCause } from '../host-state.ts';
import { isServableAddress } from '../networks/hub-addresses.ts';
import { HubConnections } from './hub-connections.ts';
import {
  HOST_OWN_SOURCE,
  hello,
  hostStateUpdate,
  positionUpdate,
  SourceNames,
  TRACK_PATH,
  type Update,
} from './hub-deltas.ts';
import { bearer, fail } from './hub-http.ts';
import { HTTP_ERRORS, type HubErrorCode, MAX_BODY_BYTES, route } from './hub-protocol.ts';
import { answerRoute } from './hub-routes.ts';
import type { HubServed } from './hub-served.ts';
import { type Caller, StreamClient } from './hub-stream.ts';
import { STREAM_PATH } from './phone-rights.ts';

const PING_EVERY_MS = 15_000;
const REQUEST_MS = 30_000;
const HEADERS_MS = 15_000;
const MAX_HEADERS = 64;

export interface HubServerOptions extends HubServed {
  addresses: readonly string[];
  /** Whether a caller comes from a network that the captain approved. */
  peerAllowed(remote: string, local: string): boolean;
  log?(line: string): void;
  now?(): number;
  pingEveryMs?: number;
}

export interface HubServer {
  bound: readonly { address: string; port: number }[];
  /**
   * The devices with an open stream, each once however many streams it has. A phone that only
   * sends requests isn't among them.
   */
  connectedDevices(): Set<string>;
  /** Goes on at these addresses. Those that can't be listened on are left out, with the reason. */
  serveOn(addresses: readonly string[]): Promise<Map<string, unknown>>;
  close(): Promise<void>;
}

/** Serves the boat to paired phones: one port on each address of the approved networks. */
export async function startHubServer(options: HubServerOptions): Promise<HubServer> {
  const { addresses } = options;
  if (addresses.length === 0) throw new Error('[hub] no address to serve on');
  const running = new RunningHub(options);
  try {
    const failures = [...(await running.serveOn(addresses)).values()];
    // An address that isn't ready yet doesn't stop the start. The server can therefore come up
    // with fewer addresses than asked for, even none, and `bound` tells which it has. Any other
    // failure is thrown.
    const fatal = failures.find((failure) => !isNotReady(failure));
    if (fatal) throw fatal;
  } catch (failure) {
    // The constructor has already subscribed and started a timer, and some addresses may be
    // listening, so all of that is undone before the failure goes on.
    await running.close();
    throw failure;
  }
  return running;
}

/** The system has just been given an IPv6 address, and still looks whether another computer has it. */
const isNotReady = (failure: unknown): boolean =>
  failure instanceof Error && 'code' in failure && failure.code === 'EADDRNOTAVAIL';

class RunningHub implements HubServer {
  /**
   * Null until the first listener is up, and from then on the port for every later one.
   */
  #port: number | null = null;
  readonly #options: HubServerOptions;
  readonly #now: () => number;
  readonly #names = new SourceNames();
  readonly #streams = new Set<StreamClient>();
  readonly #connections = new HubConnections();
  readonly #listeners = new Map<string, Server>();
  /**
   * Has no listener of its own: upgrades are handed to it only after the path and the token have
   * been checked.
   */
  readonly #sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MAX_BODY_BYTES,
    perMessageDeflate: false,
  });
  /**
   * What ends each subscription made in the constructor.
   */
  readonly #ends: (() => void)[];
  readonly #pings: NodeJS.Timeout;
  /** When anything but the position last changed. */
  #changedAt: number;

  constructor(options: HubServerOptions) {
    const {
      feed,
      course,
      recording,
      pairing,
      now = Date.now,
      pingEveryMs = PING_EVERY_MS,
    } = options;
    this.#options = options;
    this.#now = now;
    this.#changedAt = now();
    this.#ends = [
      feed.subscribe((event) => {
        const reading =
          event.kind === 'fix' ? { fix: event.fix } : { fix: null, none: event.unusable };
        const update = positionUpdate(reading, this.#names);
        if (update) for (const stream of this.#streams) stream.deliverPosition(update);
      }),
      feed.onChange(() => this.#tellChange(/^zavo\.hub\.(gpsSource|positionSource)$/)),
      course.onChange(() => this.#tellChange(/^(navigation|zavo\.hub)\.course\./)),
      recording.onChange(() => this.#tellChange(/^zavo\.hub\.recording$/)),
      recording.onAppend((track) => {
        // The points carry the present time and leave `#changedAt` alone, since the rest of the
        // state hasn't changed.
        const values = [{ path: TRACK_PATH, value: track }];
        const update = { source: HOST_OWN_SOURCE, at: this.#now(), values };
        for (const stream of this.#streams) stream.deliverTrack(update);
      }),
      pairing.subscribe(() => this.#dropRemoved()),
    ];
    // `unref` keeps this timer from holding the process open by itself.
    this.#pings = setInterval(() => {
      for (const stream of this.#streams) stream.ping();
    }, pingEveryMs).unref();
  }

  connectedDevices(): Set<string> {
    return new Set([...this.#streams].map(({ caller }) => caller.deviceId));
  }

  get bound(): { address: string; port: number }[] {
    return [...this.#listeners.keys()].map((address) => ({ address, port: this.#port ?? 0 }));
  }

  async serveOn(addresses: readonly string[]): Promise<Map<string, unknown>> {
    // All addresses are checked before any listener is touched, so a refusal leaves the server as
    // it was.
    for (const address of addresses) {
      if (!isServableAddress(address)) {
        throw new Error(`[hub] refusing to bind a non-local address (${address})`);
      }
    }
    for (const [address, listener] of this.#listeners) {
      if (!addresses.includes(address)) this.#leave(address, listener);
    }
    const failures = new Map<string, unknown>();
    for (const address of addresses) {
      if (this.#listeners.has(address)) continue;
      // One at a time, because the first listener settles the port for the others. If the system
      // picks 50123 for the first, the second must ask for 50123 too. A failure is noted and the
      // next address still gets its turn.
      await this.#listen(address).catch((failure) => failures.set(address, failure));
    }
    return failures;
  }

  #leave(address: string, listener: Server): void {
    this.#listeners.delete(address);
    listener.close();
    for (const stream of this.#streams) if (stream.at === address) stream.close(...STOPPED);
    // Waits a turn of the event loop, so that the streams' closing words go out before their
    // connections are ended.
    setImmediate(() => this.#connections.end(address));
  }

  #listen(address: string): Promise<void> {
    const { identity, peerAllowed } = this.#options;
    const listener = createServer({
      key: identity.keyPem,
      cert: identity.certPem,
      minVersion: 'TLSv1.3',
      maxVersion: 'TLSv1.3',
      ALPNProtocols: ['http/1.1'],
      requestTimeout: REQUEST_MS,
      headersTimeout: HEADERS_MS,
    });
    listener.maxHeadersCount = MAX_HEADERS;
    // Fires before the TLS handshake, so a caller from an unapproved network is dropped before it
    // sees the certificate.
    listener.on('connection', (socket: Socket) => {
      const { remoteAddress = '', localAddress = '' } = socket;
      if (peerAllowed(remoteAddress, localAddress)) this.#connections.add(socket);
      else socket.destroy();
    });
    listener.on('clientError', (_, socket) => void socket.destroy());
    listener.on('tlsClientError', (_, socket) => void socket.destroy());
    listener.on('request', (request, response) => this.#answer(request, response));
    listener.on('upgrade', (request, socket, head) => this.#onUpgrade(request, socket, head));
    // Settles once. Errors after that are swallowed by the same handler, where an `error` event
    // without one would be thrown.
    return new Promise((resolve, reject) => {
      // Also later: a flood can make the system refuse a caller.
      listener.on('error', reject);
      const port = this.#port ?? identity.port;
      listener.listen({ host: address, port, exclusive: true }, () => {
        const bound = listener.address();
        if (!bound || typeof bound === 'string') {
          return reject(new Error('[hub] the kernel reported no address'));
        }
        this.#port = bound.port;
        this.#listeners.set(address, listener);
        resolve();
      });
    });
  }

  async close(): Promise<void> {
    clearInterval(this.#pings);
    // `splice` empties the list, so a second close doesn't end the subscriptions again.
    for (const end of this.#ends.splice(0)) end();
    for (const stream of this.#streams) stream.close(...STOPPED);
    // A listener's callback only comes once its connections are gone, so these promises are made
    // here but awaited after `end()`. It also comes, with an error, for a listener that is closed
    // already.
    const closed = [...this.#listeners.values()].map(
      (listener) => new Promise((resolve) => listener.close(resolve)),
    );
    // The word of the end goes out before the connections do.
    await new Promise((resolve) => setImmediate(resolve));
    this.#connections.end();
    await Promise.all(closed);
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    // Done even for paths that don't exist, because it also tells `#connections` who is behind the
    // socket.
    const caller = this.#callerOf(request);
    const { pathname, searchParams } = addressOf(request);
    const match = route(request.method ?? '', pathname);
    if (match.kind === 'none') fail(response, 'not_found', 'no such path');
    else if (match.kind === 'method') {
      fail(response, 'method_not_allowed', 'this path does not take that method');
    } else {
      answerRoute({
        request,
        response,
        match,
        query: searchParams,
        served: this.#options,
        caller,
        connected: this.connectedDevices(),
        latest: (caller) => this.#latest(caller),
      }).catch((failure) => {
        // The path is logged without its query. Once the headers are out no other status can be
        // sent, so then the log line is all that remains.
        this.#options.log?.(`${request.method} ${pathname} failed: ${describeCause(failure)}`);
        if (!response.headersSent) {
          fail(response, 'bad_request', 'the request could not be handled');
        }
      });
    }
  }

  #onUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    // After an upgrade the socket belongs to this code, and an error that nobody listens for would
    // be thrown.
    socket.on('error', () => socket.destroy());
    const { pathname, searchParams } = addressOf(request);
    const caller = this.#callerOf(request);
    if (pathname !== STREAM_PATH) refuseUpgrade(socket, 'not_found');
    else if (!caller) refuseUpgrade(socket, 'unauthorized', 'WWW-Authenticate: Bearer');
    else this.#openStream(request, socket, head, caller, searchParams);
  }

  #openStream(
    request: IncomingMessage,
    socket: Duplex,
    head: Buffer,
    caller: Caller,
    query: URLSearchParams,
  ): void {
    this.#sockets.handleUpgrade(request, socket, head, (accepted) => {
      const { self } = this.#options.identity;
      const stream = new StreamClient(accepted, caller, {
        self,
        at: request.socket.localAddress ?? '',
        now: this.#now,
        latest: (asking) => this.#latest(asking),
      });
      // Added before the greeting, and nothing is awaited in between, so no change can slip past a
      // new stream.
      this.#streams.add(stream);
      accepted.on('close', () => this.#streams.delete(stream));
      stream.greet(hello(self, this.#now()));
      // Only the exact words `none` and `false` switch these off; leaving the parameters out means
      // everything.
      stream.open({
        wantsAll: query.get('subscribe') !== 'none',
        wantsLatest: query.get('sendCachedValues') !== 'false',
      });
    });
  }

  #callerOf(request: IncomingMessage): Caller | null {
    const token = bearer(request);
    const device = token === null ? null : this.#options.pairing.authenticate(token);
    // A missing or unknown token is reported as null.
    this.#connections.heard(request.socket, device?.deviceId ?? null);
    return device && { role: device.role, deviceId: device.deviceId };
  }

  /**
   * Built for one caller, because whether the picked GPS is its own differs between phones.
   */
  #latest({ deviceId }: Caller): { position: Update | null; state: Update } {
    const { feed, course, recording } = this.#options;
    return {
      position: positionUpdate(feed.current(), this.#names),
      state: hostStateUpdate({
        at: this.#changedAt,
        course,
        recording,
        isPickedGps: feed.picked() === deviceId,
        positionSource: feed.positionSource(),
      }),
    };
  }

  /**
   * Sets the time first, since `#latest` puts it into the state. Each stream then gets only the
   * paths that match: a change of course sends `navigation.course.` and `zavo.hub.course.` but not
   * the recording.
   */
  #tellChange(changed: RegExp): void {
    this.#changedAt = this.#now();
    for (const stream of this.#streams) {
      const { state } = this.#latest(stream.caller);
      const values = state.values.filter(({ path }) => changed.test(path));
      stream.deliver({ ...state, values });
    }
  }

  /**
   * Runs on every event of the pairing and looks each device up again, so it needn't know what
   * happened.
   */
  #dropRemoved(): void {
    for (const stream of this.#streams) {
      if (!this.#options.pairing.device(stream.caller.deviceId)) stream.close(4401, 'removed');
    }
  }
}

const STOPPED = [4503, 'Host Mode stopped'] as const;

/** Reads the address; one that can't be read leads nowhere. */
function addressOf({ url = '' }: IncomingMessage): {
  pathname: string;
  searchParams: URLSearchParams;
} {
  // Splitting can't throw, as parsing a malformed URL could. The path keeps its percent codes, and
  // anything after a second `?` is dropped: `/a?b=1?c=2` gives `b=1`.
  const [pathname = '', query = ''] = url.split('?', 2);
  return { pathname, searchParams: new URLSearchParams(query) };
}

/**
 * An upgrade comes with a bare socket and no response object, so the answer is written out by
 * hand. The length is counted in bytes, and `extra` takes further header lines.
 */
function refuseUpgrade(socket: Duplex, error: HubErrorCode, ...extra: string[]): void {
  const body = JSON.stringify({ error, message: error });
  const lines = [
    `HTTP/1.1 ${HTTP_ERRORS[error]} ${error}`,
    'Content-Type: application/json',
    `Content-Length: ${Buffer.byteLength(body)}`,
    'Connection: close',
    ...extra,
  ];
  socket.end(`${lines.join('\r\n')}\r\n\r\n${body}`);
}
