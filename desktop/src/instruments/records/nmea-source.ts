import * as v from 'valibot';
import {
  CAN_INTERFACE_NAME,
  type GatewayFormat,
  type NmeaEndpoint,
  type NmeaSource,
  type NmeaSourceKind,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { isRecord, parseJson } from '../../../../src/lib/unknown-values.ts';
import { feedFormat } from '../framing/feed-framer.ts';
import { isLinkLocalIpv4, isLoopbackIpv4, isPrivateIpv4 } from '../ipv4.ts';
import { deviceOn, type Platform } from './nmea-device.ts';
import { endpoint } from './nmea-endpoint.ts';
import { type Refused, readOrRefuse, trimmedText } from './read-or-refuse.ts';

const NMEA_SOURCE_KINDS = ['tcp', 'serial', 'signalk', 'udp'] as const;

/** The kernel's own CAN sockets are a feature of Linux. */
export const nmeaKindsFor = (platform: Platform): readonly NmeaSourceKind[] =>
  platform === 'linux' ? [...NMEA_SOURCE_KINDS, 'can'] : NMEA_SOURCE_KINDS;

const interfaceName = (isOffered = true) =>
  v.pipe(
    trimmedText,
    v.check(() => isOffered, 'kindNotOffered'),
    v.nonEmpty('emptyInterface'),
    v.regex(CAN_INTERFACE_NAME, 'interfaceNameInvalid'),
    // The name becomes an argument of a program and a part of a path.
    v.regex(/^(?!-|\.\.?$)/, 'interfaceNameInvalid'),
  );

/** What can be set on a system; a page is told the first thing that speaks against it. */
const sourceOn = (platform: Platform) =>
  v.variant(
    'kind',
    [
      v.object({ kind: v.literal('tcp'), format: feedFormat, ...endpoint }),
      v.object({ kind: v.literal('serial'), format: feedFormat, ...deviceOn(platform) }),
      v.pipe(
        v.object({ kind: v.literal('udp'), format: feedFormat, ...endpoint }),
        v.check(({ host }) => isLanSender(host), 'hostNotLanAddress'),
      ),
      v.object({ kind: v.literal('signalk'), ...endpoint }),
      v.object({
        kind: v.literal('can'),
        interface: interfaceName(nmeaKindsFor(platform).includes('can')),
      }),
    ],
    'unknownKind',
  );

/** What to read, from a page or a file. */
export function readSource(
  value: unknown,
  platform: Platform,
): { ok: true; source: NmeaSource } | Refused {
  const result = readOrRefuse(sourceOn(platform), value);
  return result.ok ? { ok: true, source: withoutGaps(result.read) } : result;
}

/** Takes the members without a value out of a record. */
function withoutGaps<Read extends object>(read: Read): Read {
  for (const name in read) if (read[name] === undefined) delete read[name];
  return read;
}

/** The saved source. The first files named no kind: they were all of a TCP source. */
export function readStoredSource(text: string | null, platform: Platform): NmeaSource | null {
  const stored = parseJson(text);
  if (!isRecord(stored)) return null;
  const read = readSource({ kind: 'tcp', ...stored }, platform);
  return read.ok ? read.source : null;
}

export function readCanInterfaceName(value: unknown): { ok: true; name: string } | Refused {
  const result = readOrRefuse(v.object({ name: interfaceName() }), { name: value });
  return result.ok ? { ok: true, ...result.read } : result;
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
