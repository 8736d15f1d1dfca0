import {
  type GatewayFormat,
  NMEA_GATEWAY_FORMATS,
  WIRE_PROTOCOLS,
  type WireProtocol,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { framerFor } from '../framing/feed-framer.ts';
import { GatewayFramer } from '../framing/gateway-framer.ts';

/** One line can come about by chance, unless its checksum is right. */
const SNIFF_MIN_UNITS = 2;
const CHECKSUM = /\*[0-9a-f]{2}\s*$/i;

/** What a sample speaks, by what each framer makes of it. */
export interface SniffResult {
  /** Null when none is clear. */
  protocol: WireProtocol | null;
  forwarded: Readonly<Record<WireProtocol, number>>;
  /** What gateways say of themselves, without passing on anything of their bus. */
  gatewayStatus: Readonly<Record<GatewayFormat, number>>;
}

export function sniff(sample: string): SniffResult {
  const sentences = linesOf('nmea0183', sample);
  const forwarded = recordOf(WIRE_PROTOCOLS, (protocol) =>
    protocol === 'nmea0183' ? sentences.length : linesOf(protocol, sample).length,
  );
  const [best, second] = WIRE_PROTOCOLS.map((protocol) => ({
    protocol,
    units: forwarded[protocol],
  })).sort((a, b) => b.units - a.units);
  // Offshore, an AIS receiver may say no more than that for minutes.
  const isSure = best!.protocol === 'nmea0183' && sentences.some((line) => CHECKSUM.test(line));
  const isClear = best!.units > second!.units && (isSure || best!.units >= SNIFF_MIN_UNITS);
  return {
    protocol: isClear ? best!.protocol : null,
    forwarded,
    gatewayStatus: recordOf(NMEA_GATEWAY_FORMATS, (format) => {
      const framer = new GatewayFramer(format, { now: standingClock });
      framer.push(ended(format, sample));
      return framer.counters.status;
    }),
  };
}

/** A gateway that talks, but passes nothing on: its bus may be off. */
export function idleGateway({ protocol, gatewayStatus }: SniffResult): GatewayFormat | null {
  if (protocol) return null;
  if (gatewayStatus.ikonvert > 0) return 'ikonvert';
  return gatewayStatus['actisense-bst'] > 0 ? 'actisense-bst' : null;
}

/** The lines in a sample of this protocol, as a feed would pass them on. */
export function linesOf(protocol: WireProtocol, sample: string): string[] {
  const format = protocol === 'nmea0183' ? undefined : protocol;
  return framerFor(format, standingClock).push(ended(protocol, sample));
}

/** One window of the framers' rate limits has to do for a whole sample. */
const standingClock = () => 0;

/** A sample can end at the last character of a line. */
const ended = (protocol: WireProtocol, sample: string): string =>
  protocol === 'actisense-bst' ? sample : `${sample}\n`;

const recordOf = <Key extends string>(keys: readonly Key[], count: (key: Key) => number) =>
  Object.fromEntries(keys.map((key) => [key, count(key)])) as Record<Key, number>;
