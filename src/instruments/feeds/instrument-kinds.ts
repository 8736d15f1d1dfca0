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

const KINDS_OF = new Map<string, InstrumentKind[]>();
for (const kind of INSTRUMENT_KINDS)
  for (const formatter of FORMATTERS_OF[kind])
    KINDS_OF.set(formatter, [...(KINDS_OF.get(formatter) ?? []), kind]);
const NONE: readonly InstrumentKind[] = [];

/** What one NMEA 0183 sentence carries. */
export function kindsOfSentence(line: string): readonly InstrumentKind[] {
  const address = /^[$!]([^,]{5})(?:,|$)/.exec(line)?.[1];
  return (address && KINDS_OF.get(address.slice(2).toUpperCase())) || NONE;
}

export const orderedKinds = (kinds: ReadonlySet<InstrumentKind>): InstrumentKind[] =>
  INSTRUMENT_KINDS.filter((kind) => kinds.has(kind));
