import { mkdirSync, rmSync, symlinkSync } from 'node:fs';
import { connect, type Server, type Socket } from 'node:net';
import { hostname } from 'node:os';
import path from 'node:path';
import { membersOf, parseJson } from '../../../src/lib/records.ts';
import { listenAlone, socketIn } from '../../../src/node/sole-listener.ts';

/** Arguments and folder of a launch, as one copy hands them to another. */
export interface Launch {
  arguments: readonly string[];
  folder: string;
}

const MAX_LAUNCH_BYTES = 1024 * 1024;
const ANSWER_WAIT_MS = 5_000;

/** One copy for each profile folder: the one that answers the socket in it. */
export class InstanceLock {
  readonly #server: Server;
  readonly #marker: string;

  private constructor(server: Server, marker: string) {
    this.#server = server;
    this.#marker = marker;
  }

  /** The lock, or null once another copy has taken this launch's arguments. */
  static async take(
    profile: string,
    launch: Launch,
    onLaunch: (launch: Launch) => void,
  ): Promise<InstanceLock | null> {
    mkdirSync(profile, { recursive: true });
    const socket = socketIn(profile, 'instance.sock');
    for (;;) {
      const server = await listenAlone(socket);
      if (server) {
        server.on('connection', (peer) => greet(peer, onLaunch)).unref();
        const marker = path.join(profile, 'SingletonLock');
        rmSync(marker, { force: true });
        if (process.platform !== 'win32') symlinkSync(`${hostname()}-${process.pid}`, marker);
        return new InstanceLock(server, marker);
      }
      if (await handOver(socket, launch)) return null;
    }
  }

  release(): void {
    this.#server.close();
    rmSync(this.#marker, { force: true });
  }
}

/** Hears the launches of later copies. */
function greet(peer: Socket, onLaunch: (launch: Launch) => void): void {
  let text = '';
  peer.setEncoding('utf8');
  peer.setTimeout(ANSWER_WAIT_MS, () => peer.destroy());
  peer.on('error', () => peer.destroy());
  peer.on('data', (piece) => {
    text += piece;
    if (text.length > MAX_LAUNCH_BYTES) return peer.destroy();
    if (!text.endsWith('\n')) return;
    peer.end('taken\n');
    const launch = readLaunch(text);
    if (launch) onLaunch(launch);
  });
}

/** False when the other copy has ended. One too busy to answer still holds the profile. */
function handOver(socket: string, launch: Launch): Promise<boolean> {
  return new Promise((resolve) => {
    const peer = connect(socket, () => peer.write(`${JSON.stringify(launch)}\n`));
    peer.setTimeout(ANSWER_WAIT_MS, () => {
      peer.destroy();
      resolve(true);
    });
    peer.on('data', () => resolve(true));
    peer.on('end', () => resolve(true));
    peer.on('error', (error: NodeJS.ErrnoException) =>
      resolve(error.code !== 'ECONNREFUSED' && error.code !== 'ENOENT'),
    );
  });
}

function readLaunch(text: string): Launch | null {
  const { arguments: given, folder } = membersOf(parseJson(text));
  return Array.isArray(given) && typeof folder === 'string'
    ? { arguments: given.filter((word) => typeof word === 'string'), folder }
    : null;
}
