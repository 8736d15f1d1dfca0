import {
  type GatewayFormat,
  NMEA_GATEWAY_FORMATS,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { GatewayFramer } from './gateway-framer.ts';
import { NmeaFramer } from './nmea-transport.ts';

/** What a feed reads its bytes through, one character for each byte. */
export type FeedFramer = NmeaFramer | GatewayFramer;

export const framerFor = (format: GatewayFormat | undefined, now?: () => number): FeedFramer =>
  format ? new GatewayFramer(format, { now }) : new NmeaFramer({ now });

export type FeedFormatResult =
  { ok: true; format?: GatewayFormat } | { ok: false; reason: 'unknownFormat' };

/** The `format` of a source, from a page or a file. Plain NMEA 0183 is the same as none. */
export function readFeedFormat(value: unknown): FeedFormatResult {
  if (value === undefined || value === null || value === 'nmea0183') return { ok: true };
  const format = NMEA_GATEWAY_FORMATS.find((name) => name === value);
  return format ? { ok: true, format } : { ok: false, reason: 'unknownFormat' };
}
