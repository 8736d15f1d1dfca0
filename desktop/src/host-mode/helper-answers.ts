import type { FirewallNetwork } from '../../../src/instruments/feeds/feed-records.ts';
import {
  asRecord,
  type Fields,
  isFiniteNumber,
  isRecord,
  oneOf,
  textOrNull,
} from '../../../src/lib/unknown-values.ts';
import type { FirewallRule, FirewallStatus } from '../instruments/feeds/udp-firewall.ts';
import type { InterfaceAddress } from './hub-addresses.ts';
import { LINK_KINDS, type LinkKind } from './network-identity.ts';

/** How the answers of the companion program of Windows are read. Null for one that is not whole. */

const PROFILES = ['domain', 'private', 'public'] as const satisfies readonly FirewallNetwork[];
const LOCAL_POLICIES = ['ok', 'group-policy', 'inbound-blocked'] as const;
const NEIGHBOUR_STATES = [
  'reachable',
  'stale',
  'delay',
  'probe',
  'permanent',
  'incomplete',
  'unreachable',
] as const;
const MAC = /^[0-9a-f]{2}(:[0-9a-f]{2}){5}$/;

export interface HubHelperHello {
  protocol: number;
  version: string;
  admin: boolean;
}

export interface HubHelperInterface {
  index: number;
  name: string;
  link: LinkKind;
  addresses: readonly InterfaceAddress[];
  gateway: string | null;
  gatewayMac: string | null;
  gatewayState: (typeof NEIGHBOUR_STATES)[number] | null;
  ssid: string | null;
  open: boolean | null;
}

type Failed = { outcome: 'failed'; exitCode?: number; status?: number };

export type RuleOutcome = { outcome: 'added' } | { outcome: 'cancelled' } | Failed;

export type RemovalOutcome = { after: FirewallStatus | null } & (
  | { outcome: 'removed'; rule: string }
  | { outcome: 'cancelled' }
  | { outcome: 'nothing-to-remove' }
  | { outcome: 'unsupported'; reason: string; rules: readonly string[] }
  | Failed
);

export function readHello({ protocol, version, admin }: Fields): HubHelperHello | null {
  return isFiniteNumber(protocol) && typeof version === 'string' && typeof admin === 'boolean'
    ? { protocol, version, admin }
    : null;
}

export const readAdvertised = ({ interfaces }: Fields): { interfaces: number } | null =>
  isFiniteNumber(interfaces) ? { interfaces } : null;

export function readFirewallStatus(answer: Fields): FirewallStatus | null {
  const currentProfiles = profiles(answer.currentProfiles);
  const enabledOn = profiles(answer.enabledOn);
  const inboundDefaultBlock = profiles(answer.inboundDefaultBlock);
  const localPolicy = oneOf(LOCAL_POLICIES, answer.localPolicy);
  const block = everyOne(answer.block, readRule);
  const allow = everyOne(answer.allow, readRule);
  if (!currentProfiles || !enabledOn || !inboundDefaultBlock || !localPolicy) return null;
  if (!block || !allow) return null;
  return { currentProfiles, enabledOn, inboundDefaultBlock, localPolicy, block, allow };
}

export function readOutcome(answer: Fields): RuleOutcome | null {
  const outcome = oneOf(['added', 'cancelled', 'failed'], answer.outcome);
  if (outcome === null) return null;
  return outcome === 'failed' ? readFailed(answer) : ({ outcome } as RuleOutcome);
}

export function readRemoval(answer: Fields): RemovalOutcome | null {
  if (answer.after === undefined) return null;
  const status = asRecord(answer.after);
  const after = status && readFirewallStatus(status);
  if (answer.after !== null && !after) return null;
  const { outcome, rule, reason } = answer;
  if (outcome === 'failed') return { ...readFailed(answer), after };
  if (outcome === 'cancelled' || outcome === 'nothing-to-remove') return { outcome, after };
  if (outcome === 'removed') return typeof rule === 'string' ? { outcome, rule, after } : null;
  const rules = everyOne(answer.rules, textOrNull);
  return outcome === 'unsupported' && typeof reason === 'string' && rules
    ? { outcome, reason, rules, after }
    : null;
}

export const readNetworkIdentity = ({ interfaces }: Fields): HubHelperInterface[] | null =>
  everyOne(interfaces, readInterface);

function readInterface(value: unknown): HubHelperInterface | null {
  if (!isRecord(value)) return null;
  const { index, name, gateway, gatewayMac, gatewayState, ssid, open } = value;
  const link = oneOf(LINK_KINDS, value.link);
  const addresses = everyOne(value.addresses, readAddress);
  const state = gatewayState === null ? null : oneOf(NEIGHBOUR_STATES, gatewayState);
  const isWhole =
    isFiniteNumber(index) &&
    typeof name === 'string' &&
    isTextOrNull(gateway) &&
    (gatewayMac === null || (typeof gatewayMac === 'string' && MAC.test(gatewayMac))) &&
    (gatewayState === null || state !== null) &&
    isTextOrNull(ssid) &&
    (open === null || typeof open === 'boolean');
  if (!isWhole || !link || !addresses) return null;
  return { index, name, link, addresses, gateway, gatewayMac, gatewayState: state, ssid, open };
}

function readAddress(value: unknown): InterfaceAddress | null {
  const { address, prefix } = asRecord(value) ?? {};
  return typeof address === 'string' && isFiniteNumber(prefix) ? { address, prefix } : null;
}

function readRule(value: unknown): FirewallRule | null {
  if (!isRecord(value)) return null;
  const { name, tcp, udp, localPorts, localSubnetOnly } = value;
  const on = profiles(value.profiles);
  return on &&
    typeof name === 'string' &&
    typeof tcp === 'boolean' &&
    typeof udp === 'boolean' &&
    typeof localPorts === 'string' &&
    typeof localSubnetOnly === 'boolean'
    ? { name, profiles: on, tcp, udp, localPorts, localSubnetOnly }
    : null;
}

const readFailed = ({ exitCode, status }: Fields): Failed => ({
  outcome: 'failed',
  ...(isFiniteNumber(exitCode) && { exitCode }),
  ...(isFiniteNumber(status) && { status }),
});

const profiles = (value: unknown) => everyOne(value, (name) => oneOf(PROFILES, name));

const isTextOrNull = (value: unknown): value is string | null =>
  value === null || typeof value === 'string';

/** Null as soon as one entry can't be read. */
function everyOne<Entry>(value: unknown, read: (entry: unknown) => Entry | null): Entry[] | null {
  if (!Array.isArray(value)) return null;
  const entries = value.map(read);
  return entries.every((entry) => entry !== null) ? (entries as Entry[]) : null;
}
