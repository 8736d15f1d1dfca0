import type { NmeaSource } from '../../../../src/site/veverer/instruments/feed-records.ts';
import type { Platform } from '../records/nmea-device.ts';
import { NmeaFeed } from './nmea-feed.ts';
import type { FeedEvents, InstrumentFeed } from './retrying-feed.ts';

/** Every source but a Signal K server, which the chart page reads by itself. */
export type ReadableSource = Exclude<NmeaSource, { kind: 'signalk' }>;

/** Makes the feed of a source; it waits for its start. */
export type FeedMaker = (source: ReadableSource, events: FeedEvents) => InstrumentFeed;

export const feedMaker =
  (platform: Platform): FeedMaker =>
  (source, events) => {
    switch (source.kind) {
      case 'tcp':
        return new NmeaFeed(source, events, { platform });
      default:
        throw new Error(`no feed reads ${source.kind} yet`);
    }
  };
