/** What a station can report, by the name under which it is sent. */
export const FIELDS = [
  'windDirection',
  'windSpeed',
  'windGust',
  'waveHeight',
  'dominantWavePeriod',
  'averageWavePeriod',
  'waveDirection',
  'pressure',
  'pressureTendency',
  'airTemperature',
  'waterTemperature',
  'dewPoint',
  'visibility',
] as const;
export type Field = (typeof FIELDS)[number];

export interface Station {
  id: string;
  name: string;
  owner: string;
  type: string;
  lon: number;
  lat: number;
  reports: readonly Field[];
  everyMinutes: number;
}

const WIND: readonly Field[] = ['windDirection', 'windSpeed', 'windGust'];
const AIR: readonly Field[] = ['pressure', 'pressureTendency', 'airTemperature'];
const WAVES: readonly Field[] = [
  'waveHeight',
  'dominantWavePeriod',
  'averageWavePeriod',
  'waveDirection',
  'waterTemperature',
];

/** Invented stations, on marks of the sample charts. */
export const STATIONS: readonly Station[] = [
  {
    id: 'ZVB01',
    name: 'Offshore Data Buoy',
    owner: 'Sample Buoy Office',
    type: 'buoy',
    lon: -70.5151,
    lat: 42.441,
    reports: [...WIND, ...AIR, ...WAVES],
    everyMinutes: 60,
  },
  {
    id: 'ZVC02',
    name: 'Beacon Rock Light',
    owner: 'Sample Lights Service',
    type: 'fixed',
    lon: -70.9035,
    lat: 42.364,
    reports: [...WIND, ...AIR, 'dewPoint', 'visibility'],
    everyMinutes: 10,
  },
  {
    // Rarely heard: what it last said is often old.
    id: 'ZVC03',
    name: 'Penhallow Head Light',
    owner: 'Sample Lights Service',
    type: 'fixed',
    lon: -70.9266,
    lat: 42.4383,
    reports: WIND,
    everyMinutes: 180,
  },
  {
    id: 'ZVS04',
    name: 'Marrowbone Shelf Lightship',
    owner: 'Sample Buoy Office',
    type: 'ship',
    lon: -69.2265,
    lat: 41.8201,
    reports: [...WIND, ...WAVES],
    everyMinutes: 60,
  },
];

/** Minutes from a measurement until it can be read. */
const TRANSMISSION_MINUTES = 4;

/** When the newest report that a station has sent was measured. */
export function newestReportMs(
  { everyMinutes }: Pick<Station, 'everyMinutes'>,
  now: number,
): number {
  const every = everyMinutes * 60_000;
  return Math.floor((now - TRANSMISSION_MINUTES * 60_000) / every) * every;
}
