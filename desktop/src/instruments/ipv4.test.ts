import { expect, it } from 'vitest';
import {
  compareHosts,
  dialableAnnounced,
  isLinkLocalIpv4,
  isPrivateIpv4,
  octets,
  onLocalLink,
  ownAddresses,
} from './ipv4.ts';

it('reads dotted addresses only', () => {
  expect(octets('010.0.0.1')).toEqual([10, 0, 0, 1]);
  for (const text of ['192.168.1', '192.168.1.1.1', '192.168.01.1000', '256.1.1.1', 'boat', '::1'])
    expect(octets(text)).toBeNull();
});

it.each([
  ['172.15.255.255', false, false],
  ['172.16.0.0', true, true],
  ['172.31.255.255', true, true],
  ['172.32.0.0', false, false],
  ['192.168.0.1', true, true],
  ['100.64.0.1', false, true],
  ['100.128.0.1', false, false],
  ['169.254.3.4', false, true],
  ['127.0.0.2', false, true],
  ['boat.local', false, false],
])('%s: private %s, dialled when announced %s', (address, isPrivate, dialled) => {
  expect([isPrivateIpv4(address), dialableAnnounced(address)]).toEqual([isPrivate, dialled]);
  expect(isLinkLocalIpv4(address)).toBe(address.startsWith('169.254'));
});

it('knows what is on a network of this machine', () => {
  const interfaces = {
    lo: [{ address: '127.0.0.1', netmask: '255.0.0.0', family: 'IPv4' as const, internal: true }],
    wlan: [
      { address: 'fe80::1', netmask: 'ffff::', family: 'IPv6' as const, internal: false },
      {
        address: '192.168.1.7',
        netmask: '255.255.254.0',
        family: 'IPv4' as const,
        internal: false,
      },
    ],
  };
  expect(ownAddresses(interfaces)).toEqual(['127.0.0.1', '192.168.1.7']);
  expect(onLocalLink('192.168.0.9', interfaces)).toBe(true);
  expect(onLocalLink('192.168.2.9', interfaces)).toBe(false);
  expect(onLocalLink('fe80::1', interfaces)).toBe(false);
  expect(onLocalLink('127.0.0.5', {})).toBe(true);
});

it('sorts addresses by their numbers, before names', () => {
  const hosts = ['boat', '192.168.1.10', 'anchor', '192.168.1.2'];
  expect(hosts.sort(compareHosts)).toEqual(['192.168.1.2', '192.168.1.10', 'anchor', 'boat']);
});
