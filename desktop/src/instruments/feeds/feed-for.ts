/*
 * Chooses the feed class that fits the kind of a source. `feedMaker` takes the shared means once
 * and returns a function that builds one feed per call, so the feeds of one maker work with the
 * same port hub and the same register of ports in use.
 */
import type { NmeaSource } from '../../../../src/instruments/feeds/feed-records.ts';
import type { Platform } from '../records/nmea-device.ts';
import { NmeaCanFeed } from './nmea-can.ts';
import { NmeaFeed } from './nmea-feed.ts';
import { NmeaSerialFeed } from './nmea-serial.ts';
import { type FirewallReader, NmeaUdpFeed } from './nmea-udp.ts';
import type { PortsInUse } from './ports-in-use.ts';
import type { FeedEvents, InstrumentFeed } from './retrying-feed.ts';
import type { UdpPortHub } from './udp-ports.ts';

/** Every source but a Signal K server, which the chart page reads by itself. */
export type ReadableSource = Exclude<NmeaSource, { kind: 'signalk' }>;

/** Makes the feed of a source; it waits for its start. */
export type FeedMaker = (source: ReadableSource, events: FeedEvents) => InstrumentFeed;

export interface FeedMeans {
  platform: Platform;
  hub: UdpPortHub;
  ports: PortsInUse;
  firewall: FirewallReader | null;
}

export const feedMaker =
  ({ platform, hub, ports, firewall }: FeedMeans): FeedMaker =>
  (source, events) => {
    // Each kind left in `ReadableSource` returns here, so there is no default; a further kind
    // without a case would fail the type check.
    switch (source.kind) {
      case 'tcp':
        return new NmeaFeed(source, events, { platform });
      case 'serial':
        return new NmeaSerialFeed(source, events, { platform, ports });
      case 'can':
        return new NmeaCanFeed(source, events);
      case 'udp':
        return new NmeaUdpFeed(source, events, { hub, firewall });
    }
  };
