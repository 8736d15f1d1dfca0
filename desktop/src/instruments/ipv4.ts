import type { NetworkInterfaceInfo } from 'node:os';

/** The machine's network interfaces, as the system lists them. */
export type NetworkInterfaces = Readonly<
  Record<
    string,
    readonly Pick<NetworkInterfaceInfo, 'address' | 'netmask' | 'family' | 'internal'>[] | undefined
  >
>;

/** The four numbers of a dotted address, or null for any other text. */
export function octets(address: string): readonly number[] | null {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(address)) return null;
  const parts = address.split('.').map(Number);
  return parts.every((part) => part <= 255) ? parts : null;
}

export const isIpv4 = (entry: { family: string | number }): boolean =>
  entry.family === 'IPv4' || entry.family === 4;

export const isPrivateIpv4 = (address: string): boolean =>
  isWithin(address, '10.0.0.0', 8) ||
  isWithin(address, '172.16.0.0', 12) ||
  isWithin(address, '192.168.0.0', 16);
export const isLinkLocalIpv4 = (address: string): boolean => isWithin(address, '169.254.0.0', 16);
export const isLoopbackIpv4 = (address: string): boolean => isWithin(address, '127.0.0.0', 8);
/** Addresses that a provider shares among its customers; some boat routers hand them out. */
const isCgnatIpv4 = (address: string): boolean => isWithin(address, '100.64.0.0', 10);

/** Whether an address that a device announces may be dialled. */
export const dialableAnnounced = (address: string): boolean =>
  isLoopbackIpv4(address) ||
  isPrivateIpv4(address) ||
  isLinkLocalIpv4(address) ||
  isCgnatIpv4(address);

const ipv4Entries = (interfaces: NetworkInterfaces) =>
  Object.values(interfaces).flatMap((entries = []) => entries.filter(isIpv4));

export const ownAddresses = (interfaces: NetworkInterfaces): string[] =>
  ipv4Entries(interfaces).map(({ address }) => address);

/** Whether the address is reached without a router. */
export const onLocalLink = (address: string, interfaces: NetworkInterfaces): boolean =>
  isLoopbackIpv4(address) ||
  ipv4Entries(interfaces).some((entry) => {
    const [given, own, mask] = [address, entry.address, entry.netmask].map(bitsOf);
    return given != null && own != null && mask != null && (given & mask) === (own & mask);
  });

/** Addresses by their numbers, then every other text. */
export function compareHosts(a: string, b: string): number {
  const [left, right] = [bitsOf(a), bitsOf(b)];
  if (left !== null && right !== null) return left - right;
  if (left !== null || right !== null) return left !== null ? -1 : 1;
  return a < b ? -1 : Number(a > b);
}

const isWithin = (address: string, network: string, prefix: number): boolean => {
  const bits = bitsOf(address);
  return bits !== null && bits >>> (32 - prefix) === bitsOf(network)! >>> (32 - prefix);
};

const bitsOf = (address: string): number | null =>
  octets(address)?.reduce((bits, octet) => bits * 256 + octet, 0) ?? null;
