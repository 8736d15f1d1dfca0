import type { DiscoveryCandidate } from '../../../../src/instruments/feeds/feed-records.ts';
import {
  compareHosts,
  isIpv4,
  isLinkLocalIpv4,
  isPrivateIpv4,
  type NetworkInterfaces,
  octets,
} from '../ipv4.ts';

/** The ports of common NMEA gateways, and of a Signal K server's NMEA 0183 output. */
export const DISCOVERY_PORTS = [1456, 2000, 10_110, 39_150];

const LOOPBACK = '127.0.0.1';

/** Tunnels, point-to-point links and the bridges of containers: no instrument is there. */
const NOT_THIS_NETWORK = /^(utun|tun|tap|wg|ppp|ipsec|zt|docker|veth)/i;

export interface SearchedNetwork {
  interfaceName: string;
  cidr: string;
  /** This machine's address on it. */
  self: string;
}

/** The boat's networks, 254 hosts of each: a larger one would take too long. */
export function searchedNetworks(interfaces: NetworkInterfaces): SearchedNetwork[] {
  const networks = new Map<string, SearchedNetwork>();
  for (const interfaceName of Object.keys(interfaces).sort()) {
    if (NOT_THIS_NETWORK.test(interfaceName)) continue;
    for (const entry of interfaces[interfaceName] ?? []) {
      const self = entry.address;
      if (entry.internal || !isIpv4(entry) || !(isPrivateIpv4(self) || isLinkLocalIpv4(self)))
        continue;
      const cidr = `${networkPart(self)}.0/24`;
      if (!networks.has(cidr)) networks.set(cidr, { interfaceName, cidr, self });
    }
  }
  return [...networks.values()].sort((a, b) => compareHosts(a.self, b.self));
}

/** A host and port to dial. */
export interface SearchTarget {
  host: string;
  port: number;
  found: 'port' | 'announced';
  announcedAs: string | null;
}

/**
 * This machine first, then the networks in turn, each from its first host to its last: when the time
 * runs out, no network was left aside.
 */
export function sweepTargets(
  networks: readonly SearchedNetwork[],
  ports: readonly number[],
): SearchTarget[] {
  const hosts = Array.from({ length: 254 }, (_, index) =>
    networks
      .map(({ self }) => ({ self, host: `${networkPart(self)}.${index + 1}` }))
      .flatMap(({ self, host }) => (host === self ? [] : host)),
  ).flat();
  return [LOOPBACK, ...hosts].flatMap((host) =>
    ports.map((port) => ({ host, port, found: 'port' as const, announcedAs: null })),
  );
}

export const compareCandidates = (a: DiscoveryCandidate, b: DiscoveryCandidate): number =>
  compareHosts(a.host, b.host) || a.port - b.port || (a.kind < b.kind ? -1 : 1);

const networkPart = (address: string): string => octets(address)?.slice(0, 3).join('.') ?? '';
