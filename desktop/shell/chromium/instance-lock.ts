import { mkdirSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import type { Server, Socket } from 'node:net';
import { hostname } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import * as v from 'valibot';
import { eachOfList, readerOf, record } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import { claimSocket, socketIn } from '../../../src/node/sole-listener.ts';
import type { SilentCopy } from '../shell.ts';

const launch = record({
  arguments: v.pipe(eachOfList(v.string()), v.readonly()),
  folder: v.string(),
});
/** Arguments and folder of a launch, as one copy hands them to another. */
export type Launch = v.InferOutput<typeof launch>;

const readLaunch = readerOf(launch);

export type LockAnswer =
  | { kind: 'taken'; lock: InstanceLock }
  /** Another copy has the profile, and this launch's arguments. */
  | { kind: 'handed-over' }
  | { kind: 'silent'; copy: SilentCopy };

const MAX_LAUNCH_BYTES = 1024 * 1024;
/** How long a copy that hands something over may take. */
const LAUNCH_WAIT_MS = 5_000;
const LOCK_FILE = 'SingletonLock';
const LONGEST_END_MS = 15_000;

/** One copy for each profile folder: the one that answers the socket in it. */
export class InstanceLock {
  readonly #server: Server;
  readonly #marker: string;

  private constructor(server: Server, marker: string) {
    this.#server = server;
    this.#marker = marker;
  }

  static async take(
    profile: string,
    launch: Launch,
    onLaunch: (launch: Launch) => void,
    answerWaitMs = LAUNCH_WAIT_MS,
  ): Promise<LockAnswer> {
    mkdirSync(profile, { recursive: true });
    const socket = socketIn(profile, 'instance.sock');
    const marker = path.join(profile, LOCK_FILE);
    for (;;) {
      const claim = await claimSocket(socket);
      if (claim.kind === 'alone') {
        const { server } = claim;
        server.on('connection', (peer) => greet(peer, onLaunch)).unref();
        rmSync(marker, { force: true });
        if (process.platform !== 'win32') symlinkSync(`${hostname()}-${process.pid}`, marker);
        return { kind: 'taken', lock: new InstanceLock(server, marker) };
      }
      const pid = holderIn(marker);
      if (claim.kind === 'closed')
        return { kind: 'silent', copy: { pid, settles: new Promise(() => {}) } };
      const settles = handOver(claim.peer, launch);
      const answer = await Promise.race([settles, sleep(answerWaitMs)]);
      if (answer === 'taken') return { kind: 'handed-over' };
      if (answer === undefined) return { kind: 'silent', copy: { pid, settles } };
    }
  }

  release(): void {
    this.#server.close();
    rmSync(this.#marker, { force: true });
  }
}

/**
 * A copy that ends hears no launches any more, but still works in the profile: on the copy of the
 * database, on an update. Waits for its end; false when that takes too long.
 */
export async function haveProfileAlone(
  profile: string,
  longestMs = LONGEST_END_MS,
): Promise<boolean> {
  const late = sleep(longestMs, 'late', { ref: false });
  for (;;) {
    const claim = await claimSocket(socketIn(profile, 'work.sock'));
    if (claim.kind === 'alone') {
      const { server } = claim;
      server.on('connection', (peer) => peer.on('error', () => peer.destroy()).unref()).unref();
      process.once('exit', () => server.close());
      return true;
    }
    if (claim.kind === 'closed') return false;
    const { peer } = claim;
    const ended = new Promise((resolve) => peer.once('close', resolve).resume());
    const outcome = await Promise.race([ended, late]);
    peer.destroy();
    if (outcome === 'late') return false;
  }
}

/** Hears the launches of later copies. */
function greet(peer: Socket, onLaunch: (launch: Launch) => void): void {
  let text = '';
  peer.setEncoding('utf8');
  peer.setTimeout(LAUNCH_WAIT_MS, () => peer.destroy());
  peer.on('error', () => peer.destroy());
  peer.on('data', (piece) => {
    text += piece;
    if (text.length > MAX_LAUNCH_BYTES) return peer.destroy();
    if (!text.endsWith('\n')) return;
    peer.end('taken\n');
    const given = readLaunch(parseJson(text));
    if (given) onLaunch(given);
  });
}

/** "gone" when the other copy has ended before it took the arguments. */
function handOver(peer: Socket, launch: Launch): Promise<'taken' | 'gone'> {
  return new Promise((resolve) => {
    peer.on('data', () => resolve('taken'));
    peer.on('close', () => resolve('gone'));
    peer.write(`${JSON.stringify(launch)}\n`);
  });
}

/** The copy that a marker names, when it is one of this machine's that can be alive. */
function holderIn(marker: string): number | null {
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(marker)) ?? [];
    return host === hostname() && Number(pid) > 1 ? Number(pid) : null;
  } catch {
    return null;
  }
}
