import { createHash } from 'node:crypto';
import { lstatSync, openSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import path from 'node:path';

const CLEARING_IS_OLD_MS = 10_000;
const LONGEST_SOCKET_PATH = 100;
const NOBODY = ['ECONNREFUSED', 'ENOENT'];

/** What came of asking for a socket that one process at a time can have. */
export type Claim =
  | { kind: 'alone'; server: Server }
  /** Another process listens there; this is the connection to it. */
  | { kind: 'taken'; peer: Socket }
  /** Another process seems to have it, but can't be asked: it is another user's, or stuck. */
  | { kind: 'closed' };

/**
 * Listens on a socket unless another process does. Who answers decides: a process id in a file may
 * belong to another program after a power cut, a socket nobody listens on can't be mistaken.
 */
export async function claimSocket(socket: string): Promise<Claim> {
  for (;;) {
    const server = await listen(socket);
    if (server) return { kind: 'alone', server };
    const other = await call(socket);
    if (other === 'closed') return { kind: 'closed' };
    if (other) return { kind: 'taken', peer: other };
    await clearKilled(socket);
  }
}

/** The server on such a socket, or null while another process has it. */
export async function listenAlone(socket: string): Promise<Server | null> {
  const claim = await claimSocket(socket);
  if (claim.kind === 'alone') return claim.server;
  if (claim.kind === 'closed')
    throw new Error(`${socket} belongs to a process that can't be asked, perhaps another user's.`);
  claim.peer.destroy();
  return null;
}

/** The address of a socket in a folder, however long the folder's name is. */
export function socketIn(folder: string, name: string): string {
  const plain = path.join(folder, name);
  if (process.platform === 'win32') {
    const place = createHash('sha256').update(path.resolve(plain)).digest('hex');
    return `\\\\.\\pipe\\dudariva-${place}`;
  }
  if (Buffer.byteLength(plain) <= LONGEST_SOCKET_PATH || process.platform !== 'linux') return plain;
  // Longer than a socket's name may be: go through the open folder.
  return `/proc/self/fd/${openSync(folder, 'r')}/${name}`;
}

function listen(socket: string): Promise<Server | null> {
  const server = createServer();
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    );
    server.listen(socket, () => resolve(server));
  });
}

/** The connection to whoever listens, or null when nobody does. */
function call(socket: string): Promise<Socket | 'closed' | null> {
  return new Promise((resolve) => {
    const peer = connect(socket, () => resolve(peer));
    peer.on('error', ({ code = '' }: NodeJS.ErrnoException) =>
      resolve(NOBODY.includes(code) || !mayBeListenedOn(socket) ? null : 'closed'),
    );
  });
}

/** A socket that may not be connected to can be a dead one all the same: the system knows. */
function mayBeListenedOn(socket: string): boolean {
  if (process.platform !== 'linux') return true;
  // The open folder, through which a long name goes, has another number in every process.
  const asBound = (name: string) => name.replace(/^\/proc\/self\/fd\/\d+\//, '…/');
  try {
    return readFileSync('/proc/net/unix', 'utf8')
      .split('\n')
      .some((line) => asBound(line.replace(/^(\S+\s+){7}/, '')) === asBound(socket));
  } catch {
    return true;
  }
}

/**
 * Removes the socket of a process that was killed. Several may find it dead at once, so one at a time
 * looks again and clears it; otherwise the slower would remove the quicker one's new socket. The mark
 * of the one who does is a link, which takes no room on a full disk.
 */
async function clearKilled(socket: string): Promise<void> {
  const mark = `${socket}.clearing`;
  try {
    symlinkSync('me', mark);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') {
      const since = lstatSync(mark, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
      if (Math.abs(Date.now() - since) > CLEARING_IS_OLD_MS) rmSync(mark, { force: true });
      await new Promise((resolve) => setTimeout(resolve, 50));
      return;
    }
  }
  try {
    const other = await call(socket);
    if (other === null) rmSync(socket, { force: true });
    else if (other !== 'closed') other.destroy();
  } finally {
    rmSync(mark, { force: true });
  }
}
