/*
 * Wraps a Node HTTP server's start and end in promises, so that a service can await both.
 */
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { RunningService } from './service.ts';

/** Opens a server on this machine only; rejects with a sentence when the port is taken. */
export function listen(server: Server, port: number): Promise<RunningService> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      reject(
        error.code === 'EADDRINUSE'
          ? new Error(`Port ${port} is in use. Stop what uses it, or choose another with PORT.`)
          : error,
      );
    });
    server.listen(port, 'localhost', () => {
      // The port is read back from the server, since a `port` of 0 is replaced by one the system
      // chose.
      resolve({
        url: `http://localhost:${(server.address() as AddressInfo).port}`,
        close: () =>
          new Promise((closed) => {
            // The callback waits for open connections to end, so a kept-alive one would hold it
            // up; the next call cuts them.
            server.close(() => closed());
            server.closeAllConnections();
          }),
      });
    });
  });
}
