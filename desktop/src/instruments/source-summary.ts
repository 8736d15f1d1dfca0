import {
  type InstrumentKind,
  kindsOfSentence,
  orderedKinds,
} from '../../../src/instruments/feeds/instrument-kinds.ts';
import { DeviceClaims } from '../../../src/instruments/n2k/device-claims.ts';
import { isN2kLine, pgnOfLine, sourceOfLine } from '../../../src/instruments/n2k/frame.ts';
import { kindsOfPgn } from '../../../src/instruments/n2k/pgn-policy.ts';
import { talkerOfSentence, talkerWords } from '../../../src/instruments/nmea/talkers.ts';

/** Talkers listed of one sample, and as many addresses. */
const MAX_DEVICES = 16;

/** One device heard in a sample: an NMEA 0183 talker, or an address on an NMEA 2000 bus. */
export interface SummaryDevice {
  by: 'talker' | 'address';
  id: string;
  /** The device as the user reads it, by its own claims. */
  words: string;
  carries: InstrumentKind[];
}

/** What a sample of lines carries, and who sent it. */
export interface SourceSummary {
  carries: InstrumentKind[];
  devices: SummaryDevice[];
  lines: number;
}

export function summarize(lines: readonly string[], now?: () => number): SourceSummary {
  const carries = new Set<InstrumentKind>();
  const talkers = new Map<string, Set<InstrumentKind>>();
  const addresses = new Map<number, Set<InstrumentKind>>();
  const claims = new DeviceClaims(now);

  for (const line of lines) {
    if (isN2kLine(line)) {
      claims.accept(line);
      const pgn = pgnOfLine(line);
      const address = sourceOfLine(line);
      const device = pgn === null || address === null ? null : listed(addresses, address);
      if (device && pgn !== null) addAll(kindsOfPgn(pgn), device, carries);
    } else {
      const talker = talkerOfSentence(line);
      addAll(kindsOfSentence(line), carries, talker ? listed(talkers, talker) : null);
    }
  }

  const byTalker = [...talkers]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([talker, kinds]) => ({
      by: 'talker' as const,
      id: talker,
      words: `${talkerWords(talker)} (${talker})`,
      carries: orderedKinds(kinds),
    }));
  const byAddress = [...addresses]
    .sort(([a], [b]) => a - b)
    .map(([address, kinds]) => ({
      by: 'address' as const,
      id: String(address),
      words: addressWords(address, claims),
      carries: orderedKinds(kinds),
    }));
  return {
    carries: orderedKinds(carries),
    devices: [...byTalker, ...byAddress],
    lines: lines.length,
  };
}

function addressWords(address: number, claims: DeviceClaims): string {
  const { manufacturer, model } = claims.of(address);
  const claimed = [manufacturer, model].filter(Boolean).join(' · ');
  return claimed ? `${claimed} (address ${address})` : `device at address ${address}`;
}

/** The kinds of a device, which is listed when there is room; null when there is none. */
function listed<Id>(devices: Map<Id, Set<InstrumentKind>>, id: Id): Set<InstrumentKind> | null {
  const known = devices.get(id);
  if (known || devices.size >= MAX_DEVICES) return known ?? null;
  const kinds = new Set<InstrumentKind>();
  devices.set(id, kinds);
  return kinds;
}

function addAll(
  kinds: readonly InstrumentKind[],
  ...sets: readonly (Set<InstrumentKind> | null)[]
): void {
  for (const set of sets) for (const kind of kinds) set?.add(kind);
}
