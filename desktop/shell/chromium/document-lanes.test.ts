import { request } from 'node:http';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { DocumentLanes } from './document-lanes.ts';
import { PAGE_HOST, PAGE_ORIGIN } from './origin.ts';
import { LANE_PATH } from './page/names.ts';
import { PageServer } from './page-server.ts';

const server = new PageServer();
const lanes = new DocumentLanes(server);
let port: number;

beforeAll(async () => {
  server.serve = ({ address }) => ({ status: 200, body: address });
  port = await server.open();
});
afterAll(() => {
  lanes.close();
  server.close();
});

const get = (host: string) =>
  new Promise((resolve) => {
    request({ port, path: '/x', headers: { host } }, (answer) => {
      let text = '';
      answer.on('data', (piece) => {
        text += piece;
      });
      answer.on('end', () => resolve([answer.statusCode, text]));
    }).end();
  });

/** What a program on this machine gets that says `hello` and then asks. */
const ask = (hello: string, headers = { host: PAGE_HOST, origin: PAGE_ORIGIN }) =>
  new Promise((resolve) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}${LANE_PATH}`, { headers });
    socket.on('open', () => {
      socket.send(hello);
      socket.send('[0,["request",1,"who",[]]]');
    });
    socket.on('message', (data) => {
      resolve(JSON.parse(String(data)));
      socket.close();
    });
    socket.on('error', () => resolve('refused'));
    socket.on('close', () => resolve('closed'));
  });

it('answers requests for its own name only', async () => {
  expect(await get(PAGE_HOST)).toEqual([200, 'app://dudariva/x']);
  expect(await get(`127.0.0.1:${port}`)).toEqual([421, '']);
  expect(await get('rebound.example.org')).toEqual([421, '']);
});

it('speaks with the document that told its secret, once, and with nobody else', async () => {
  const owner = { request: async (channel: string) => channel, notice: () => {} };
  lanes.expect('told', owner);
  expect(await ask('told', { host: PAGE_HOST, origin: 'https://example.org' })).toBe('refused');
  expect(await ask('told', { host: `127.0.0.1:${port}`, origin: PAGE_ORIGIN })).toBe('refused');
  expect(await ask('told')).toEqual([0, ['answer', 1, 'who']]);
  const guess = ask('told');
  // The secret may come after the connection, by its other way.
  const early = ask('later');
  setTimeout(() => lanes.expect('later', owner), 50);
  expect(await early).toEqual([0, ['answer', 1, 'who']]);
  lanes.close();
  expect(await guess).toBe('closed');
});
