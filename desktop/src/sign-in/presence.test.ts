/*
 * Runs Presence against real local ports and a real marker file in a temporary folder, and asks it
 * over HTTP as a browser would. The first test follows one user's choice through allowing, a
 * restart and taking it back, so its steps build on each other. The second has the port occupied
 * beforehand.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { StateFile } from '../profile/state-file.ts';
import { Presence } from './presence.ts';

const SITE = 'https://site.test';
const folder = mkdtempSync(join(tmpdir(), 'presence-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** A port that nothing listens on. */
async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

interface Answer {
  status?: number;
  body: string;
  headers: Record<string, unknown>;
}
/**
 * A refused connection resolves to null, so a test can tell "nobody listens" from a 404. Without a
 * shared agent each request opens its own connection, and none is left over from a server that has
 * stopped.
 */
const ask = (port: number, method: string, path: string, origin?: string): Promise<Answer | null> =>
  new Promise((resolve) => {
    const headers = origin === undefined ? {} : { origin };
    request({ port, host: '127.0.0.1', method, path, headers, agent: false }, (answer) => {
      let body = '';
      answer.on('data', (piece) => (body += piece));
      answer.on('end', () => resolve({ status: answer.statusCode, body, headers: answer.headers }));
    })
      .on('error', () => resolve(null))
      .end();
  });

it('answers the maker’s site, and nobody else, while the user allows it', async () => {
  const port = await freePort();
  const marker = join(folder, 'presence-allowed');
  // Each call stands for a new launch: nothing but the marker file carries over.
  const made = () => new Presence(new StateFile(marker), '1.2.3', [SITE], port);
  const presence = made();
  await presence.restore();
  expect(await ask(port, 'GET', '/presence', SITE)).toBeNull();
  await presence.toggle();

  const body = '{"app":"dudariva","version":"1.2.3"}';
  // The path is compared without its query, so "?x=1" passes, while a trailing slash on the path
  // or the origin makes it another one. Refusals look alike: 404 and no body.
  for (const [method, path, origin, status, text] of [
    ['GET', '/presence?x=1', SITE, 200, body],
    ['HEAD', '/presence', SITE, 200, ''],
    ['OPTIONS', '/presence', SITE, 204, ''],
    ['POST', '/presence', SITE, 404, ''],
    ['GET', '/presence/', SITE, 404, ''],
    ['GET', '/presence', `${SITE}/`, 404, ''],
    ['GET', '/presence', 'https://other.test', 404, ''],
    ['GET', '/presence', undefined, 404, ''],
  ] as const)
    expect(await ask(port, method, path, origin)).toMatchObject({ status, body: text });
  expect((await ask(port, 'OPTIONS', '/presence', SITE))?.headers).toMatchObject({
    'access-control-allow-origin': SITE,
    'access-control-allow-private-network': 'true',
  });

  // Stopping closes the server but leaves the marker, which is how the next instance knows that it
  // is allowed.
  presence.stop();
  const next = made();
  await next.restore();
  expect(next.allowed).toBe(true);
  // Twice before the first has taken effect: it ends as the last one wanted it.
  await Promise.all([next.toggle(), next.toggle(), next.toggle()]);
  // Each toggle flips the choice at once, before it waits for the file: true becomes false, true,
  // false. The marker and the server have to end up in line with that last value.
  expect([next.allowed, existsSync(marker)]).toEqual([false, false]);
  expect(await ask(port, 'GET', '/presence', SITE)).toBeNull();
});

it('does without the port when another program has it', async () => {
  const other = createServer((_, answer) => answer.end('other'));
  await new Promise<void>((resolve) => other.listen(0, '127.0.0.1', resolve));
  const { port } = other.address() as AddressInfo;
  const presence = new Presence(new StateFile(join(folder, 'other')), '1', [SITE], port);
  await presence.toggle();
  // The failed start is swallowed: the user's choice stands although no server runs.
  expect(presence.allowed).toBe(true);
  presence.stop();
  other.close();
});
