import type { InstrumentKind } from './instrument-kinds.ts';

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

export type NmeaEndpoint = { host: string; port: number };

/** What to read. A `udp` source's host is the sender; its port is on this machine. */
export type NmeaSource =
  | { kind: 'tcp'; host: string; port: number; format?: GatewayFormat }
  | { kind: 'serial'; path: string; baud: number; format?: GatewayFormat }
  | { kind: 'udp'; host: string; port: number; format?: GatewayFormat }
  | { kind: 'can'; interface: string }
  | { kind: 'signalk'; host: string; port: number };
export type NmeaSourceKind = NmeaSource['kind'];

/** Where a source is: its interface, its device, or its host and port. */
export function whereOf(source: NmeaSource): string {
  if (source.kind === 'can') return source.interface;
  return source.kind === 'serial' ? source.path : `${source.host}:${source.port}`;
}

/** The letters, digits and signs of a CAN interface's name, which the kernel keeps to 15. */
export const CAN_INTERFACE_NAME = /^[A-Za-z0-9_.-]{1,15}$/;

export const FIREWALL_NETWORKS = ['domain', 'private', 'public'] as const;
export type FirewallNetwork = (typeof FIREWALL_NETWORKS)[number];

/** Why an open UDP feed hears nothing. */
export type FeedSilence =
  | { kind: 'unreadable' | 'otherSender' | 'offNetwork' }
  | { kind: 'firewallManaged' | 'firewallBlocksAll' | 'firewallUnread' }
  | { kind: 'firewallBlocks' | 'firewallNoRule'; networks: FirewallNetwork[] };

/** What a feed is doing. Times are milliseconds of the wall clock. */
export type NmeaFeedStatus =
  | { kind: 'off' }
  | { kind: 'connecting'; attempt: number }
  | {
      kind: 'open';
      since: number;
      /** When something was last heard; present while the open feed is quiet. */
      quietSince?: number;
      silence?: FeedSilence;
    }
  | {
      kind: 'closed';
      reason: string;
      retryInMs: number | null;
      /** The source that automatic mode lost, and why. */
      lost?: FeedLoss;
    };

/** The `why` of a loss when the feed that the user chose has stopped. */
export const CHOSEN_FEED_STOPPED = 'chosenStopped';

/** Why automatic mode leaves a source; "better" for one that still works. */
export const SWITCH_REASONS = ['stopped', 'noFix', 'held', 'unusable', 'better'] as const;
export type SwitchReason = (typeof SWITCH_REASONS)[number];

/** How long the pages are told that the position comes from another source now. */
export const SWITCH_TOLD_MS = 30_000;

export type FeedLoss = { fromLabel: string; why: string };

/** What automatic mode says about the source that it chose. */
export type AutomaticFeedSignal = {
  source: { id: string; label: string };
  switched: FeedLoss | null;
  disagree: { label: string; metres: number } | null;
};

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
export type NmeaTransportCounters = CountersOf<(typeof NMEA_TRANSPORT_COUNTER_KEYS)[number]>;
export type CanTransportCounters = CountersOf<(typeof CAN_TRANSPORT_COUNTER_KEYS)[number]>;

export type SerialDeviceInfo = { path: string; label: string; usb: boolean };

export type CanInterfaceInfo = {
  name: string;
  kind: string | null;
  virtual: boolean;
  up: boolean;
  bitrate: number | null;
  mode: 'listenOnly' | 'normal' | null;
  state: string | null;
  errors: { tx: number; rx: number } | null;
};

/** Instruments are found and chosen, one saved source is read, or nothing is. */
export const INSTRUMENT_MODE_NAMES = ['automatic', 'pinned', 'off'] as const;
export type InstrumentModeName = (typeof INSTRUMENT_MODE_NAMES)[number];

export type InstrumentMode = {
  mode: InstrumentModeName;
  /** Sources that detection leaves alone. */
  excluded: string[];
  /** Network sources that automatic mode may read, the latest last. */
  picked: string[];
};

/** "wired" is plugged into this computer. */
export type SourceTier = 'wired' | 'network';

export const INVENTORY_STATES = [
  'identified',
  'idleGateway',
  'unreadable',
  'silent',
  'closed',
] as const;
export type InventoryState = (typeof INVENTORY_STATES)[number];

/** One found source as a page shows it. */
export type InventorySource = {
  id: string;
  label: string;
  tier: SourceTier;
  state: InventoryState;
  reason: string | null;
  /** When each kind of data was last heard. */
  carries: Partial<Record<InstrumentKind, number>>;
  devices: string[];
  source: NmeaSource | null;
};

export type NmeaInventory = {
  sources: InventorySource[];
  chosen: { position: string | null; ais: string | null };
  picked: string[];
};

/** Answer of a look on the network that the user asked for. */
export type NetworkLookResult = { found: number; ms: number; ended: 'complete' | 'timeLimit' };

/** What a sample can be recognised as. */
export const WIRE_PROTOCOLS = ['nmea0183', ...NMEA_GATEWAY_FORMATS] as const;
export type WireProtocol = (typeof WIRE_PROTOCOLS)[number];

export type DiscoveryCandidate =
  | {
      kind: 'tcp';
      host: string;
      port: number;
      found: 'port' | 'announced';
      announcedAs: string | null;
      /** `at`: milliseconds since the search began. */
      lines: { at: number; line: string }[];
      notNmea: number;
      bytes: number;
      protocol: WireProtocol | null;
    }
  | {
      kind: 'signalk';
      host: string;
      port: number;
      announcedAs: string;
      vesselName: string | null;
      vesselMmsi: string | null;
      software: string | null;
    };

export type DiscoveryResult = {
  networks: { interfaceName: string; cidr: string }[];
  candidates: DiscoveryCandidate[];
  checked: number;
  notChecked: number;
  refusedByThisMachine: number;
  announcementsDropped: number;
  candidatesDropped: number;
  durationMs: number;
  ended: 'complete' | 'timeLimit' | 'stopped';
};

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
export type ChartPositionUse = {
  source: 'instrument' | 'browser' | 'signalk';
  stream: (typeof CHART_STREAM_KINDS)[number];
  stale: boolean;
  held: boolean;
  tier: 'ordinary' | 'degraded' | 'unusable' | null;
};
