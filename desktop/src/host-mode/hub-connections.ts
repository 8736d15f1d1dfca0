import type { Socket } from 'node:net';
import { senderOf } from './hub-addresses.ts';
import { makeRoom } from './make-room.ts';

/** Whoever connects and asks for nothing for so long is cut off. */
const SILENCE_MS = 10_000;
/** A phone that is aboard holds a few. */
const MOST_OF_DEVICES = 128;

interface Connection {
  /** A device, or whoever is behind an address. */
  sender: string;
  socket: Socket;
  silence: NodeJS.Timeout;
}

/**
 * The connections to the boat's server. Those over which no device has shown its token share a few
 * places: strangers can take them from each other, but keep no phone out that is aboard.
 */
export class HubConnections {
  readonly #mostStrangers: number;
  readonly #strangers = new Map<string, Connection>();
  readonly #devices = new Map<string, Connection>();

  constructor(mostStrangers: number) {
    this.#mostStrangers = mostStrangers;
  }

  get size(): number {
    return this.#all().length;
  }

  /** There are more strangers than places. */
  get isFull(): boolean {
    return this.#strangers.size > this.#mostStrangers;
  }

  add(socket: Socket): void {
    const name = nameOf(socket);
    const silence = setTimeout(() => socket.destroy(), SILENCE_MS).unref();
    socket.once('close', () => {
      clearTimeout(silence);
      this.#strangers.delete(name);
      this.#devices.delete(name);
    });
    makeRoom(this.#strangers, this.#mostStrangers)?.socket.destroy();
    this.#strangers.set(name, { sender: senderOf(socket.remoteAddress ?? ''), socket, silence });
  }

  /** A request has come over a connection; `device` when it showed a token. */
  heard(on: Socket, device: string | null): void {
    const name = nameOf(on);
    const connection = this.#strangers.get(name);
    clearTimeout(connection?.silence);
    if (!connection || device === null) return;
    this.#strangers.delete(name);
    makeRoom(this.#devices, MOST_OF_DEVICES)?.socket.destroy();
    this.#devices.set(name, { ...connection, sender: device });
  }

  /** Ends those that came to one address of this computer, or all. */
  end(localAddress?: string): void {
    for (const { socket } of this.#all()) {
      if (localAddress === undefined || socket.localAddress === localAddress) socket.destroy();
    }
  }

  #all = (): Connection[] => [...this.#strangers.values(), ...this.#devices.values()];
}

/** The same for a connection and for the encrypted one that runs over it. */
const nameOf = ({ remoteAddress, remotePort, localAddress }: Socket): string =>
  [remoteAddress, remotePort, localAddress].join();
