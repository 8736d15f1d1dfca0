import { BlockList, isIP, isIPv4 } from 'node:net';
import { octets } from '../../instruments/ipv4.ts';

/** An address of an interface, without a zone, and how many of its bits name the network. */
export interface InterfaceAddress {
  address: string;
  prefix: number;
}

const PRIVATE_IPV4 = subnets('ipv4', {
  '10.0.0.0': 8,
  '172.16.0.0': 12,
  '192.168.0.0': 16,
  '169.254.0.0': 16,
  '127.0.0.0': 8,
});
const PRIVATE_IPV6 = subnets('ipv6', { '::1': 128, 'fc00::': 7, 'fe80::': 10 });
const LOOPBACK_AND_LINK_IPV6 = subnets('ipv6', { '::1': 128, 'fe80::': 10 });

/** Whether the boat's server may listen there at all: never where the internet reaches. */
export function isServableAddress(address: string): boolean {
  if (address.includes('%')) return false;
  if (isIPv4(address)) return PRIVATE_IPV4.check(address, 'ipv4');
  return isIP(address) === 6 && PRIVATE_IPV6.check(address, 'ipv6');
}

/** Whether phones on a network can be told to come there. */
export const isNetworkAddress = (address: string): boolean =>
  isServableAddress(address) &&
  (isIPv4(address) ? !address.startsWith('127.') : !LOOPBACK_AND_LINK_IPV6.check(address, 'ipv6'));

/** "192.168.1.0/24"; null for what has no IPv4 network. */
export function ipv4Subnet(address: string, prefix: number): string | null {
  const parts = octets(address);
  if (!parts || !Number.isInteger(prefix) || prefix < 0 || prefix > 32) return null;
  const network = parts.map((part, at) => {
    const bits = Math.min(8, Math.max(0, prefix - at * 8));
    return part & (0xff00 >> bits);
  });
  return `${network.join('.')}/${prefix}`;
}

/** Whether a peer lies in the network of one of this computer's addresses. */
export function onSubnet(peer: string, served: InterfaceAddress): boolean {
  const [from, here] = [bareAddress(peer), bareAddress(served.address)];
  const family = isIP(here);
  const widest = family === 4 ? 32 : 128;
  if (family === 0 || isIP(from) !== family) return false;
  if (!Number.isInteger(served.prefix) || served.prefix < 0 || served.prefix > widest) return false;
  const type = family === 4 ? 'ipv4' : 'ipv6';
  return subnets(type, { [here]: served.prefix }).check(from, type);
}

/** Without a zone; an IPv4 address that travels as an IPv6 one is written as what it is. */
export const bareAddress = (address: string): string =>
  address.replace(/%.*$/, '').replace(/^::ffff:(?=\d+\.)/i, '');

/** Who an address stands for: a device can have as many IPv6 addresses as it likes. */
export const senderOf = (address: string): string =>
  isIP(bareAddress(address)) === 6 ? 'IPv6' : bareAddress(address);

function subnets(family: 'ipv4' | 'ipv6', nets: Readonly<Record<string, number>>): BlockList {
  const list = new BlockList();
  for (const [net, prefix] of Object.entries(nets)) list.addSubnet(net, prefix, family);
  return list;
}
