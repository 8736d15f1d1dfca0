/** The kinds of data that an instrument can send, in the order in which lists name them. */
export const INSTRUMENT_KINDS = [
  'position',
  'cog',
  'sog',
  'heading',
  'depth',
  'speed',
  'wind',
  'engine',
  'ais',
] as const;
export type InstrumentKind = (typeof INSTRUMENT_KINDS)[number];

/** NMEA 0183 formatters: the three letters after the talker. */
export const POSITION_SENDING_FORMATTERS = ['RMC', 'GGA', 'GLL', 'GNS'] as const;
export const HEADING_FORMATTERS = ['HDT', 'HDG', 'HDM', 'THS'] as const;
export const DEPTH_FORMATTERS = ['DBT', 'DPT', 'DBS'] as const;
export const AIS_FORMATTERS = ['VDM', 'VDO'] as const;

const FORMATTERS_OF: Readonly<Record<InstrumentKind, readonly string[]>> = {
  position: POSITION_SENDING_FORMATTERS,
  cog: ['RMC', 'VTG'],
  sog: ['RMC', 'VTG'],
  heading: HEADING_FORMATTERS,
  depth: DEPTH_FORMATTERS,
  speed: ['VHW'],
  wind: ['MWV', 'MWD', 'VWR', 'VWT'],
  engine: ['RPM'],
  ais: AIS_FORMATTERS,
};

const PGNS_OF: Readonly<Record<InstrumentKind, readonly number[]>> = {
  position: [129025, 129029],
  cog: [129026],
  sog: [129026],
  heading: [127250],
  depth: [128267],
  speed: [128259],
  wind: [130306],
  engine: [127488, 127489],
  ais: [129038, 129039, 129040, 129794, 129809, 129810],
};

const FORMATTER_KINDS = kindsByKey(FORMATTERS_OF);
const PGN_KINDS = kindsByKey(PGNS_OF);
const NONE: readonly InstrumentKind[] = [];

/** What one NMEA 0183 sentence carries. */
export function kindsOfSentence(line: string): readonly InstrumentKind[] {
  const address = /^[$!]([^,]{5})(?:,|$)/.exec(line)?.[1];
  return (address && FORMATTER_KINDS.get(address.slice(2).toUpperCase())) || NONE;
}

/** What an NMEA 2000 message of this PGN carries. */
export const kindsOfPgn = (pgn: number): readonly InstrumentKind[] => PGN_KINDS.get(pgn) ?? NONE;

export const orderedKinds = (kinds: ReadonlySet<InstrumentKind>): InstrumentKind[] =>
  INSTRUMENT_KINDS.filter((kind) => kinds.has(kind));

function kindsByKey<Key>(keysOf: Readonly<Record<InstrumentKind, readonly Key[]>>) {
  const kinds = new Map<Key, InstrumentKind[]>();
  for (const kind of INSTRUMENT_KINDS) {
    for (const key of keysOf[kind]) kinds.set(key, [...(kinds.get(key) ?? []), kind]);
  }
  return kinds;
}
