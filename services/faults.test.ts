/*
 * Puts `Faults` in front of a real server on a free local port and drives it through `fetch`,
 * orders included. What `handle` leaves alone gets the ten bytes `0123456789`, which show what a
 * fault has changed. One `Faults` serves all tests, so waiting faults are cleared before each;
 * `tags` is not emptied, and only the last test fills it.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { Faults } from './faults.ts';

const SITE = 'http://localhost:4180';
const tags: string[] = [];
const faults = new Faults({
  pageOrigins: [SITE],
  orders: {
    'build-tag': ({ tag }) => {
      if (typeof tag !== 'string') throw new RangeError('"tag" must be a text');
      tags.push(tag);
    },
  },
});
let server: Server;
let url: string;

beforeAll(async () => {
  server = createServer(async (req, res) => {
    // A cut without a status also answers false here; this `end` is then the wrapped one that
    // breaks off.
    if (!(await faults.handle(req, res))) res.end('0123456789');
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});
beforeEach(() => faults.clear());

const order = (name: string, body: unknown, headers: Record<string, string> = {}) =>
  fetch(`${url}/__control/${name}`, { method: 'POST', headers, body: JSON.stringify(body) });

it('answers the ordered number of matching requests with the ordered status', async () => {
  const headers = { 'retry-after': '7' };
  await order('fault', { path: '/tiles/*/14/', status: 429, headers, times: 2 });
  const statuses = [];
  for (const path of ['/tiles/a/14/1', '/other', '/tiles/a/13/1', '/tiles/b/14/2', '/tiles/b/14/2'])
    statuses.push((await fetch(url + path)).status);
  // The pattern fits requests one, four and five. Those that don't fit use up nothing, so the
  // fourth takes the second strike and the fifth passes.
  expect(statuses).toEqual([429, 200, 200, 429, 200]);

  await order('fault', { path: '/', status: 503, headers });
  expect((await fetch(url)).headers.get('retry-after')).toBe('7');
  // The fault before had no `times` and was spent by one request, so only this one is left to
  // clear.
  await order('fault', { path: '/', status: 503 });
  await order('clear', {});
  expect((await fetch(url)).status).toBe(200);
});

it('cuts an answer short, so that the reader notices', async () => {
  await order('fault', { path: '/', cutAfterBytes: 4 });
  const cut = await fetch(url);
  expect(cut.headers.get('content-length')).toBe('10');
  let got = '';
  const read = async () => {
    for await (const part of cut.body!) got += Buffer.from(part).toString();
  };
  // The headers came whole and promised ten bytes, so `fetch` succeeded; it is reading the body
  // that fails.
  await expect(read()).rejects.toThrow();
  expect(got).toBe('0123');
  await order('fault', { path: '/', cutAfterBytes: 0 });
  await expect(fetch(url)).rejects.toThrow();
  // More than the body holds, so the answer ends in the usual way.
  await order('fault', { path: '/', cutAfterBytes: 10_000 });
  expect(await (await fetch(url)).text()).toBe('0123456789');
});

it('takes the orders of a service, and none from a foreign page', async () => {
  expect((await order('build-tag', { tag: 'b2' }, { origin: SITE })).status).toBe(200);
  expect((await order('build-tag', { tag: 'b3' }, { origin: 'https://evil.example' })).status).toBe(
    403,
  );
  // Browsers send the text `null` for a page whose origin is opaque; the list doesn't hold it.
  expect((await order('build-tag', { tag: 'b3' }, { origin: 'null' })).status).toBe(403);
  expect(tags).toEqual(['b2']);
  expect((await order('build-tag', {})).status).toBe(400);
  expect((await order('unheard-of', {})).status).toBe(404);
  expect((await order('fault', { path: '/', status: 'high' })).status).toBe(400);
});
