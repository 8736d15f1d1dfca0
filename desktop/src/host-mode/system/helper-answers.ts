import * as v from 'valibot';
import type { FirewallNetwork } from '../../../../src/instruments/feeds/feed-records.ts';
import { finite, ifReadable, readerOf, record } from '../../../../src/lib/schema.ts';
import type { FirewallRule, FirewallStatus } from '../../instruments/feeds/udp-firewall.ts';
import { LINK_KINDS } from '../networks/network-identity.ts';

/** How the answers of the companion program of Windows are read. Null for one that is not whole. */

const PROFILES = ['domain', 'private', 'public'] as const satisfies readonly FirewallNetwork[];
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

const text = v.string();
const textOrNull = v.nullable(text);
const profiles = v.array(v.picklist(PROFILES));

const HELLO = record({ protocol: finite, version: text, admin: v.boolean() });

const ADVERTISED = record({ interfaces: finite });

const INTERFACE = record({
  index: finite,
  name: text,
  link: v.picklist(LINK_KINDS),
  addresses: v.array(record({ address: text, prefix: finite })),
  gateway: textOrNull,
  gatewayMac: v.nullable(v.pipe(text, v.regex(MAC))),
  gatewayState: v.nullable(v.picklist(NEIGHBOUR_STATES)),
  ssid: textOrNull,
  open: v.nullable(v.boolean()),
});

const RULE = record({
  name: text,
  profiles,
  tcp: v.boolean(),
  udp: v.boolean(),
  localPorts: text,
  localSubnetOnly: v.boolean(),
}) satisfies v.GenericSchema<unknown, FirewallRule>;

const STATUS = record({
  currentProfiles: profiles,
  enabledOn: profiles,
  inboundDefaultBlock: profiles,
  localPolicy: v.picklist(['ok', 'group-policy', 'inbound-blocked']),
  block: v.array(RULE),
  allow: v.array(RULE),
}) satisfies v.GenericSchema<unknown, FirewallStatus>;

const FAILED = {
  outcome: v.literal('failed'),
  exitCode: ifReadable(finite),
  status: ifReadable(finite),
};

const OUTCOME = v.union([record({ outcome: v.picklist(['added', 'cancelled']) }), record(FAILED)]);

/** With how the firewall stands afterwards, where that could be read. */
const after = v.nullable(STATUS);
const REMOVAL = v.union([
  record({ outcome: v.picklist(['cancelled', 'nothing-to-remove']), after }),
  record({ outcome: v.literal('removed'), rule: text, after }),
  record({ outcome: v.literal('unsupported'), reason: text, rules: v.array(text), after }),
  record({ ...FAILED, after }),
]);

export type HubHelperHello = v.InferOutput<typeof HELLO>;
export type HubHelperInterface = v.InferOutput<typeof INTERFACE>;
export type RuleOutcome = v.InferOutput<typeof OUTCOME>;
export type RemovalOutcome = v.InferOutput<typeof REMOVAL>;

export const readHello = readerOf(HELLO);
export const readAdvertised = readerOf(ADVERTISED);
export const readFirewallStatus = readerOf(STATUS);
export const readOutcome = readerOf(OUTCOME);
export const readRemoval = readerOf(REMOVAL);

const readInterfaces = readerOf(record({ interfaces: v.array(INTERFACE) }));
export const readNetworkIdentity = (answer: unknown): HubHelperInterface[] | null =>
  readInterfaces(answer)?.interfaces ?? null;
