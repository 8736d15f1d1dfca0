import {
  type FirewallRule,
  type FirewallStatus,
  portCovered,
} from '../../instruments/feeds/udp-firewall.ts';

export type FirewallVerdict =
  'off' | 'managed' | 'all-inbound-blocked' | 'blocked' | 'allowed' | 'needs-rule';

/** Whether phones can reach a port of this application through the firewall of Windows. */
export function firewallVerdict(
  status: FirewallStatus,
  port: number,
  protocol: 'tcp' | 'udp' = 'tcp',
): FirewallVerdict {
  const active = status.currentProfiles.filter((profile) => status.enabledOn.includes(profile));
  if (active.length === 0) return 'off';
  if (status.localPolicy === 'group-policy') return 'managed';
  if (status.localPolicy === 'inbound-blocked') return 'all-inbound-blocked';
  const covers = (rule: FirewallRule) => rule[protocol] && portCovered(rule.localPorts, port);
  const isNamed = (rules: readonly FirewallRule[], profile: (typeof active)[number]) =>
    rules.some((rule) => covers(rule) && rule.profiles.includes(profile));
  if (active.some((profile) => isNamed(status.block, profile))) return 'blocked';
  return active.every((profile) => isNamed(status.allow, profile)) ? 'allowed' : 'needs-rule';
}
