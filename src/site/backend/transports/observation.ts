import {
  asRecord,
  type Fields,
  finiteOrNull,
  membersOf,
  readEach,
  textOrNull,
} from '../../../lib/unknown-values.ts';
import { filledTextOrNull, textList } from './answer-values.ts';

export const OBSERVATION_STALE_MS = 90 * 60_000;

export interface ObservationStation {
  id: string;
  name: string | null;
  owner: string | null;
  type: string | null;
  lat: number | null;
  lon: number | null;
  distanceNm: number | null;
  bearingDeg: number | null;
}

export interface ObservationReading {
  value: number;
  unit: string | null;
}

export interface NearbyStation extends ObservationStation {
  /** The names of what it reports. */
  reports: readonly string[];
  ageMinutes: number | null;
}

/** What one station last reported, in its issuer's own words and units. */
export interface ConditionsObservation {
  station: ObservationStation;
  /** Milliseconds since the epoch. */
  observedAt: number | null;
  serverAgeMinutes: number | null;
  conditions: Readonly<Record<string, ObservationReading>>;
  /** The names of the readings that the station does not report. */
  unavailable: readonly string[];
  nearby: readonly NearbyStation[];
  units: string | null;
  dataQuality: string | null;
  attribution: string | null;
  disclaimer: string | null;
}

/** Null unless the answer names its station. */
export function readObservation(value: unknown): ConditionsObservation | null {
  const body = membersOf(value);
  const station = readStation(body.station);
  if (!station) return null;
  const observed = membersOf(body.observed);
  return {
    station,
    observedAt: finiteOrNull(Date.parse(textOrNull(observed.time) ?? '')),
    serverAgeMinutes: ageMinutesOf(observed),
    conditions: readConditions(membersOf(body.conditions)),
    unavailable: textList(body.unavailable),
    nearby: readEach(body.nearby, readNearby),
    units: filledTextOrNull(body.units),
    dataQuality: filledTextOrNull(body.dataQuality ?? body.data_quality),
    attribution: filledTextOrNull(body.attribution),
    disclaimer: filledTextOrNull(body.disclaimer),
  };
}

type Dated = Pick<ConditionsObservation, 'observedAt'>;

export const observationAgeMs = ({ observedAt }: Dated, now: number): number | null =>
  observedAt === null ? null : Math.max(0, now - observedAt);

/** An observation of unknown age is as stale as an old one. */
export function observationStale(observation: Dated, now: number): boolean {
  const age = observationAgeMs(observation, now);
  return age === null || age >= OBSERVATION_STALE_MS;
}

export const observationDegraded = ({
  dataQuality,
}: Pick<ConditionsObservation, 'dataQuality'>): boolean =>
  dataQuality !== null && dataQuality !== 'live';

function readStation(value: unknown): ObservationStation | null {
  const station = asRecord(value);
  const id = filledTextOrNull(station?.id);
  if (!station || id === null) return null;
  return {
    id,
    name: filledTextOrNull(station.name),
    owner: filledTextOrNull(station.owner),
    type: filledTextOrNull(station.type),
    lat: finiteOrNull(station.lat),
    lon: finiteOrNull(station.lon),
    distanceNm: finiteOrNull(station.distance_nm) ?? finiteOrNull(station.distanceNm),
    bearingDeg: finiteOrNull(station.bearing_deg) ?? finiteOrNull(station.bearingDeg),
  };
}

function readNearby(value: unknown): NearbyStation | null {
  const station = readStation(value);
  const entry = membersOf(value);
  return (
    station && { ...station, reports: textList(entry.reports), ageMinutes: ageMinutesOf(entry) }
  );
}

function readConditions(conditions: Fields): Record<string, ObservationReading> {
  const readings = Object.entries(conditions).flatMap(([name, value]) => {
    const reading = membersOf(value);
    const amount = finiteOrNull(reading.value);
    return amount === null
      ? []
      : [[name, { value: amount, unit: filledTextOrNull(reading.unit) }] as const];
  });
  return Object.fromEntries(readings);
}

const ageMinutesOf = (entry: Fields): number | null =>
  finiteOrNull(entry.age_minutes) ?? finiteOrNull(entry.ageMinutes);
