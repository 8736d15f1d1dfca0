import type {
  InventoryState,
  NmeaSource,
  NmeaSourceKind,
  SourceTier,
} from '../../../src/instruments/feeds/feed-records.ts';
import { whereOf } from '../../../src/instruments/feeds/feed-records.ts';
import {
  INSTRUMENT_KINDS,
  type InstrumentKind,
} from '../../../src/instruments/feeds/instrument-kinds.ts';
import { Listeners } from '../../../src/lib/listeners.ts';
import type {
  DetectedSource,
  DetectionPass,
  DetectionScope,
} from './detection/instrument-detect.ts';
import type { RememberedSource } from './records/instrument-mode.ts';
import { formatOf } from './records/nmea-source.ts';
import { sourceLabel } from './source-label.ts';
import type { SummaryDevice } from './source-summary.ts';

const REGISTRY_MAX_SOURCES = 32;

const SCOPE_OF: Readonly<Record<NmeaSourceKind, DetectionScope>> = {
  can: 'can',
  serial: 'serial',
  tcp: 'network',
  udp: 'network',
  signalk: 'network',
};

/** One source of the boat that is known now. */
export interface InstrumentRecord {
  id: string;
  transport: NmeaSourceKind;
  protocol: DetectedSource['protocol'];
  tier: SourceTier;
  state: InventoryState;
  reason: string | null;
  label: string;
  where: string;
  source: NmeaSource | null;
  devices: readonly SummaryDevice[];
  /** When each kind of data was last heard; null for never. */
  carries: Readonly<Record<InstrumentKind, number | null>>;
  foundAt: number;
}

/** Ids of the sources that automatic mode reads. */
export interface ChosenSources {
  position: string | null;
  ais: string | null;
}

export interface RegistrySnapshot {
  sources: readonly InstrumentRecord[];
  chosen: ChosenSources;
}

/** The sources that detection has found, and those that the user picked earlier. */
export class InstrumentRegistry {
  readonly #now: () => number;
  readonly #listeners = new Listeners<RegistrySnapshot>();
  #records: ReadonlyMap<string, InstrumentRecord> = new Map();
  #chosen: ChosenSources = { position: null, ais: null };

  constructor(now: () => number = Date.now) {
    this.#now = now;
  }

  get(id: string): InstrumentRecord | null {
    return this.#records.get(id) ?? null;
  }

  snapshot(): RegistrySnapshot {
    return { sources: [...this.#records.values()], chosen: this.#chosen };
  }

  readonly subscribe = this.#listeners.add;

  /** What a pass has looked for and not found is gone, unless it is held: read now, or picked. */
  apply({ scope, sources, held }: Omit<DetectionPass, 'isWhole'>): void {
    const records = new Map(
      [...this.#records].filter(
        ([id, { transport }]) => held.has(id) || !scope.has(SCOPE_OF[transport]),
      ),
    );
    const mayGo = ({ id, tier }: InstrumentRecord) => tier === 'network' && !held.has(id);
    for (const source of sources) {
      // One that says nothing just now is read as soon as it speaks.
      const isMute = source.state !== 'identified' && held.has(source.id);
      if (isMute && records.has(source.id)) continue;
      if (!records.has(source.id) && !hasRoom(records, source.tier === 'wired' && mayGo)) continue;
      records.set(source.id, this.#recordOf(source));
    }
    this.#records = records;
    this.#publish();
  }

  /** Network sources that were picked before this launch, until detection finds them. */
  remember(sources: readonly RememberedSource[]): void {
    const records = new Map(this.#records);
    const mayGo = ({ id, tier }: InstrumentRecord) =>
      tier === 'network' && !sources.some((picked) => picked.id === id);
    for (const { id, label, source } of sources) {
      if (records.has(id) || (source.kind !== 'tcp' && source.kind !== 'udp')) continue;
      if (!hasRoom(records, mayGo)) continue;
      records.set(id, {
        id,
        label,
        source,
        transport: source.kind,
        where: whereOf(source),
        protocol: formatOf(source) ?? 'nmea0183',
        tier: 'network',
        state: 'identified',
        reason: null,
        devices: [],
        carries: heardAt([], this.#now()),
        foundAt: this.#now(),
      });
    }
    if (sources.every(({ id }) => this.#records.has(id) || !records.has(id))) return;
    this.#records = records;
    this.#publish();
  }

  forget(id: string): void {
    if (!this.#records.has(id)) return;
    this.#records = new Map([...this.#records].filter(([known]) => known !== id));
    const { position, ais } = this.#chosen;
    this.#chosen = {
      position: position === id ? null : position,
      ais: ais === id ? null : ais,
    };
    this.#publish();
  }

  /** Notes the kinds of data that a source has just sent. */
  heard(id: string, kinds: readonly InstrumentKind[]): void {
    const record = this.#records.get(id);
    if (!record || kinds.length === 0) return;
    const carries = heardAt(kinds, this.#now(), record.carries);
    this.#records = new Map(this.#records).set(id, { ...record, carries });
    this.#publish();
  }

  choose(chosen: ChosenSources): void {
    const { position, ais } = this.#chosen;
    if (chosen.position === position && chosen.ais === ais) return;
    this.#chosen = chosen;
    this.#publish();
  }

  #recordOf({ summary, ...found }: DetectedSource): InstrumentRecord {
    const before = this.#records.get(found.id);
    const devices = summary?.devices ?? before?.devices ?? [];
    const talkers = (summary?.devices ?? []).filter(({ by }) => by === 'talker');
    return {
      ...found,
      label: sourceLabel({ ...found, talkers: talkers.map(({ id }) => id) }),
      devices: devices.slice(0, 16),
      carries: heardAt(summary?.carries ?? [], this.#now(), before?.carries),
      foundAt: before?.foundAt ?? this.#now(),
    };
  }

  #publish(): void {
    const snapshot = this.snapshot();
    this.#listeners.tell(snapshot);
  }
}

/**
 * Whether one more record has room; a record that may go makes some, the latest first. Any machine on
 * the network can announce servers that don't exist, and no instrument aboard may go short for them.
 */
function hasRoom(
  records: Map<string, InstrumentRecord>,
  mayGo: ((record: InstrumentRecord) => boolean) | false,
): boolean {
  if (records.size < REGISTRY_MAX_SOURCES) return true;
  const leaving = mayGo && [...records.values()].findLast(mayGo);
  return leaving ? records.delete(leaving.id) : false;
}

const heardAt = (
  kinds: readonly InstrumentKind[],
  at: number,
  before?: InstrumentRecord['carries'],
): InstrumentRecord['carries'] =>
  Object.fromEntries(
    INSTRUMENT_KINDS.map((kind) => [kind, kinds.includes(kind) ? at : (before?.[kind] ?? null)]),
  ) as Record<InstrumentKind, number | null>;

/** The inventory as pages get it, without what the user picked. */
export const toPageInventory = ({ sources, chosen }: RegistrySnapshot) => ({
  sources: sources.map(({ where: _where, foundAt: _foundAt, devices, ...source }) => ({
    ...source,
    devices: devices.map(({ words, carries }) => ({ words, carries })),
  })),
  chosen,
});
