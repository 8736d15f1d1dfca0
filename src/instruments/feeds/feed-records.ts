import * as v from 'valibot';
import {
  count,
  eachOf,
  eachOfList,
  filledText,
  finite,
  flag,
  ifReadable,
  orNull,
  record,
  textUpTo,
} from '../../lib/schema.ts';
import { listOf, membersOf } from '../../lib/unknown-values.ts';
import { INSTRUMENT_KINDS } from './instrument-kinds.ts';

/** The records that the instrument feeds share with the pages. */

/** How a gateway writes NMEA 2000 traffic. A source without a format speaks plain NMEA 0183. */
export const NMEA_GATEWAY_FORMATS = [
  'ydraw',
  'actisense-n2k-ascii',
  'actisense-bst',
  'ikonvert',
] as const;
export type GatewayFormat = (typeof NMEA_GATEWAY_FORMATS)[number];

/** Line speeds offered for a serial source, in bits per second. */
export const NMEA_BAUD_CHOICES = [4800, 9600, 19200, 38400, 57600, 115200, 230400] as const;
export const DEFAULT_NMEA_BAUD = 4800;

const wholeFrom1 = v.pipe(finite, v.integer(), v.minValue(1));
const address = { host: filledText, port: v.pipe(wholeFrom1, v.maxValue(65_535)) };

export const nmeaEndpoint = record(address);
export type NmeaEndpoint = v.InferOutput<typeof nmeaEndpoint>;

/** The letters, digits and signs of a CAN interface's name, which the kernel keeps to 15. */
export const CAN_INTERFACE_NAME = /^[A-Za-z0-9_.-]{1,15}$/;
const canInterfaceName = v.pipe(v.string(), v.regex(CAN_INTERFACE_NAME));

const format = v.optional(
  v.pipe(
    v.nullable(v.picklist(NMEA_GATEWAY_FORMATS)),
    v.transform((known) => known ?? undefined),
  ),
);

/** What to read. A `udp` source's host is the sender; its port is on this machine. */
export const nmeaSource = v.pipe(
  // An unknown format speaks against every kind, also against those that have none.
  v.custom((source) => v.is(format, membersOf(source).format)),
  v.union([
    record({ kind: v.optional(v.literal('tcp'), 'tcp'), ...address, format }),
    record({ kind: v.literal('serial'), path: filledText, baud: wholeFrom1, format }),
    record({ kind: v.literal('udp'), ...address, format }),
    record({ kind: v.literal('can'), interface: canInterfaceName }),
    record({ kind: v.literal('signalk'), ...address }),
  ]),
);
export type NmeaSource = v.InferOutput<typeof nmeaSource>;
export type NmeaSourceKind = NmeaSource['kind'];

/** Where a source is: its interface, its device, or its host and port. */
export function whereOf(source: NmeaSource): string {
  if (source.kind === 'can') return source.interface;
  return source.kind === 'serial' ? source.path : `${source.host}:${source.port}`;
}

export const FIREWALL_NETWORKS = ['domain', 'private', 'public'] as const;
export type FirewallNetwork = (typeof FIREWALL_NETWORKS)[number];

/** Why an open UDP feed hears nothing. */
export const feedSilence = v.union([
  record({
    kind: v.picklist([
      ...(['unreadable', 'otherSender', 'offNetwork'] as const),
      ...(['firewallManaged', 'firewallBlocksAll', 'firewallUnread'] as const),
    ]),
  }),
  record({
    kind: v.picklist(['firewallBlocks', 'firewallNoRule']),
    networks: v.pipe(
      v.unknown(),
      v.transform((named) => FIREWALL_NETWORKS.filter((known) => listOf(named).includes(known))),
      v.nonEmpty(),
    ),
  }),
]);
export type FeedSilence = v.InferOutput<typeof feedSilence>;

const label = textUpTo(160);
export const feedLoss = record({ fromLabel: label, why: textUpTo(20) });
export type FeedLoss = v.InferOutput<typeof feedLoss>;

const openFeed = record({
  kind: v.literal('open'),
  since: v.fallback(finite, 0),
  /** When something was last heard; present while the open feed is quiet. */
  quietSince: ifReadable(finite),
  silence: ifReadable(feedSilence),
});

/** What a feed is doing; one that can't be read is off. Times are milliseconds of the wall clock. */
export const nmeaFeedStatus = v.fallback(
  v.union([
    record({ kind: v.literal('off') }),
    record({ kind: v.literal('connecting'), attempt: v.fallback(finite, 1) }),
    v.pipe(
      openFeed,
      v.transform(
        ({ silence, ...open }): v.InferOutput<typeof openFeed> =>
          silence && open.quietSince !== undefined ? { ...open, silence } : open,
      ),
    ),
    record({
      kind: v.literal('closed'),
      reason: v.fallback(textUpTo(40), 'closed'),
      retryInMs: orNull(finite),
      /** The source that automatic mode lost, and why. */
      lost: ifReadable(feedLoss),
    }),
  ]),
  { kind: 'off' },
);
export type NmeaFeedStatus = v.InferOutput<typeof nmeaFeedStatus>;

/** The `why` of a loss when the feed that the user chose has stopped. */
export const CHOSEN_FEED_STOPPED = 'chosenStopped';

/** The reason of automatic mode when positions come, but neither RMC nor GGA. */
export const POSITIONS_BARE = 'positionsBare';

/** Why automatic mode leaves a source; "better" for one that still works. */
export const SWITCH_REASONS = ['stopped', 'noFix', 'held', 'unusable', 'better'] as const;
export type SwitchReason = (typeof SWITCH_REASONS)[number];

/** How long the pages are told that the position comes from another source now. */
export const SWITCH_TOLD_MS = 30_000;

/** What automatic mode says about the source that it chose. */
export const automaticFeedSignal = record({
  source: record({ id: textUpTo(300), label }),
  switched: orNull(feedLoss),
  disagree: orNull(record({ label, metres: finite })),
});
export type AutomaticFeedSignal = v.InferOutput<typeof automaticFeedSignal>;

/** A feed's state as every window gets it. */
export type TaggedFeedStatus = NmeaFeedStatus & { lost?: FeedLoss } & {
  [Tag in keyof AutomaticFeedSignal]?: NonNullable<AutomaticFeedSignal[Tag]>;
};

/** NMEA 0183 sentences and lines of NMEA 2000 traffic as they came, without their line ends. */
export type FeedLineBatch = readonly string[];

export const NMEA_TRANSPORT_COUNTER_KEYS = [
  'forwarded',
  'badChecksum',
  'overlong',
  'rateDropped',
  'bufferDropped',
  'notSentences',
] as const;
export const CAN_TRANSPORT_COUNTER_KEYS = [
  'forwarded',
  'malformed',
  'errorFrames',
  'remoteFrames',
  'fdFrames',
  'standardFrames',
  'overRate',
  'overlong',
  'bufferDropped',
] as const;
/** What a feed's framer passed on and refused since it was made. */
export type CountersOf<Key extends string> = Readonly<Record<Key, number>>;

export const nmeaTransportCounters = record(v.entriesFromList(NMEA_TRANSPORT_COUNTER_KEYS, count));
export type NmeaTransportCounters = Readonly<v.InferOutput<typeof nmeaTransportCounters>>;

export const canTransportCounters = record(v.entriesFromList(CAN_TRANSPORT_COUNTER_KEYS, count));
export type CanTransportCounters = Readonly<v.InferOutput<typeof canTransportCounters>>;

const shortText = (most: number) => orNull(v.pipe(filledText, textUpTo(most)));

const serialDevice = v.pipe(
  record({ path: filledText, label: orNull(filledText), usb: flag }),
  v.transform(({ path, label, usb }) => ({ path, label: label ?? path, usb })),
);
export type SerialDeviceInfo = v.InferOutput<typeof serialDevice>;
export const serialDevices = eachOf(serialDevice);

const canInterface = record({
  name: canInterfaceName,
  kind: shortText(16),
  virtual: flag,
  up: flag,
  bitrate: orNull(count),
  mode: orNull(v.picklist(['listenOnly', 'normal'])),
  state: shortText(20),
  errors: orNull(record({ tx: count, rx: count })),
});
export type CanInterfaceInfo = v.InferOutput<typeof canInterface>;
export const canInterfaces = eachOf(canInterface, 32);

/** Instruments are found and chosen, one saved source is read, or nothing is. */
export const INSTRUMENT_MODE_NAMES = ['automatic', 'pinned', 'off'] as const;
export type InstrumentModeName = (typeof INSTRUMENT_MODE_NAMES)[number];

/** So many of the entries that can be read. */
const first = <Entry>(most: number) => v.transform((entries: Entry[]) => entries.slice(0, most));
const ids = v.pipe(eachOf(textUpTo(300)), first(64));

export const instrumentMode = record({
  mode: v.picklist(INSTRUMENT_MODE_NAMES),
  /** Sources that detection leaves alone. */
  excluded: ids,
  /** Network sources that automatic mode may read, the latest last. */
  picked: ids,
});
export type InstrumentMode = v.InferOutput<typeof instrumentMode>;

/** "wired" is plugged into this computer. */
const sourceTier = v.picklist(['wired', 'network']);
export type SourceTier = v.InferOutput<typeof sourceTier>;

export const INVENTORY_STATES = [
  'identified',
  'idleGateway',
  'unreadable',
  'silent',
  'closed',
] as const;
export type InventoryState = (typeof INVENTORY_STATES)[number];

/** One found source as a page shows it. */
const inventorySource = record({
  id: textUpTo(300),
  label,
  tier: v.fallback(sourceTier, 'network'),
  state: v.picklist(INVENTORY_STATES),
  reason: orNull(textUpTo(40)),
  /** When each kind of data was last heard. */
  carries: v.fallback(record(v.entriesFromList(INSTRUMENT_KINDS, ifReadable(finite))), {}),
  devices: v.pipe(
    eachOf(
      v.pipe(
        record({ words: textUpTo(120) }),
        v.transform(({ words }) => words),
      ),
    ),
    first(16),
  ),
  source: orNull(nmeaSource),
});
export type InventorySource = v.InferOutput<typeof inventorySource>;

export const nmeaInventory = record({
  sources: eachOfList(inventorySource, 32),
  chosen: v.fallback(record({ position: orNull(v.string()), ais: orNull(v.string()) }), {
    position: null,
    ais: null,
  }),
  picked: ids,
});
export type NmeaInventory = v.InferOutput<typeof nmeaInventory>;

/** Answer of a look on the network that the user asked for. */
export const networkLook = record({
  found: v.pipe(
    count,
    v.transform((found) => Math.min(found, 64)),
  ),
  ms: v.pipe(finite, v.minValue(0)),
  ended: v.fallback(v.picklist(['complete', 'timeLimit']), 'complete'),
});
export type NetworkLookResult = v.InferOutput<typeof networkLook>;

/** What a sample can be recognised as. */
export const WIRE_PROTOCOLS = ['nmea0183', ...NMEA_GATEWAY_FORMATS] as const;
export type WireProtocol = (typeof WIRE_PROTOCOLS)[number];

const heardLine = record({
  /** Milliseconds since the search began. */
  at: finite,
  line: textUpTo(512),
});

const discoveryCandidate = v.union([
  record({
    kind: v.literal('tcp'),
    ...address,
    found: v.fallback(v.picklist(['port', 'announced']), 'port'),
    announcedAs: shortText(63),
    lines: eachOf(heardLine, 64),
    notNmea: v.fallback(count, 0),
    bytes: v.fallback(count, 0),
    protocol: orNull(v.picklist(WIRE_PROTOCOLS)),
  }),
  record({
    kind: v.literal('signalk'),
    ...address,
    announcedAs: v.fallback(textUpTo(63), ''),
    vesselName: shortText(63),
    vesselMmsi: orNull(v.pipe(textUpTo(9), v.regex(/^\d{9}$/))),
    software: shortText(63),
  }),
]);
export type DiscoveryCandidate = v.InferOutput<typeof discoveryCandidate>;

const network = record({
  interfaceName: v.pipe(filledText, textUpTo(32)),
  cidr: v.pipe(filledText, textUpTo(18)),
});

export const discoveryResult = record({
  networks: eachOf(network, 16),
  candidates: eachOfList(discoveryCandidate, 64),
  checked: count,
  notChecked: count,
  refusedByThisMachine: count,
  announcementsDropped: count,
  candidatesDropped: count,
  durationMs: v.pipe(finite, v.transform(Math.round), count),
  ended: v.fallback(v.picklist(['complete', 'timeLimit', 'stopped']), 'complete'),
});
export type DiscoveryResult = v.InferOutput<typeof discoveryResult>;

/** The states of a position source that a chart page reports as its stream. */
export const CHART_STREAM_KINDS = [
  'idle',
  'acquiring',
  'fixed',
  'denied',
  'unavailable',
  'timeout',
  'waiting',
  'unsupported',
  'insecure',
] as const;

/** What the chart page uses for its position. */
export const chartPositionUse = record({
  source: v.picklist(['instrument', 'browser', 'signalk']),
  stream: v.picklist(CHART_STREAM_KINDS),
  stale: flag,
  held: flag,
  tier: orNull(v.picklist(['ordinary', 'degraded', 'unusable'])),
});
export type ChartPositionUse = v.InferOutput<typeof chartPositionUse>;
