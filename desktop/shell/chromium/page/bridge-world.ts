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

/**
 * The bridge script's way to the core: one connection of this document alone. It is a WebSocket,
 * because a service worker would see anything that is fetched.
 */
class Lane {
  readonly #socket: WebSocket;
  readonly #requests = new Map<number, Waiting<unknown>>();
  readonly #listeners = new Map<string, Set<(payload: unknown) => void>>();
  #early: ReturnType<typeof packMessage>[] | null = [];
  #count = 0;

  constructor() {
    const secret = Array.from(crypto.getRandomValues(new Uint8Array(24)), (byte) =>
      byte.toString(16).padStart(2, '0'),
    ).join('');
    tellWindow({ kind: 'document', secret });
    this.#socket = new WebSocket(`ws://${location.host}${LANE_PATH}`);
    this.#socket.binaryType = 'arraybuffer';
    this.#socket.onopen = () => {
      this.#socket.send(secret);
      const early = this.#early ?? [];
      this.#early = null;
      for (const message of early) this.#send(message);
    };
    const reader = new MessageReader();
    this.#socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      const message = reader.take(typeof data === 'string' ? data : new Uint8Array(data));
      if (message) this.#receive(message.value as [string, ...unknown[]]);
    };
    this.#socket.onclose = () => {
      for (const pending of this.#requests.values())
        pending.reject(new Error('the connection to the application is gone'));
      this.#requests.clear();
    };
  }

  async request(channel: string, values: unknown[]): Promise<unknown> {
    const id = ++this.#count;
    const message = packMessage(['request', id, channel, values]);
    if (this.#socket.readyState > WebSocket.OPEN)
      throw new Error('the connection to the application is gone');
    const pending = waiting<unknown>();
    this.#requests.set(id, pending);
    this.#send(message);
    return pending.promise;
  }

  notify(channel: string, values: unknown[]): void {
    this.#send(packMessage(['notice', channel, values]));
  }

  listen(channel: string, listener: (payload: unknown) => void): () => void {
    const entry = (payload: unknown) => listener(payload);
    const listeners = this.#listeners.get(channel) ?? new Set();
    listeners.add(entry);
    this.#listeners.set(channel, listeners);
    return () => listeners.delete(entry);
  }

  #send(message: ReturnType<typeof packMessage>): void {
    if (this.#early) {
      this.#early.push(message);
      return;
    }
    this.#socket.send(message.text);
    for (const part of message.bytes) this.#socket.send(part as Uint8Array<ArrayBuffer>);
  }

  #receive([kind, ...rest]: [string, ...unknown[]]): void {
    if (kind === 'push') {
      const [channel, payload] = rest as [string, unknown];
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
      event.stopImmediatePropagation();
      const wire = (event as MouseEvent).relatedTarget;
      if (!wire) return;
      const link = new WorldLink(wire, 'bridge');
      for (const [name, api] of exposed) link.offer(name, api);
    },
    { once: true, capture: true },
  );
}
