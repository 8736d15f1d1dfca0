/*
 * Carries requests, notices and pushes between a document and the core, and offers the bridge's
 * functions to the page. `openBridge` starts a `Lane` at once and publishes the port on the global
 * object. Messages sent before the socket is open wait in a queue, and answers find their request
 * by its number. What was exposed is handed over when the handshake event brings the object on
 * which the two worlds exchange events, so exposing has to come before that.
 */
import { BRIDGE_GLOBAL, type BridgePort } from '../../bridge.ts';
import { MessageReader, packMessage } from '../../message.ts';
import { type Waiting, waiting } from '../../waiting.ts';
import { HANDSHAKE, LANE_PATH, TO_WINDOW, type WindowNote, type WindowSettings } from './names.ts';
import { WorldLink } from './world-link.ts';

export function tellWindow(note: WindowNote): void {
  (globalThis as unknown as Record<string, (text: string) => void>)[TO_WINDOW]?.(
    JSON.stringify(note),
  );
}

const CONNECT_AGAIN_MS = 250;
const MAX_WAITING = 1_000;

/**
 * The bridge script's way to the core: one connection of this document alone. It is a WebSocket,
 * because a service worker would see anything that is fetched. When the browser's network process
 * dies, the connection breaks; another one then takes its place.
 */
class Lane {
  /**
   * Requests without an answer yet, by number. An entry leaves with its answer or when an open
   * connection breaks.
   */
  readonly #requests = new Map<number, Waiting<unknown>>();
  readonly #listeners = new Map<string, Set<(payload: unknown) => void>>();
  /** Null until it is connected, and after it broke. */
  #socket: WebSocket | null = null;
  #waiting: ReturnType<typeof packMessage>[] = [];
  #count = 0;

  constructor() {
    this.#connect(false);
  }

  #connect(again: boolean): void {
    // 24 random bytes become 48 hex digits; the padding keeps two digits for a small byte, 10
    // giving "0a".
    const secret = Array.from(crypto.getRandomValues(new Uint8Array(24)), (byte) =>
      byte.toString(16).padStart(2, '0'),
    ).join('');
    tellWindow({ kind: 'document', secret, again });
    const socket = new WebSocket(`ws://${location.host}${LANE_PATH}`);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      // Goes straight to the socket, ahead of the queue, so the secret is the first thing sent on
      // a connection.
      socket.send(secret);
      // Has to be set before the loop, or `#send` would put the messages back into the queue.
      this.#socket = socket;
      for (const message of this.#waiting.splice(0)) this.#send(message);
    };
    // A new reader for each connection, so that half a message from a broken one is not joined to
    // the next.
    const reader = new MessageReader();
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      const message = reader.take(typeof data === 'string' ? data : new Uint8Array(data));
      if (message) this.#receive(message.value as [string, ...unknown[]]);
    };
    socket.onclose = () => {
      // An attempt that never opened leaves `#socket` null; requests queued meanwhile then stay
      // pending for the next attempt.
      if (this.#socket) this.#broken();
      setTimeout(() => this.#connect(true), CONNECT_AGAIN_MS);
    };
  }

  /** What was asked may have been done or not; only who asked knows whether to ask again. */
  #broken(): void {
    this.#socket = null;
    for (const pending of this.#requests.values())
      pending.reject(new Error('the connection to the application broke'));
    this.#requests.clear();
  }

  async request(channel: string, values: unknown[]): Promise<unknown> {
    const id = ++this.#count;
    const message = packMessage(['request', id, channel, values]);
    const pending = waiting<unknown>();
    // Sent before it is registered: if the queue is full, this throws, the caller's promise
    // rejects and no entry is left behind. An answer can't come in between, since nothing here
    // awaits.
    this.#send(message);
    this.#requests.set(id, pending);
    return pending.promise;
  }

  notify(channel: string, values: unknown[]): void {
    this.#send(packMessage(['notice', channel, values]));
  }

  listen(channel: string, listener: (payload: unknown) => void): () => void {
    // A wrapper of its own for each call, so the same function may listen twice and each remover
    // takes away just one registration.
    const entry = (payload: unknown) => listener(payload);
    const listeners = this.#listeners.get(channel) ?? new Set();
    listeners.add(entry);
    this.#listeners.set(channel, listeners);
    return () => listeners.delete(entry);
  }

  #send(message: ReturnType<typeof packMessage>): void {
    const socket = this.#socket;
    if (!socket) {
      if (this.#waiting.length >= MAX_WAITING)
        throw new Error('the connection to the application is gone');
      this.#waiting.push(message);
      return;
    }
    socket.send(message.text);
    // The byte parts follow their text without a pause, so no other message gets between them.
    for (const part of message.bytes) socket.send(part as Uint8Array<ArrayBuffer>);
  }

  #receive([kind, ...rest]: [string, ...unknown[]]): void {
    if (kind === 'push') {
      const [channel, payload] = rest as [string, unknown];
      // Goes through a copy, so listeners may be added or removed while a push is delivered.
      for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
        try {
          listener(payload);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    const [id, value] = rest as [number, unknown];
    const pending = this.#requests.get(id);
    this.#requests.delete(id);
    if (kind === 'answer') pending?.resolve(value);
    else pending?.reject(new Error(String(value)));
  }
}

/** Puts the bridge port in place, and hands the page what was exposed once its world has begun. */
export function openBridge(settings: WindowSettings, own: Record<string, object>): void {
  const lane = new Lane();
  const exposed = new Map<string, object>(Object.entries(own));
  const port: BridgePort = {
    system: settings.system,
    windowArguments: settings.windowArguments,
    expose: (name, api) => exposed.set(name, api),
    request: (channel, ...values) => lane.request(channel, values),
    notify: (channel, ...values) => lane.notify(channel, values),
    listen: (channel, listener) => lane.listen(channel, listener),
  };
  Object.defineProperty(globalThis, BRIDGE_GLOBAL, { value: port });
  window.addEventListener(
    HANDSHAKE,
    (event) => {
      // Keeps the event, and the object it carries, from listeners that come later.
      event.stopImmediatePropagation();
      const wire = (event as MouseEvent).relatedTarget;
      if (!wire) return;
      const link = new WorldLink(wire, 'bridge');
      for (const [name, api] of exposed) link.offer(name, api);
    },
    { once: true, capture: true },
  );
}
