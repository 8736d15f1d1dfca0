/*
 * Checks which address `wantedAddress` builds from a proxy target and a request head, and which
 * heads give null.
 */
import { expect, it } from 'vitest';
import { wantedAddress } from './socket-gate.ts';

const head = (first: string, ...more: string[]) =>
  [first, 'Host: x', 'Upgrade: websocket', ...more, '', ''].join('\r\n');

// In "me:a:b" the name ends at the first colon; the password "a:b" keeps its own, encoded as
// "a%3Ab".
it.each([
  {
    head: head('GET /signalk/v1/stream?a=1 HTTP/1.1'),
    address: 'ws://boat:3000/signalk/v1/stream?a=1',
  },
  {
    head: head('GET / HTTP/1.1', `Authorization: Basic ${btoa('me:a:b')}`),
    address: 'ws://me:a%3Ab@boat:3000/',
  },
  { head: head('POST / HTTP/1.1'), address: null },
  { head: 'GET / HTTP/1.1\r\nHost: x\r\n\r\n', address: null },
  { head: '\x16\x03\x01', address: null },
])('$address', ({ head, address }) => {
  expect(wantedAddress('boat:3000', head)).toBe(address);
});
