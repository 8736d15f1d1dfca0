import { createSocket, type RemoteInfo, type Socket } from 'node:dgram';
import { networkInterfaces } from 'node:os';
import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { type NetworkInterfaces, onLocalLink } from '../ipv4.ts';
import { isLanSender } from '../records/nmea-source.ts';
import { SenderLimits } from './sender-limits.ts';
import { codeOf } from './system-error.ts';

export const UDP_MAX_DATAGRAM_BYTES = 8192;
/** Of each sender. */
export const UDP_MAX_DATAGRAMS_PER_SECOND = 2000;
const INTERFACES_FRESH_MS = 1000;

/** Who listens on a port: to one sender, or to every one ("*"). */
export interface UdpSubscriber {
  from: string;
  onListening(): void;
  /** One character for each byte. */
  onDatagram(text: string, sender: string): void;
  onClosed(reason: string): void;
}

/** What became of the datagrams on a port, whoever wanted them. */
export interface UdpPortCounters {
  accepted: number;
  notLocal: number;
  overRate: number;
  oversize: number;
}

export interface UdpSurroundings {
  createSocket(): Socket;
  networkInterfaces(): NetworkInterfaces;
  now(): number;
}

interface OpenPort {
  socket: Socket;
  isListening: boolean;
  subscribers: Set<UdpSubscriber>;
  limits: SenderLimits;
  counters: UdpPortCounters;
}

/** One socket for each UDP port, shared by all in the core process who listen there. */
export class UdpPortHub {
  readonly #around: UdpSurroundings;
  readonly #ports = new Map<number, OpenPort>();
  #interfaces: NetworkInterfaces = {};
  #interfacesReadAt = Number.NEGATIVE_INFINITY;

  constructor(around: Partial<UdpSurroundings> = {}) {
    this.#around = {
      createSocket: () => createSocket({ type: 'udp4', reuseAddr: true }),
      networkInterfaces,
      now: () => Date.now(),
      ...around,
    };
  }

  /** Returns the function that ends the subscription; with the last one the port is closed. */
  subscribe(port: number, subscriber: UdpSubscriber): () => void {
    const open = this.#ports.get(port) ?? this.#open(port);
    open.subscribers.add(subscriber);
    if (open.isListening)
      queueMicrotask(() => {
        if (open.subscribers.has(subscriber)) subscriber.onListening();
      });
    return () => {
      if (open.subscribers.delete(subscriber) && open.subscribers.size === 0)
        this.#close(port, open);
    };
  }

  counters(port: number): UdpPortCounters | null {
    const open = this.#ports.get(port);
    return open ? { ...open.counters } : null;
  }

  dispose(): void {
    for (const [port, open] of this.#ports) this.#close(port, open);
  }

  #open(port: number): OpenPort {
    const open: OpenPort = {
      socket: this.#around.createSocket(),
      isListening: false,
      subscribers: new Set(),
      limits: new SenderLimits(UDP_MAX_DATAGRAMS_PER_SECOND, this.#around.now),
      counters: { accepted: 0, notLocal: 0, overRate: 0, oversize: 0 },
    };
    this.#ports.set(port, open);
    open.socket.on('listening', () => {
      open.isListening = true;
      tellEach(open, (subscriber) => subscriber.onListening());
    });
    open.socket.on('message', (bytes, sender) => this.#hear(open, bytes, sender));
    open.socket.on('error', (error) => {
      const subscribers = [...open.subscribers];
      this.#close(port, open);
      for (const subscriber of subscribers) subscriber.onClosed(closeReason(error));
    });
    open.socket.bind({ port, address: '0.0.0.0', exclusive: false });
    return open;
  }

  #close(port: number, open: OpenPort): void {
    if (this.#ports.get(port) !== open) return;
    this.#ports.delete(port);
    open.subscribers.clear();
    // Nobody listens here any more.
    open.socket.removeAllListeners().on('error', () => {});
    open.socket.close();
  }

  #hear(open: OpenPort, bytes: Buffer, { address }: RemoteInfo): void {
    const refusal = this.#refusalOf(open, bytes, address);
    open.counters[refusal ?? 'accepted']++;
    if (refusal) return;
    const text = bytes.toString('latin1');
    tellEach(open, (subscriber) => {
      if (subscriber.from === '*' || subscriber.from === address)
        subscriber.onDatagram(text, address);
    });
  }

  #refusalOf(open: OpenPort, bytes: Buffer, sender: string) {
    if (bytes.length > UDP_MAX_DATAGRAM_BYTES) return 'oversize';
    if (!isLanSender(sender) || !onLocalLink(sender, this.#readInterfaces())) return 'notLocal';
    const isWanted = [...open.subscribers].some(({ from }) => from === sender);
    return open.limits.admits(sender, isWanted) ? null : 'overRate';
  }

  /** A boat's network comes and goes, but not with each datagram. */
  #readInterfaces(): NetworkInterfaces {
    const now = this.#around.now();
    if (elapsedMs(this.#interfacesReadAt, now) >= INTERFACES_FRESH_MS) {
      this.#interfaces = this.#around.networkInterfaces();
      this.#interfacesReadAt = now;
    }
    return this.#interfaces;
  }
}

/** What one subscriber does can end the subscription of the next. */
function tellEach({ subscribers }: OpenPort, tell: (subscriber: UdpSubscriber) => void): void {
  for (const subscriber of [...subscribers]) if (subscribers.has(subscriber)) tell(subscriber);
}

function closeReason(error: unknown): string {
  const code = codeOf(error);
  if (code === 'EADDRINUSE') return 'busy';
  return code === 'EACCES' || code === 'EPERM' ? 'refusedByOs' : 'failed';
}
