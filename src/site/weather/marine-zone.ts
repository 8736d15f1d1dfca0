import { isFilledText, listOf, membersOf, readEach, textOrNull } from '../../lib/unknown-values.ts';

/** A piece of water for which the weather service forecasts. */
export interface MarineZone {
  id: string;
  /** The id again when the service gives no name. */
  name: string;
  office: string | null;
  isOffshore: boolean;
}

/** The zone at a point, the one nearer the coast if there are several; null where there is none. */
export function parseNwsZones(answer: unknown): MarineZone | null {
  const zones = readEach(membersOf(answer).features, readZone);
  return zones.find(({ isOffshore }) => !isOffshore) ?? zones[0] ?? null;
}

function readZone(feature: unknown): MarineZone | null {
  const { id, name, type, cwa, gridIdentifier } = membersOf(membersOf(feature).properties);
  if (!isFilledText(id)) return null;
  return {
    id,
    name: isFilledText(name) ? name : id,
    office: textOrNull(listOf(cwa)[0]) ?? textOrNull(gridIdentifier),
    isOffshore: textOrNull(type)?.toLowerCase() === 'offshore',
  };
}

/** A kind of forecast, and the place under which the service files it. */
export interface ForecastSource {
  product: 'CWF' | 'NSH' | 'GLF' | 'OFF';
  location: string;
}

/** Forecasts for the open lakes are filed under the lake. */
const LAKES = new Map([
  ['LMZ', 'LM'],
  ['LSZ', 'LS'],
  ['LHZ', 'LH'],
  ['LEZ', 'LE'],
  ['LOZ', 'LO'],
  ['LCZ', 'SC'],
  ['SLZ', 'SL'],
]);

const ATLANTIC = ['NT1', 'NT2', 'NT3', 'NT4', 'NT5'];
const PACIFIC = ['PZ5', 'PZ6', 'PZ7', 'PZ8'];
const ALASKA = ['AER', 'ALU', 'AJK', 'AFG'];
/** Forecasts for the open sea are filed under its areas. */
const SEAS = new Map([
  ['ANZ', ATLANTIC],
  ['AMZ', ATLANTIC],
  ['GMZ', ATLANTIC],
  ['PZZ', PACIFIC],
  ['PMZ', PACIFIC],
  ['PKZ', ALASKA],
  ['PHZ', ['HFO']],
]);

/** Where the forecast of a zone may be, the likeliest first. */
export function forecastSources({ id, isOffshore }: MarineZone, office: string): ForecastSource[] {
  const prefix = id.slice(0, 3);
  const lake = LAKES.get(prefix);
  if (lake) {
    return [
      { product: 'NSH', location: office },
      { product: 'GLF', location: lake },
      { product: 'CWF', location: office },
    ];
  }
  const areas = SEAS.get(prefix) ?? [];
  const coastal = [office, ...(prefix === 'PKZ' ? ALASKA : [])];
  return [
    ...(isOffshore ? areas.map((location) => ({ product: 'OFF' as const, location })) : []),
    ...coastal.map((location) => ({ product: 'CWF' as const, location })),
    { product: 'NSH', location: office },
  ];
}
