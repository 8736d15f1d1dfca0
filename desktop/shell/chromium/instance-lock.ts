import { mkdirSync, openSync, rmdirSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { hostname } from 'node:os';
import path from 'node:path';

/** Arguments and folder of a launch, as one copy hands them to another. */
export interface Launch {
  arguments: readonly string[];
  folder: string;
}

const MAX_LAUNCH_BYTES = 1024 * 1024;
const ANSWER_WAIT_MS = 5_000;
const CLEARING_IS_OLD_MS = 10_000;
const LONGEST_SOCKET_PATH = 100;

/**
 * One copy for each profile folder. Who answers the socket in it holds the profile: a process id
 * written in a file may belong to another program after a power cut, a socket nobody listens on
 * can't be mistaken.
 */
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
    const socket = socketPath(profile);
    for (;;) {
      const server = await listen(socket, onLaunch);
      if (server) {
        const marker = path.join(profile, 'SingletonLock');
        rmSync(marker, { force: true });
        if (process.platform !== 'win32') symlinkSync(`${hostname()}-${process.pid}`, marker);
        return new InstanceLock(server, marker);
      }
      if (await handOver(socket, launch)) return null;
      await clearStale(socket);
    }
  }

  release(): void {
    this.#server.close();
    rmSync(this.#marker, { force: true });
  }
}

function socketPath(profile: string): string {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\dudariva-${Buffer.from(path.resolve(profile)).toString('hex')}`;
  }
  const plain = path.join(profile, 'instance.sock');
  if (Buffer.byteLength(plain) <= LONGEST_SOCKET_PATH || process.platform !== 'linux') return plain;
  // Longer than a socket's name may be: go through the open folder.
  return `/proc/self/fd/${openSync(profile, 'r')}/instance.sock`;
}

/** The server on the socket, or null when the name is taken, by a live copy or a dead one. */
function listen(socket: string, onLaunch: (launch: Launch) => void): Promise<Server | null> {
  const server = createServer((peer) => {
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
  });
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    );
    server.listen(socket, () => {
      server.unref();
      resolve(server);
    });
  });
}

/**
 * False when nobody listens. A copy too busy to answer still holds the profile. Without a launch it
 * only asks whether somebody is there.
 */
function handOver(socket: string, launch: Launch | null): Promise<boolean> {
  return new Promise((resolve) => {
    const peer = connect(socket, () =>
      launch ? peer.write(`${JSON.stringify(launch)}\n`) : peer.end(),
    );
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

/**
 * Removes the socket of a copy that was killed. Two copies may find it dead at once, so one at a time
 * looks again and clears it; otherwise the slower would remove the quicker one's new socket.
 */
async function clearStale(socket: string): Promise<void> {
  const clearing = `${socket}.clearing`;
  try {
    mkdirSync(clearing);
  } catch {
    const since = statSync(clearing, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
    if (Math.abs(Date.now() - since) > CLEARING_IS_OLD_MS) removeFolder(clearing);
    await new Promise((resolve) => setTimeout(resolve, 50));
    return;
  }
  try {
    if (!(await handOver(socket, null))) rmSync(socket, { force: true });
  } finally {
    removeFolder(clearing);
  }
}

function removeFolder(folder: string): void {
  try {
    rmdirSync(folder);
  } catch {
    // Another copy was quicker.
  }
}

function readLaunch(text: string): Launch | null {
  try {
    const launch: unknown = JSON.parse(text);
    if (typeof launch !== 'object' || launch === null) return null;
    const { arguments: given, folder } = launch as Partial<Launch>;
    if (!Array.isArray(given) || typeof folder !== 'string') return null;
    return { arguments: given.filter((word) => typeof word === 'string'), folder };
  } catch {
    return null;
  }
}
