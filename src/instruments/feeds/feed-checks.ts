import {
  finiteOrNull,
  isFiniteNumber,
  listOf,
  membersOf,
  oneOf,
} from '../../lib/unknown-values.ts';
import {
  type AutomaticFeedSignal,
  CAN_INTERFACE_NAME,
  CAN_TRANSPORT_COUNTER_KEYS,
  type CountersOf,
  type FeedLoss,
  type FeedSilence,
  FIREWALL_NETWORKS,
  type GatewayFormat,
  NMEA_GATEWAY_FORMATS,
  NMEA_TRANSPORT_COUNTER_KEYS,
  type NmeaEndpoint,
  type NmeaFeedStatus,
  type NmeaSource,
} from './feed-records.ts';

/**
 * How a page reads what the instrument feeds tell it. A checker accepts anything, keeps the fields
 * that it knows and never throws.
 */

export function asNmeaEndpoint(value: unknown): NmeaEndpoint | null {
  const { host, port } = membersOf(value);
  const valid = typeof host === 'string' && host !== '' && isWhole(port) && port > 0;
  return valid && port <= 65_535 ? { host, port } : null;
}

export function asNmeaSource(value: unknown): NmeaSource | null {
  const given = membersOf(value);
  const format = formatOf(given.format);
  if (!format) return null;
  const { kind = 'tcp', path, baud, interface: name } = given;
  if (kind === 'serial') {
    const valid = typeof path === 'string' && path !== '' && isWhole(baud) && baud > 0;
    return valid ? { kind, path, baud, ...format } : null;
  }
  if (kind === 'can') {
    const valid = typeof name === 'string' && CAN_INTERFACE_NAME.test(name);
    return valid ? { kind, interface: name } : null;
  }
  const endpoint = asNmeaEndpoint(value);
  if (!endpoint) return null;
  if (kind === 'signalk') return { kind, ...endpoint };
  return kind === 'tcp' || kind === 'udp' ? { kind, ...endpoint, ...format } : null;
}

/** A feed's state; off when it can't be read. */
export function asNmeaFeedStatus(value: unknown): NmeaFeedStatus {
  const { kind, attempt, since, quietSince, silence, reason, retryInMs } = membersOf(value);
  switch (kind) {
    case 'connecting':
      return { kind, attempt: finiteOrNull(attempt) ?? 1 };
    case 'open': {
      const open = { kind, since: finiteOrNull(since) ?? 0 } as const;
      if (!isFiniteNumber(quietSince)) return open;
      const known = asFeedSilence(silence);
      return { ...open, quietSince, ...(known && { silence: known }) };
    }
    case 'closed': {
      const lost = asAutomaticLoss(value);
      return {
        kind,
        reason: typeof reason === 'string' ? reason.slice(0, 40) : 'closed',
        retryInMs: finiteOrNull(retryInMs),
        ...(lost && { lost }),
      };
    }
    default:
      return { kind: 'off' };
  }
}

export function asFeedSilence(value: unknown): FeedSilence | undefined {
  const { kind, networks } = membersOf(value);
  switch (kind) {
    case 'unreadable':
    case 'otherSender':
    case 'offNetwork':
    case 'firewallManaged':
    case 'firewallBlocksAll':
    case 'firewallUnread':
      return { kind };
    case 'firewallBlocks':
    case 'firewallNoRule': {
      const named = FIREWALL_NETWORKS.filter((network) => listOf(networks).includes(network));
      return named.length > 0 ? { kind, networks: named } : undefined;
    }
    default:
      return undefined;
  }
}

/** What automatic mode adds to a status while a source is chosen. */
export function asAutomaticFeedSignal(value: unknown): AutomaticFeedSignal | null {
  const { source, switched, disagree } = membersOf(value);
  const { id, label } = membersOf(source);
  if (typeof id !== 'string' || typeof label !== 'string') return null;
  const other = membersOf(disagree);
  return {
    source: { id: id.slice(0, 300), label: label.slice(0, 160) },
    switched: asFeedLoss(switched),
    disagree:
      typeof other.label === 'string' && isFiniteNumber(other.metres)
        ? { label: other.label.slice(0, 160), metres: other.metres }
        : null,
  };
}

/** Which source stopped, when a status says that one did. */
export const asAutomaticLoss = (value: unknown): FeedLoss | null =>
  asFeedLoss(membersOf(value).lost);

function asFeedLoss(value: unknown): FeedLoss | null {
  const { fromLabel, why } = membersOf(value);
  return typeof fromLabel === 'string' && typeof why === 'string'
    ? { fromLabel: fromLabel.slice(0, 160), why: why.slice(0, 20) }
    : null;
}

export const asNmeaTransportCounters = (value: unknown) =>
  countersOf(value, NMEA_TRANSPORT_COUNTER_KEYS);
export const asCanTransportCounters = (value: unknown) =>
  countersOf(value, CAN_TRANSPORT_COUNTER_KEYS);

/** All of these counters, or null when one is missing or no count. */
export function countersOf<Key extends string>(
  value: unknown,
  keys: readonly Key[],
): CountersOf<Key> | null {
  const given = membersOf(value);
  const counters = keys.map((key) => [key, countOf(given[key])] as const);
  return counters.every(([, count]) => count !== null)
    ? (Object.fromEntries(counters) as CountersOf<Key>)
    : null;
}

/** A whole number from 0 on, or null. */
export const countOf = (value: unknown): number | null =>
  isWhole(value) && value >= 0 ? value : null;

const isWhole = (value: unknown): value is number => Number.isInteger(value);

/** The format as a source carries it, or null for one that is unknown. */
function formatOf(value: unknown): { format?: GatewayFormat } | null {
  if (value === undefined || value === null) return {};
  const format = oneOf(NMEA_GATEWAY_FORMATS, value);
  return format && { format };
}
