import type { Station } from '@neaps/tide-database';
import type { Database } from './database.ts';

/** Fills a new database with the tide stations of the United States' own service. */
export async function loadTideStations(database: Database): Promise<void> {
  const isEmpty = await database.own(async (sql) => {
    const { rows } = await sql.query('select from public.tide_station limit 1');
    return rows.length === 0;
  });
  if (!isEmpty) return;
  const stations = JSON.stringify(await readTideStations());
  await database.own((sql) => sql.query(insertOf('$1'), [stations]));
}

/** The same for a hosted database, as a script that may be run again with later stations. */
export async function tideStationScript(): Promise<string> {
  const stations = JSON.stringify(await readTideStations()).replaceAll("'", "''");
  return `delete from public.tide_station;\n${insertOf(`'${stations}'`)};\n`;
}

const insertOf = (stations: string): string =>
  `insert into public.tide_station
    select * from jsonb_populate_recordset(null::public.tide_station, ${stations}::jsonb)`;

async function readTideStations() {
  const { allStations } = await import('@neaps/tide-database');
  const { constituents } = await import('@neaps/tide-predictor');
  const speedOf = (name: string) => constituents[name]?.speed;
  return allStations
    .filter(({ id, kind }) => kind === 'tide' && id.startsWith('noaa/'))
    .map((station) => rowOf(station, speedOf));
}

const ownId = (id: string): string => id.replace('/', ':');

function rowOf(station: Station, speedOf: (name: string) => number | undefined) {
  const { id, name, latitude, longitude, region, offsets } = station;
  const row = {
    id: ownId(id),
    name,
    lat: latitude,
    lon: longitude,
    region,
    great_lakes: false,
    attribution: `NOAA CO-OPS · ${station.attribution}`,
  };
  if (station.type === 'subordinate' && offsets) {
    const { reference, height, time } = offsets;
    return {
      ...row,
      station_type: 'S',
      ref_station_id: ownId(reference),
      offsets: {
        ref_station_id: ownId(reference),
        height_off_high: tidy(height.high),
        height_off_low: tidy(height.low),
        height_adjusted_type: height.type === 'fixed' ? 'F' : 'R',
        time_off_high_min: time.high,
        time_off_low_min: time.low,
      },
    };
  }
  const harmonics = station.harmonic_constituents
    .filter(({ amplitude }) => amplitude > 0)
    .map(({ name, amplitude, phase }) => ({
      name,
      amplitude_m: tidy(amplitude),
      phase_utc_deg: tidy(phase),
      speed_dph: speedOf(name),
    }));
  return {
    ...row,
    station_type: 'R',
    harmonics: harmonics.length > 0 ? harmonics : null,
    datums: Object.fromEntries(
      Object.entries(station.datums).map(([datum, meters]) => [datum, tidy(meters)]),
    ),
  };
}

/** Rounds off the noise of numbers that were kept in single precision. */
const tidy = (value: number): number => Number(value.toPrecision(7));
