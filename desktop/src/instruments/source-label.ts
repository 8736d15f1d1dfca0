import {
  NMEA_GATEWAY_FORMATS,
  type NmeaSourceKind,
  type WireProtocol,
} from '../../../src/instruments/feeds/feed-records.ts';
import { GATEWAY_FORMAT_SHORT } from '../../../src/instruments/feeds/nmea-words.ts';
import { talkerWords } from '../../../src/instruments/nmea/talkers.ts';
import { oneOf } from '../../../src/lib/unknown-values.ts';

export interface SourceLabelInput {
  transport: NmeaSourceKind;
  /** What the source speaks, when that is known. */
  protocol: WireProtocol | 'can' | 'signalk' | null;
  /** The interface, the device path, or host and port. */
  where: string;
  /** The NMEA 0183 talkers heard from it. */
  talkers: readonly string[];
}

/** The name of a source wherever a user reads one: what it is, and how it is reached. */
export function sourceLabel(input: SourceLabelInput): string {
  const gateway = gatewayOf(input);
  const label = `${what(input)} ${where(input)}`;
  return gateway ? `${label} · ${gateway}` : label;
}

function what(input: SourceLabelInput): string {
  const { transport, protocol, talkers } = input;
  if (transport === 'signalk') return 'Signal K server';
  if (transport === 'can') return 'NMEA 2000 backbone';
  if (gatewayOf(input)) return 'NMEA 2000 gateway';
  if (talkers.length > 1) return 'NMEA 0183 instruments';
  if (talkers[0]) return talkerWords(talkers[0]);
  if (protocol === 'nmea0183') return 'NMEA 0183 feed';
  return transport === 'serial' ? 'Serial device' : 'Device';
}

function where({ transport, where: place }: SourceLabelInput): string {
  switch (transport) {
    case 'serial':
      return `on USB (${place.split(/[/\\]/).at(-1) || place})`;
    case 'tcp':
      return `on the network at ${place}`;
    case 'udp': {
      const colon = place.lastIndexOf(':');
      return `broadcast from ${place.slice(0, colon)} (UDP ${place.slice(colon + 1)})`;
    }
    case 'can':
      return `on ${place}`;
    case 'signalk':
      return `at ${place}`;
  }
}

function gatewayOf({ protocol }: SourceLabelInput): string | null {
  const format = oneOf(NMEA_GATEWAY_FORMATS, protocol);
  return format && GATEWAY_FORMAT_SHORT[format];
}
