import { createServer, type Server } from 'node:net';

const ROWS = 16;

/**
 * The first of five ports in a row that nobody uses: other tests look for ports at the same moment,
 * those of another copy of the project too. The sixth is held until this process ends, and says that
 * the row is taken.
 */
export async function freePorts(from: number): Promise<number> {
  for (let port = from; port < from + 6 * ROWS; port += 6) {
    const claim = await open(port + 5);
    if (!claim) continue;
    const tries = await Promise.all([0, 1, 2, 3, 4].map((step) => open(port + step)));
    await Promise.all(tries.map((one) => one && new Promise((closed) => one.close(closed))));
    if (tries.every(Boolean)) return port;
    claim.close();
  }
  throw new Error(`All ports from ${from} to ${from + 6 * ROWS} are in use.`);
}

/** Null when somebody else has the port. */
function open(port: number): Promise<Server | null> {
  return new Promise((resolve) => {
    const server = createServer().unref();
    server.once('error', () => resolve(null));
    server.listen(port, 'localhost', () => resolve(server));
  });
}
