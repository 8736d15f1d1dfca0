import type { ConditionsFailure } from '../backend/transports/conditions-transport.ts';
import type { WeatherNoticeWords } from './weather-words.ts';

export const CONDITIONS_WORDS = {
  heading: 'OBSERVED CONDITIONS',
  note: 'Measurements from the nearest reporting NDBC station, relayed as received. A buoy report describes that buoy at the time it transmitted, not necessarily the water you are in now. VEVErer measures nothing and does not assess what it relays.',
  loading: 'READING THE NEAREST STATION…',
  stale:
    'This report is old enough that it may no longer describe conditions at the station, and the station may have stopped transmitting.',
  noTime:
    'VEVErer could not read a time from this report, so it cannot say how old the measurement is. It is being treated as old.',
  degraded: 'The service flagged this report as something other than a live reading.',
  reportedBy: 'AS REPORTED BY',
  noName: 'STATION NAME NOT GIVEN IN THIS REPORT',
  noUnit: 'UNIT NOT GIVEN IN THIS REPORT',
  unavailable: 'THIS STATION DOES NOT REPORT',
  unavailableNote:
    'Most stations measure only some of these. A measurement absent here was not taken — it is not a reading of zero.',
  nearby: 'OTHER STATIONS IN RANGE',
  nearbyNote:
    'About a fifth of stations report waves, so the nearest station and the nearest one reporting what you need are often different buoys.',
  attribution: (owner: string | null) =>
    `NOAA / NDBC · ${owner ?? 'OPERATOR NOT GIVEN IN THIS REPORT'}`,
} as const;

const FIELD_LABELS = new Map([
  ['windDirection', 'WIND DIRECTION'],
  ['windSpeed', 'WIND'],
  ['windGust', 'GUST'],
  ['waveHeight', 'WAVE HEIGHT'],
  ['dominantWavePeriod', 'DOMINANT PERIOD'],
  ['averageWavePeriod', 'AVERAGE PERIOD'],
  ['waveDirection', 'WAVE DIRECTION'],
  ['pressure', 'PRESSURE'],
  ['pressureTendency', 'PRESSURE TENDENCY'],
  ['airTemperature', 'AIR TEMP'],
  ['waterTemperature', 'WATER TEMP'],
  ['dewPoint', 'DEW POINT'],
  ['visibility', 'VISIBILITY'],
]);

/** What the service calls a reading, in words; a name that isn't known is taken apart. */
export const weatherFieldLabel = (field: string): string =>
  FIELD_LABELS.get(field) ??
  field
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .toUpperCase();

export const weatherFieldLabels = (fields: readonly string[]): string =>
  fields.map(weatherFieldLabel).join(' · ');

/** "4.2 NM, 045°" */
export function rangeWords(distanceNm: number | null, bearingDeg: number | null): string {
  if (distanceNm === null) return 'DISTANCE FROM YOU NOT GIVEN';
  const distance = `${distanceNm < 10 ? distanceNm.toFixed(1) : Math.round(distanceNm)} NM`;
  if (bearingDeg === null) return distance;
  return `${distance}, ${String(Math.round(bearingDeg) % 360).padStart(3, '0')}°`;
}

export const readingText = (value: number, unit: string | null): string =>
  [Math.round(value * 10) / 10, unit].filter((part) => part !== null).join(' ');

const FAILURES: Readonly<Partial<Record<ConditionsFailure, WeatherNoticeWords>>> = {
  noStationInRange: {
    headline: 'NO REPORTING STATION IN RANGE',
    body: 'No NDBC station within range of this position was transmitting when VEVErer asked. That is a statement about the buoy network, not about the sea here. There is no measurement to show, which is not the same as a measurement of nothing.',
  },
  outOfCoverage: {
    headline: 'OUTSIDE OBSERVED-CONDITIONS COVERAGE',
    body: 'ZAVO does not serve buoy observations for this position. That is a statement about our coverage, not about the sea here.',
  },
  stationUnavailable: {
    headline: 'THAT STATION IS NOT REPORTING',
    body: 'The station you picked was not transmitting when VEVErer asked. This says nothing about other stations near you, and nothing about the sea here.',
  },
  offline: {
    headline: 'CONDITIONS NOT CHECKED',
    body: 'Observed conditions need a connection. VEVErer is not showing an older reading, because a measurement from an hour ago is not a measurement of now. Nothing here is a statement about the sea.',
  },
  unreadable: {
    headline: 'CONDITIONS UNAVAILABLE',
    body: 'VEVErer reached the observation service but could not read the reply. That is a fault in VEVErer, not a problem with your connection. Nothing here is a statement about the sea.',
  },
  rateLimited: {
    headline: 'TOO MANY CONDITION CHECKS',
    body: 'VEVErer has asked for observations more often than this account may. The reading will be available again shortly. Nothing here is a statement about the sea.',
  },
  unauthenticated: {
    headline: 'SESSION EXPIRED',
    body: 'Observed conditions need a signed-in session. Sign in again to read them. Nothing here is a statement about the sea.',
  },
  brokerCredentialRejected: {
    headline: 'CONDITIONS UNAVAILABLE — A FAULT ON OUR SIDE',
    body: "VEVErer's own credential was refused by the observation service, so no station was queried. That is a configuration fault in VEVErer that you cannot work around, not a limit on your account. Nothing here is a statement about the sea.",
  },
};

export const conditionsFailureCopy = (failure: ConditionsFailure | null): WeatherNoticeWords =>
  (failure && FAILURES[failure]) ?? {
    headline: 'CONDITIONS UNAVAILABLE',
    body: 'VEVErer could not reach the observation service. Nothing here is a statement about the sea.',
  };
