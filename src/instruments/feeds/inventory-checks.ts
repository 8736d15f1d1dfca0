import {
  isFiniteNumber,
  listOf,
  membersOf,
  oneOf,
  readEach,
  textOrNull,
} from '../../lib/unknown-values.ts';
import { asNmeaEndpoint, asNmeaSource, countOf } from './feed-checks.ts';
import {
  CAN_INTERFACE_NAME,
  type CanInterfaceInfo,
  type DiscoveryCandidate,
  type DiscoveryResult,
  INSTRUMENT_MODE_NAMES,
  INVENTORY_STATES,
  type InstrumentMode,
  type InventorySource,
  type NetworkLookResult,
  type NmeaInventory,
  type SerialDeviceInfo,
  WIRE_PROTOCOLS,
} from './feed-records.ts';
import { INSTRUMENT_KINDS } from './instrument-kinds.ts';

/** How a page reads what was found on the boat, and how the search for it went. */

export const asNmeaSerialDevices = (value: unknown): SerialDeviceInfo[] =>
  readEach(value, (entry) => {
    const { path, label, usb } = membersOf(entry);
    if (typeof path !== 'string' || path === '') return null;
    return { path, label: filledText(label) ?? path, usb: usb === true };
  });

export const asNmeaCanInterfaces = (value: unknown): CanInterfaceInfo[] =>
  readEach(listOf(value).slice(0, 32), (entry) => {
    const given = membersOf(entry);
    if (typeof given.name !== 'string' || !CAN_INTERFACE_NAME.test(given.name)) return null;
    const errors = membersOf(given.errors);
    const tx = countOf(errors.tx);
    const rx = countOf(errors.rx);
    return {
      name: given.name,
      kind: shortText(given.kind, 16),
      virtual: given.virtual === true,
      up: given.up === true,
      bitrate: countOf(given.bitrate),
      mode: oneOf(['listenOnly', 'normal'], given.mode),
      state: shortText(given.state, 20),
      errors: tx === null || rx === null ? null : { tx, rx },
    };
  });

export function asNmeaInventory(value: unknown): NmeaInventory | null {
  const { sources, chosen, picked } = membersOf(value);
  if (!Array.isArray(sources)) return null;
  const { position, ais } = membersOf(chosen);
  return {
    sources: readEach(sources.slice(0, 32), asInventorySource),
    chosen: { position: textOrNull(position), ais: textOrNull(ais) },
    picked: idList(picked),
  };
}

function asInventorySource(value: unknown): InventorySource | null {
  const { id, label, tier, state, reason, carries, devices, source } = membersOf(value);
  const known = oneOf(INVENTORY_STATES, state);
  if (typeof id !== 'string' || typeof label !== 'string' || !known) return null;
  const heard = membersOf(carries);
  return {
    id: id.slice(0, 300),
    label: label.slice(0, 160),
    tier: tier === 'wired' ? 'wired' : 'network',
    state: known,
    reason: textOrNull(reason)?.slice(0, 40) ?? null,
    carries: Object.fromEntries(
      INSTRUMENT_KINDS.flatMap((kind) =>
        isFiniteNumber(heard[kind]) ? [[kind, heard[kind]]] : [],
      ),
    ),
    devices: readEach(
      devices,
      (device) => textOrNull(membersOf(device).words)?.slice(0, 120) ?? null,
    ).slice(0, 16),
    source: asNmeaSource(source),
  };
}

/** A found network source is read only once the user has picked it. */
export const awaitsPick = (
  { picked }: Pick<NmeaInventory, 'picked'>,
  { tier, state, id }: Pick<InventorySource, 'tier' | 'state' | 'id'>,
): boolean => tier === 'network' && state === 'identified' && !picked.includes(id);

export function asInstrumentMode(value: unknown): InstrumentMode | null {
  const { mode, excluded, picked } = membersOf(value);
  const known = oneOf(INSTRUMENT_MODE_NAMES, mode);
  return known && { mode: known, excluded: idList(excluded), picked: idList(picked) };
}

export function asNetworkLook(value: unknown): NetworkLookResult | null {
  const { found, ms, ended } = membersOf(value);
  const count = countOf(found);
  if (count === null || !isFiniteNumber(ms) || ms < 0) return null;
  return {
    found: Math.min(count, 64),
    ms,
    ended: ended === 'timeLimit' ? 'timeLimit' : 'complete',
  };
}

export function asNmeaDiscoveryResult(value: unknown): DiscoveryResult | null {
  const given = membersOf(value);
  if (!Array.isArray(given.candidates)) return null;
  const counts = {
    checked: countOf(given.checked),
    notChecked: countOf(given.notChecked),
    refusedByThisMachine: countOf(given.refusedByThisMachine),
    announcementsDropped: countOf(given.announcementsDropped),
    candidatesDropped: countOf(given.candidatesDropped),
    durationMs: isFiniteNumber(given.durationMs) ? countOf(Math.round(given.durationMs)) : null,
  };
  if (!isComplete(counts)) return null;
  return {
    networks: readEach(listOf(given.networks).slice(0, 16), (network) => {
      const { interfaceName, cidr } = membersOf(network);
      const name = shortText(interfaceName, 32);
      const range = shortText(cidr, 18);
      return name && range ? { interfaceName: name, cidr: range } : null;
    }),
    candidates: readEach(given.candidates.slice(0, 64), asDiscoveryCandidate),
    ...counts,
    ended: oneOf(['timeLimit', 'stopped'], given.ended) ?? 'complete',
  };
}

function asDiscoveryCandidate(value: unknown): DiscoveryCandidate | null {
  const endpoint = asNmeaEndpoint(value);
  const given = membersOf(value);
  if (!endpoint) return null;
  if (given.kind === 'tcp') {
    return {
      kind: 'tcp',
      ...endpoint,
      found: given.found === 'announced' ? 'announced' : 'port',
      announcedAs: shortText(given.announcedAs, 63),
      lines: readEach(listOf(given.lines).slice(0, 64), (entry) => {
        const { at, line } = membersOf(entry);
        return typeof line === 'string' && isFiniteNumber(at)
          ? { at, line: line.slice(0, 512) }
          : null;
      }),
      notNmea: countOf(given.notNmea) ?? 0,
      bytes: countOf(given.bytes) ?? 0,
      protocol: oneOf(WIRE_PROTOCOLS, given.protocol),
    };
  }
  if (given.kind !== 'signalk') return null;
  const mmsi = shortText(given.vesselMmsi, 9);
  return {
    kind: 'signalk',
    ...endpoint,
    announcedAs: shortText(given.announcedAs, 63) ?? '',
    vesselName: shortText(given.vesselName, 63),
    vesselMmsi: mmsi && /^\d{9}$/.test(mmsi) ? mmsi : null,
    software: shortText(given.software, 63),
  };
}

const isComplete = <Key extends string>(
  counts: Record<Key, number | null>,
): counts is Record<Key, number> => Object.values(counts).every((count) => count !== null);

const filledText = (value: unknown): string | null => textOrNull(value) || null;
const shortText = (value: unknown, most: number) => filledText(value)?.slice(0, most) ?? null;

const idList = (value: unknown): string[] =>
  readEach(value, textOrNull)
    .slice(0, 64)
    .map((id) => id.slice(0, 300));
