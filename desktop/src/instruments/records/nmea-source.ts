import {
  CAN_INTERFACE_NAME,
  type GatewayFormat,
  type NmeaEndpoint,
  type NmeaSource,
  type NmeaSourceKind,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { isRecord, membersOf, parseJson } from '../../../../src/lib/unknown-values.ts';
import { readFeedFormat } from '../framing/feed-framer.ts';
import { isLinkLocalIpv4, isLoopbackIpv4, isPrivateIpv4 } from '../ipv4.ts';
import { type DeviceRefusal, type Platform, readDevice } from './nmea-device.ts';
import { type EndpointRefusal, readEndpoint } from './nmea-endpoint.ts';

const NMEA_SOURCE_KINDS = ['tcp', 'serial', 'signalk', 'udp'] as const;

/** The kernel's own CAN sockets are a feature of Linux. */
export const nmeaKindsFor = (platform: Platform): readonly NmeaSourceKind[] =>
  platform === 'linux' ? [...NMEA_SOURCE_KINDS, 'can'] : NMEA_SOURCE_KINDS;

type InterfaceRefusal = 'emptyInterface' | 'interfaceNameInvalid';
export type SourceRefusal =
  | EndpointRefusal
  | DeviceRefusal
  | InterfaceRefusal
  | 'hostNotLanAddress'
  | 'kindNotOffered'
  | 'unknownFormat'
  | 'unknownKind';

export type SourceResult = { ok: true; source: NmeaSource } | { ok: false; reason: SourceRefusal };

/** What to read, from a page or a file. */
export function readSource(value: unknown, platform: Platform): SourceResult {
  const { kind, format, interface: name } = membersOf(value);
  if (kind === 'can') {
    if (!nmeaKindsFor(platform).includes(kind)) return { ok: false, reason: 'kindNotOffered' };
    const read = readCanInterfaceName(name);
    return read.ok ? { ok: true, source: { kind, interface: read.name } } : read;
  }
  if (kind === 'signalk') {
    const read = readEndpoint(value);
    return read.ok ? { ok: true, source: { kind, ...read.endpoint } } : read;
  }
  if (kind !== 'tcp' && kind !== 'serial' && kind !== 'udp')
    return { ok: false, reason: 'unknownKind' };

  const wire = readFeedFormat(format);
  if (!wire.ok) return wire;
  const spoken = wire.format && { format: wire.format };
  if (kind === 'serial') {
    const read = readDevice(value, platform);
    return read.ok ? { ok: true, source: { kind, ...read.device, ...spoken } } : read;
  }
  const read = readEndpoint(value);
  if (!read.ok) return read;
  if (kind === 'udp' && !isLanSender(read.endpoint.host))
    return { ok: false, reason: 'hostNotLanAddress' };
  return { ok: true, source: { kind, ...read.endpoint, ...spoken } };
}

/** The saved source. The first files named no kind: they were all of a TCP source. */
export function readStoredSource(text: string | null, platform: Platform): NmeaSource | null {
  const stored = parseJson(text);
  if (!isRecord(stored)) return null;
  const read = readSource({ kind: 'tcp', ...stored }, platform);
  return read.ok ? read.source : null;
}

type InterfaceResult = { ok: true; name: string } | { ok: false; reason: InterfaceRefusal };

export function readCanInterfaceName(value: unknown): InterfaceResult {
  const name = typeof value === 'string' ? value.trim() : '';
  if (name === '') return { ok: false, reason: 'emptyInterface' };
  // The name becomes an argument of a program and a part of a path.
  const valid = CAN_INTERFACE_NAME.test(name) && !/^(-|\.\.?$)/.test(name);
  return valid ? { ok: true, name } : { ok: false, reason: 'interfaceNameInvalid' };
}

export const isLanSender = (host: string): boolean =>
  isPrivateIpv4(host) || isLinkLocalIpv4(host) || isLoopbackIpv4(host);

export const endpointOf = (source: NmeaSource | null): NmeaEndpoint | null =>
  source?.kind === 'tcp' ? hostAndPort(source) : null;

export const signalKOf = (source: NmeaSource | null): NmeaEndpoint | null =>
  source?.kind === 'signalk' ? hostAndPort(source) : null;

const hostAndPort = ({ host, port }: NmeaEndpoint): NmeaEndpoint => ({ host, port });

/** Whether two sources read the same thing. */
export function sameSource(a: NmeaSource | null, b: NmeaSource | null): boolean {
  if (!a || !b) return a === b;
  const fields = Object.keys({ ...a, ...b }) as (keyof NmeaSource)[];
  return fields.every((field) => a[field] === b[field]);
}

export const formatOf = (source: NmeaSource): GatewayFormat | undefined =>
  source.kind === 'can' || source.kind === 'signalk' ? undefined : source.format;
