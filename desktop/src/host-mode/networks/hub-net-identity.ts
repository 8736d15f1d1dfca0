import type { NetworkInterfaceInfo } from 'node:os';
import { octets } from '../../instruments/ipv4.ts';
import { bareAddress, type InterfaceAddress } from './hub-addresses.ts';
import type { InterfaceTable } from './hub-advert.ts';
import type { CandidateInterface, NetworkIdentity } from './network-identity.ts';

/** What tells one network from another, out of the texts in which systems describe them. */

/** Loops, tunnels and links between two devices: no phone comes from there. */
const NO_NETWORK = /^(lo|utun|awdl|llw|anpi|ipsec|gif|stf|tun|tap|wg)/;

/** The interfaces on which phones could reach the boat's server. */
export const candidateInterfaces = (table: InterfaceTable): CandidateInterface[] =>
  Object.entries(table).flatMap(([name, rows = []]) => {
    const outside = NO_NETWORK.test(name) ? [] : rows.filter(({ internal }) => !internal);
    const hasIpv4 = outside.some(({ address }) => octets(address) !== null);
    return hasIpv4 ? [{ name, addresses: outside.map(interfaceAddress) }] : [];
  });

const interfaceAddress = (row: NetworkInterfaceInfo): InterfaceAddress => ({
  address: bareAddress(row.address),
  prefix: prefixOf(row),
});

/** How many bits of an address name its network. */
export function prefixOf({
  cidr,
  netmask,
}: Pick<NetworkInterfaceInfo, 'cidr' | 'netmask'>): number {
  const [, prefix] = /\/(\d+)$/.exec(cidr ?? '') ?? [];
  if (prefix !== undefined) return Number(prefix);
  const groups = netmask.includes(':')
    ? netmask.split(':').map((group) => Number.parseInt(group || '0', 16))
    : netmask.split('.').map(Number);
  return groups.reduce((bits, group) => bits + group.toString(2).replaceAll('0', '').length, 0);
}

/** In lower case with two digits each, joined by colons; null for an address that names no device. */
export function normalizeMac(text: string): string | null {
  const groups = text.trim().toLowerCase().split(/[:-]/);
  if (groups.length !== 6 || !groups.every((group) => /^[0-9a-f]{1,2}$/.test(group))) return null;
  const mac = groups.map((group) => group.padStart(2, '0')).join(':');
  return mac === '00:00:00:00:00:00' || mac === 'ff:ff:ff:ff:ff:ff' ? null : mac;
}

export const isIPv4Literal = (text: unknown): text is string =>
  typeof text === 'string' && octets(text) !== null && !/(^|\.)0\d/.test(text);

// macOS

/** The router that `route -n get -ifscope <name> default` tells of. */
export function parseRouteGet(output: string, name: string): string | null {
  const [, gateway] = /^\s*gateway:\s*(\S+)\s*$/m.exec(output) ?? [];
  const [, through] = /^\s*interface:\s*(\S+)\s*$/m.exec(output) ?? [];
  return through === name && isIPv4Literal(gateway) ? gateway : null;
}

/** The router's hardware address, as `arp -n <router>` tells it. */
export function parseArpN(output: string, router: string, name: string): string | null {
  for (const line of output.split('\n')) {
    const [, address, mac, on] = /^\S+ \(([^)]+)\) at (\S+) on (\S+)/.exec(line.trim()) ?? [];
    if (mac !== undefined && address === router && on === name) return normalizeMac(mac);
  }
  return null;
}

/** The kind of link and whether anybody can join it, from `ipconfig getsummary <name>`. */
export function parseGetSummary(output: string): Pick<NetworkIdentity, 'link' | 'open'> {
  const values = new Map(
    [...output.matchAll(/^ {2}(\S[^\n]*?) : ([^\n]*)$/gm)].map(([, key, value]) => [key, value]),
  );
  const type = values.get('InterfaceType')?.trim();
  if (type !== 'WiFi') return { link: type === 'Ethernet' ? 'ethernet' : 'other', open: null };
  const security = values.get('Security')?.trim() ?? '';
  if (/^(None|Open|OWE\w*)$/i.test(security)) return { link: 'wifi', open: true };
  const isClosed = /WPA|WEP|SAE|Personal|Enterprise|802\.?1X|EAP|PSK/i.test(security);
  return { link: 'wifi', open: isClosed ? false : null };
}

// Linux

const ROUTE_UP_AND_GATEWAY = 3;
const ATF_COM = 2;

const rowsOf = (table: string): string[][] =>
  table
    .split('\n')
    .slice(1)
    .map((line) => line.trim().split(/\s+/));

/** The default router of each interface, from /proc/net/route: the one with the lowest metric. */
export function parseProcRoute(table: string): Map<string, string> {
  const best = new Map<string, { router: string; metric: number }>();
  for (const fields of rowsOf(table)) {
    const [name, destination, gateway, flags, , , metricText, mask] = fields;
    if (name === undefined || mask !== '00000000' || destination !== '00000000') continue;
    const isRouted =
      (Number.parseInt(flags ?? '', 16) & ROUTE_UP_AND_GATEWAY) === ROUTE_UP_AND_GATEWAY;
    if (!isRouted || !/^[0-9a-f]{8}$/i.test(gateway ?? '')) continue;
    const router = [...Buffer.from(gateway!, 'hex')].reverse().join('.');
    const metric = Number(metricText);
    if (metric < (best.get(name)?.metric ?? Number.POSITIVE_INFINITY)) {
      best.set(name, { router, metric });
    }
  }
  return new Map([...best].map(([name, { router }]) => [name, router]));
}

/** The router's hardware address, from /proc/net/arp; null while the system hasn't heard it. */
export function parseProcArp(table: string, router: string, name: string): string | null {
  const entry = rowsOf(table).find((fields) => fields[0] === router && fields[5] === name);
  const [, , flags = '', mac = ''] = entry ?? [];
  return Number.parseInt(flags, 16) & ATF_COM ? normalizeMac(mac) : null;
}
