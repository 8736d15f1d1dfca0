import { expect, it } from 'vitest';
import {
  hostClass,
  type PermissionAnswer,
  queryLocalNetworkPermission,
  signalKReach,
} from './reach.ts';

it.each([
  ['loopback', ['localhost', 'a.localhost', '127.9.9.9', '[::1]']],
  ['local', ['Boat.local', '10.0.0.1', '172.16.0.1', '172.31.0.1', '192.168.0.1', '169.254.1.1']],
  ['local', ['100.64.0.1', '100.127.0.1', '[fd12::1]', '[fe80::1]', '[febf::1]']],
  ['other', ['boat', 'boat.lan', '172.32.0.1', '100.128.0.1', '8.8.8.8', '[2001:db8::1]', '[::2]']],
])('is %s: %s', (expected, hosts) => {
  expect(hosts.map(hostClass)).toEqual(hosts.map(() => expected));
});

it.each([
  { host: 'boat.local', secure: true, permission: true, reach: 'permission' },
  { host: 'boat', secure: true, permission: true, reach: 'refused' },
  { host: 'boat.local', secure: true, permission: false, reach: 'refused' },
  { host: 'boat', secure: false, permission: false, reach: 'direct' },
  { host: 'boat', secure: true, permission: false, hostGates: true, reach: 'direct' },
])('$host is $reach', ({ host, secure, permission, hostGates = false, reach }) => {
  const page = { secure, hostGates, localNetworkPermission: permission };
  expect(signalKReach({ host, port: 3000 }, page)).toBe(reach);
});

it.each<{ reached: 'local' | 'loopback'; known: Record<string, PermissionAnswer>; answer: string }>(
  [
    { reached: 'local', known: { 'local-network': 'prompt' }, answer: 'prompt' },
    { reached: 'local', known: { 'local-network-access': 'denied' }, answer: 'denied' },
    { reached: 'loopback', known: { 'loopback-network': 'granted' }, answer: 'granted' },
    { reached: 'loopback', known: { 'local-network': 'granted' }, answer: 'unsupported' },
  ],
)('a browser that knows $known answers $answer for $reached', async (row) => {
  const known = new Map(Object.entries(row.known));
  const ask = async (name: string) => known.get(name) ?? 'unsupported';
  expect(await queryLocalNetworkPermission(row.reached, ask)).toBe(row.answer);
});
