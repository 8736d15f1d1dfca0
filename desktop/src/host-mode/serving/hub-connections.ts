import type { Socket } from 'node:net';
import { senderOf } from '../networks/hub-addresses.ts';
import { makeRoom } from '../pairing/make-room.ts';

/** Whoever connects and asks for nothing for so long is cut off. */
const SILENCE_MS = 10_000;
/** Many, for strangers can come from as many addresses: until it is known, a phone is one of them. */
const MOST_STRANGERS = 512;
/** A phone that is aboard holds a few. */
const MOST_OF_DEVICES = 128;

interface Connection {
  /** A device, or whoever is behind an address. */
  sender: string;
  socket: Socket;
  silence: NodeJS.Timeout;
}

/**
 * The connections to the boat's server. Those over which no device has shown its token share their
 * places: strangers can take them from each other, but keep no phone out that is aboard.
 */
export class HubConnections {
  readonly #strangers = new Map<string, Connection>();
  readonly #devices = new Map<string, Connection>();

  add(socket: Socket): void {
    const name = nameOf(socket);
    const silence = setTimeout(() => socket.destroy(), SILENCE_MS).unref();
    socket.once('close', () => {
      clearTimeout(silence);
      this.#strangers.delete(name);
      this.#devices.delete(name);
    });
    makeRoom(this.#strangers, MOST_STRANGERS)?.socket.destroy();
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
    for (const { socket } of [...this.#strangers.values(), ...this.#devices.values()]) {
      if (localAddress === undefined || socket.localAddress === localAddress) socket.destroy();
    }
  }
}

/** The same for a connection and for the encrypted one that runs over it. */
const nameOf = ({ remoteAddress, remotePort, localAddress }: Socket): string =>
  [remoteAddress, remotePort, localAddress].join();
