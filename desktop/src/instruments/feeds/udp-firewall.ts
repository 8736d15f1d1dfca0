import type {
  FeedSilence,
  FirewallNetwork,
} from '../../../../src/instruments/feeds/feed-records.ts';
import type { FirewallReader } from './nmea-udp.ts';

/** How the firewall of Windows treats what comes in for one program. */
export interface FirewallStatus {
  /** The kinds of network that the machine is on now. */
  currentProfiles: readonly FirewallNetwork[];
  enabledOn: readonly FirewallNetwork[];
  inboundDefaultBlock: readonly FirewallNetwork[];
  localPolicy: 'ok' | 'group-policy' | 'inbound-blocked';
  block: readonly FirewallRule[];
  allow: readonly FirewallRule[];
}

export interface FirewallRule {
  name: string;
  profiles: readonly FirewallNetwork[];
  tcp: boolean;
  udp: boolean;
  /** Ports and ranges, parted by commas. */
  localPorts: string;
  localSubnetOnly: boolean;
}

/** Reads the firewall afresh for each question; a failure is an answer, too. */
export const udpFirewallReader =
  (readStatus: () => Promise<FirewallStatus>): FirewallReader =>
  async (port) => {
    try {
      return udpFirewallSilence(await readStatus(), port);
    } catch {
      return { kind: 'firewallUnread' };
    }
  };

/** Why the firewall keeps a UDP port quiet; null when it doesn't. */
export function udpFirewallSilence(status: FirewallStatus, port: number): FeedSilence | null {
  const covering = (rules: readonly FirewallRule[], network: FirewallNetwork) =>
    rules.some(
      ({ udp, localPorts, profiles }) =>
        udp && portCovered(localPorts, port) && profiles.includes(network),
    );
  const active = status.currentProfiles.filter((network) => status.enabledOn.includes(network));
  if (active.length === 0) return null;
  if (status.localPolicy === 'group-policy') return { kind: 'firewallManaged' };
  if (status.localPolicy === 'inbound-blocked') return { kind: 'firewallBlocksAll' };

  const blocked = active.filter((network) => covering(status.block, network));
  if (blocked.length > 0) return { kind: 'firewallBlocks', networks: blocked };
  const notAllowed = active.filter(
    (network) => !covering(status.allow, network) && status.inboundDefaultBlock.includes(network),
  );
  return notAllowed.length > 0 ? { kind: 'firewallNoRule', networks: notAllowed } : null;
}

/** Whether a rule's list of ports holds this one. */
export const portCovered = (localPorts: string, port: number): boolean =>
  localPorts.split(',').some((part) => {
    const ports = part.trim();
    if (ports === '*' || /^any$/i.test(ports)) return true;
    const [, first, last = first] = /^(\d{1,5})(?:-(\d{1,5}))?$/.exec(ports) ?? [];
    return first !== undefined && Number(first) <= port && port <= Number(last);
  });
