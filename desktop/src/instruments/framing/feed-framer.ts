import * as v from 'valibot';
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

/** The `format` of a source, from a page or a file. Plain NMEA 0183 is the same as none. */
export const feedFormat = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((named) => (named === null || named === 'nmea0183' ? undefined : named)),
    v.optional(v.picklist(NMEA_GATEWAY_FORMATS, 'unknownFormat')),
  ),
);
