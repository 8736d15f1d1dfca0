import type { Socket } from 'node:dgram';
import { Alarm, type Timing } from '../feeds/timing.ts';
import { encodeQuery } from './mdns-query.ts';
import type { SearchedNetwork } from './nmea-discovery-plan.ts';

const MDNS_GROUP = { address: '224.0.0.251', port: 5353 };
const MULTICAST_TTL = 255;

export interface AnnouncementSurroundings extends Timing {
  createUdp(): Socket;
  networks: readonly SearchedNetwork[];
  /** In place of the multicast group: a responder that a check knows. */
  announceTo?: { address: string; port: number };
  listenMs: number;
  repeatMs: number;
}

/**
 * Asks the networks for services and hears the answers for a while. Without a socket there are none.
 * Settles at the end of that while, or when `cut` says so.
 */
export function hearAnnouncements(
  around: AnnouncementSurroundings,
  question: { id: number; services: readonly string[] },
  onAnswer: (packet: Uint8Array, sender: string) => void,
  cut: AbortSignal,
): Promise<void> {
  const packet = encodeQuery(question.id, question.services);
  const limit = new Alarm(around);
  const repeat = new Alarm(around);
  return new Promise((resolve) => {
    let socket: Socket;
    try {
      socket = around.createUdp();
    } catch {
      resolve();
      return;
    }
    let isOver = false;
    const end = () => {
      if (isOver) return;
      isOver = true;
      limit.cancel();
      repeat.cancel();
      cut.removeEventListener('abort', end);
      socket.close();
      resolve();
    };
    const ask = async () => {
      for (const step of sendings(around)) {
        if (isOver) return;
        // A network that is down takes no question; the others are asked all the same.
        await step(socket, packet).catch(() => {});
      }
    };
    cut.addEventListener('abort', end);
    limit.set(around.listenMs, end);
    socket.on('error', end);
    socket.on('message', (answer, { address }) => onAnswer(answer, address));
    // Answers to a question from any port but 5353 come back to that port alone.
    socket.bind(0, () => {
      if (isOver) return;
      void ask();
      repeat.set(around.repeatMs, () => void ask());
    });
  });
}

type Sending = (socket: Socket, packet: Uint8Array) => Promise<void>;

/** One after the other: the interface is a setting of the whole socket. */
function sendings({ announceTo, networks }: AnnouncementSurroundings): Sending[] {
  if (announceTo) return [(socket, packet) => send(socket, packet, announceTo)];
  return networks.map(({ self }) => async (socket, packet) => {
    socket.setMulticastTTL(MULTICAST_TTL);
    socket.setMulticastInterface(self);
    await send(socket, packet, MDNS_GROUP);
  });
}

const send = (
  socket: Socket,
  packet: Uint8Array,
  { address, port }: { address: string; port: number },
): Promise<void> =>
  new Promise((resolve, reject) =>
    socket.send(packet, port, address, (error) => (error ? reject(error) : resolve())),
  );
