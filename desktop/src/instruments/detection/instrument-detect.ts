import type {
  DiscoveryCandidate,
  DiscoveryResult,
  GatewayFormat,
  InventoryState,
  NmeaSource,
  NmeaSourceKind,
  SerialDeviceInfo,
  SourceTier,
  WireProtocol,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { whereOf } from '../../../../src/instruments/feeds/feed-records.ts';
import type { CanLink } from '../feeds/can-interfaces.ts';
import { type SourceSummary, summarize } from '../source-summary.ts';
import { linesOf } from './gateway-sniff.ts';
import type { SerialProbeResult } from './serial-probe.ts';
import type { UdpSender } from './udp-probe.ts';

/** Where detection looks. */
export type DetectionScope = 'can' | 'serial' | 'network';

export interface DetectedSource {
  /** The transport, a colon and `where`. */
  id: string;
  transport: NmeaSourceKind;
  tier: SourceTier;
  state: InventoryState;
  /** Why a closed source is closed. */
  reason: string | null;
  protocol: WireProtocol | 'can' | 'signalk' | null;
  /** What opens it; null when it can't be read without further setup. */
  source: NmeaSource | null;
  where: string;
  /** What was found in the sample that identified the source. */
  summary: SourceSummary | null;
}

export interface DetectionPass {
  scope: ReadonlySet<DetectionScope>;
  sources: DetectedSource[];
  /** Sources that were left alone because they are being read. */
  held: ReadonlySet<string>;
  /** False when the time ran out before every address on the network was asked. */
  isWhole: boolean;
}

export interface DetectionDeps {
  listCan(): Promise<readonly CanLink[]>;
  listSerial(): Promise<readonly SerialDeviceInfo[]>;
  /** A device that could not be read before is listened to for longer. */
  probeSerial(path: string, cut: AbortSignal, isSecondLook: boolean): Promise<SerialProbeResult>;
  probeUdp(cut: AbortSignal): Promise<readonly UdpSender[]>;
  /** Tells the raw sample of every TCP candidate beside its answer. */
  searchNetwork(
    onSample: (host: string, port: number, raw: string) => void,
    cut: AbortSignal,
  ): Promise<DiscoveryResult>;
  /** Tells of a device before the pass is over: a silent one beside it takes long. */
  onIdentified?(source: DetectedSource): void;
  excluded: ReadonlySet<string>;
  /** Sources that are being read now. */
  live: ReadonlySet<string>;
}

/** Serial devices that are listened to at once. */
const SERIAL_CONCURRENCY = 4;

const TRANSPORT_ORDER: readonly NmeaSourceKind[] = ['can', 'serial', 'tcp', 'udp', 'signalk'];

/**
 * Looks once for instruments. What can't be listed or listened to is not found; only a search of the
 * network that fails is a failure. Cut short, it closes all it has opened before it answers.
 */
export async function detect(
  scope: ReadonlySet<DetectionScope>,
  deps: DetectionDeps,
  cut: AbortSignal,
): Promise<DetectionPass> {
  const { excluded, live } = deps;
  const isFree = ({ id }: { id: string }) => !excluded.has(id) && !live.has(id);
  const held = new Set(live);
  const [can, serial, network] = await Promise.all([
    scope.has('can') ? detectCan(deps) : [],
    scope.has('serial') ? detectSerial(deps, isFree, held, cut) : [],
    scope.has('network') ? detectNetwork(deps, cut) : { sources: [], isWhole: true },
  ]);
  const sources = [...can, ...serial, ...network.sources].filter(isFree).sort(bySourceOrder);
  return { scope, sources, held, isWhole: network.isWhole };
}

async function detectCan({ listCan }: DetectionDeps): Promise<DetectedSource[]> {
  // What can't be listed isn't there to be read.
  const links = await listCan().catch(() => []);
  return links.map(({ name, up }) =>
    up
      ? identified({ kind: 'can', interface: name }, 'can', null)
      : found('can', name, { state: 'closed', reason: 'interfaceDown', protocol: 'can' }),
  );
}

async function detectSerial(
  { listSerial, probeSerial, onIdentified }: DetectionDeps,
  isFree: (source: { id: string }) => boolean,
  /** A feed can take a device while this looks for it. */
  held: Set<string>,
  cut: AbortSignal,
): Promise<DetectedSource[]> {
  // What can't be listed isn't there to be read.
  const devices = await listSerial().catch(() => []);
  const waiting = devices.filter(({ path, usb }) => usb && isFree({ id: idOf('serial', path) }));
  const sources: DetectedSource[] = [];
  const work = async () => {
    for (let next = waiting.shift(); next && !cut.aborted; next = waiting.shift()) {
      const probe = await probeSerial(next.path, cut, false);
      if (probe.state === 'readHere') {
        held.add(idOf('serial', next.path));
        continue;
      }
      const source = fromSerial(next.path, probe);
      sources.push(source);
      if (source.state === 'identified' && !cut.aborted) onIdentified?.(source);
    }
  };
  await Promise.all(Array.from({ length: SERIAL_CONCURRENCY }, work));
  return sources;
}

async function detectNetwork(
  { probeUdp, searchNetwork }: DetectionDeps,
  cut: AbortSignal,
): Promise<Pick<DetectionPass, 'sources' | 'isWhole'>> {
  const samples = new Map<string, string>();
  const keepSample = (host: string, port: number, raw: string) =>
    samples.set(`${host}:${port}`, raw);
  const [senders, search] = await Promise.all([
    probeUdp(cut).catch((): readonly UdpSender[] => []),
    searchNetwork(keepSample, cut),
  ]);
  const sources = [
    ...senders.map(({ host, port, protocol, sample }) =>
      fromSample({ kind: 'udp', host, port }, protocol, sample),
    ),
    ...search.candidates.map((candidate) =>
      fromCandidate(candidate, samples.get(`${candidate.host}:${candidate.port}`) ?? ''),
    ),
  ];
  return { sources, isWhole: search.ended === 'complete' };
}

export function fromSerial(
  path: string,
  probe: Exclude<SerialProbeResult, { state: 'readHere' }>,
): DetectedSource {
  switch (probe.state) {
    case 'identified': {
      const { protocol, baud, sample } = probe;
      return fromSample({ kind: 'serial', path, baud }, protocol, sample);
    }
    case 'idleGateway':
      return found('serial', path, { state: probe.state, protocol: probe.format });
    case 'closed':
      return found('serial', path, probe);
    default:
      return found('serial', path, { state: probe.state });
  }
}

function fromCandidate(candidate: DiscoveryCandidate, raw: string): DetectedSource {
  const { host, port } = candidate;
  return candidate.kind === 'signalk'
    ? identified({ kind: 'signalk', host, port }, 'signalk', null)
    : fromSample({ kind: 'tcp', host, port }, candidate.protocol, raw);
}

type LineSource = Extract<NmeaSource, { format?: GatewayFormat }>;

function fromSample(
  source: LineSource,
  protocol: WireProtocol | null,
  sample: string,
): DetectedSource {
  if (!protocol)
    return found(source.kind, whereOf(source), { state: sample ? 'unreadable' : 'silent' });
  const summary = summarize(linesOf(protocol, sample));
  const format = protocol === 'nmea0183' ? {} : { format: protocol };
  return identified({ ...source, ...format }, protocol, summary);
}

const identified = (
  source: NmeaSource,
  protocol: DetectedSource['protocol'],
  summary: SourceSummary | null,
): DetectedSource =>
  found(source.kind, whereOf(source), { state: 'identified', protocol, source, summary });

const found = (
  transport: NmeaSourceKind,
  where: string,
  what: Pick<DetectedSource, 'state'> & Partial<DetectedSource>,
): DetectedSource => ({
  id: idOf(transport, where),
  transport,
  tier: tierOf(transport),
  reason: null,
  protocol: null,
  source: null,
  where,
  summary: null,
  ...what,
});

export const idOf = (transport: NmeaSourceKind, where: string): string => `${transport}:${where}`;

export const tierOf = (transport: NmeaSourceKind): SourceTier =>
  transport === 'can' || transport === 'serial' ? 'wired' : 'network';

function bySourceOrder(a: DetectedSource, b: DetectedSource): number {
  const byTransport = TRANSPORT_ORDER.indexOf(a.transport) - TRANSPORT_ORDER.indexOf(b.transport);
  return byTransport || (a.where < b.where ? -1 : 1);
}
