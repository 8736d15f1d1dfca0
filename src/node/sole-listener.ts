import { createHash } from 'node:crypto';
import { lstatSync, openSync, rmSync, symlinkSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import path from 'node:path';

const CLEARING_IS_OLD_MS = 10_000;
const LONGEST_SOCKET_PATH = 100;

/**
 * The server on a socket that one process at a time can have, or null while another one has it. Who
 * answers decides: a process id in a file may belong to another program after a power cut, a socket
 * nobody listens on can't be mistaken.
 */
export async function listenAlone(socket: string): Promise<Server | null> {
  for (;;) {
    const server = await listen(socket);
    if (server) return server;
    if (await answers(socket)) return null;
    await clearKilled(socket);
  }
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

function answers(socket: string): Promise<boolean> {
  return new Promise((resolve) => {
    const peer = connect(socket, () => {
      peer.destroy();
      resolve(true);
    });
    peer.on('error', (error: NodeJS.ErrnoException) =>
      resolve(error.code !== 'ECONNREFUSED' && error.code !== 'ENOENT'),
    );
  });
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
    if (!(await answers(socket))) rmSync(socket, { force: true });
  } finally {
    rmSync(mark, { force: true });
  }
}
