import { distanceAndBearing, METRES_PER_NM } from '../../../src/lib/geodesy.ts';
import type { Reply } from '../call.ts';
import { holds } from '../charted/box.ts';
import { numbersIn, SESSION_ERRORS } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';
import { readingsOf } from '../weather/readings.ts';
import { seaWeatherAt } from '../weather/sea-weather.ts';
import { FIELDS, newestReportMs, STATIONS, type Station } from '../weather/stations.ts';

const FARTHEST_NM = 60;

/** The newest report of the nearest weather station, or of one that was chosen. */
export const handle: ServerFunction = async (call, { accounts, charts }) => {
  if (call.method !== 'GET') return refuse(405, { error: 'method_not_allowed' });
  const bearer = await accounts.bearer(call.headers);
  if (bearer.kind !== 'signed-in') return refuse(401, { error: SESSION_ERRORS[bearer.kind] });
  const { query } = call;
  const lat = numbersIn(query, 'lat', 1)?.[0];
  const lon = numbersIn(query, 'lon', 1)?.[0];
  if (lat === undefined || lon === undefined) return refuse(400, { error: 'missing_position' });

  const now = Date.now();
  const inRange = STATIONS.map((station) => reportOf(station, lat, lon, now))
    .filter(({ distance_nm }) => distance_nm <= FARTHEST_NM)
    .sort((one, other) => one.distance_nm - other.distance_nm);
  const chosen = query.get('station');
  const nearest = chosen ? inRange.find(({ id }) => id === chosen) : inRange[0];
  if (!nearest) {
    if (chosen) return refuse(404, { error: 'no_observation', code: 'station_out_of_range' });
    const { coverage } = await charts();
    const isCharted = coverage.some(({ bbox }) => holds(bbox, lon, lat));
    const code = isCharted ? 'no_station_in_range' : 'out_of_coverage';
    return refuse(404, { error: 'no_observation', code });
  }

  const units = query.get('units') === 'metric' ? 'metric' : 'imperial';
  const { age_minutes, reports, measuredAt, ...station } = nearest;
  const weather = seaWeatherAt(measuredAt, station.lon, station.lat);
  return {
    status: 200,
    body: {
      station,
      observed: { time: new Date(measuredAt).toISOString(), age_minutes },
      conditions: readingsOf(nearest, weather, units === 'imperial'),
      unavailable: FIELDS.filter((field) => !reports.includes(field)),
      nearby: inRange
        .filter((other) => other !== nearest)
        .map(({ measuredAt: _measuredAt, ...other }) => other),
      units,
      dataQuality: 'live',
      attribution: `Invented sample observations · ${station.owner}`,
      disclaimer: 'Invented sample data. Not for navigation.',
    },
  };
};

function reportOf({ everyMinutes, ...station }: Station, lat: number, lon: number, now: number) {
  const range = distanceAndBearing(lat, lon, station.lat, station.lon);
  const measuredAt = newestReportMs({ everyMinutes }, now);
  return {
    ...station,
    distance_nm: Math.round((range.distanceMeters / METRES_PER_NM) * 10) / 10,
    bearing_deg: Math.round(range.initialBearingDegreesTrue),
    measuredAt,
    age_minutes: Math.floor((now - measuredAt) / 60_000),
  };
}

const refuse = (status: number, body: { error: string; code?: string }): Reply => ({
  status,
  body,
});
