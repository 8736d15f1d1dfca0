/*
 * Checks the body of a conditions answer and brings it into one shape, then judges how old and how
 * good the observation is. The smaller schemas for stations, ages and readings are built into one
 * large schema, whose transforms join the two spellings of a field. The functions for age and
 * staleness take the present time from the caller and read no clock.
 */
import * as v from 'valibot';
import { eachOf, finite, readerOf, record, writtenText } from '../../../lib/schema.ts';
import { finiteOrNull, membersOf } from '../../../lib/unknown-values.ts';
import { numberOrNull, texts, wordsOrNull } from './answer-values.ts';

/**
 * 5,400,000 milliseconds; an observation of exactly this age is already stale.
 */
export const OBSERVATION_STALE_MS = 90 * 60_000;

/**
 * Shared by the observed station and those nearby. Only `id` may not be null.
 */
const station = {
  id: writtenText,
  name: wordsOrNull,
  owner: wordsOrNull,
  type: wordsOrNull,
  lat: numberOrNull,
  lon: numberOrNull,
};

/** The service has written these in two ways. */
const bearings = {
  distance_nm: numberOrNull,
  distanceNm: numberOrNull,
  bearing_deg: numberOrNull,
  bearingDeg: numberOrNull,
};
const age = { age_minutes: numberOrNull, ageMinutes: numberOrNull };

/**
 * The spelling with underscores wins unless it is null, so a `distance_nm` of 0 is kept even
 * beside a `distanceNm` of 4.
 */
const observationStation = v.pipe(
  record({ ...station, ...bearings }),
  v.transform(({ distance_nm, bearing_deg, ...kept }) => ({
    ...kept,
    distanceNm: distance_nm ?? kept.distanceNm,
    bearingDeg: bearing_deg ?? kept.bearingDeg,
  })),
);

const nearbyStation = v.pipe(
  /** `reports` has the names of what it reports. */
  record({ ...station, ...bearings, ...age, reports: texts }),
  v.transform(({ distance_nm, bearing_deg, age_minutes, ...kept }) => ({
    ...kept,
    distanceNm: distance_nm ?? kept.distanceNm,
    bearingDeg: bearing_deg ?? kept.bearingDeg,
    ageMinutes: age_minutes ?? kept.ageMinutes,
  })),
);

/**
 * A reading needs a finite value but may lack its unit.
 */
const observationReading = record({ value: finite, unit: wordsOrNull });
export type ObservationReading = v.InferOutput<typeof observationReading>;
const readReading = readerOf(observationReading);

/**
 * Takes the place of an `observed` that cannot be read, so that the rest of the answer is not lost
 * with it.
 */
const NOT_OBSERVED = { time: '', age_minutes: null, ageMinutes: null };

/** What one station last reported, in its issuer's own words and units. */
const conditionsObservation = v.pipe(
  record({
    station: observationStation,
    observed: v.fallback(record({ time: v.fallback(v.string(), ''), ...age }), NOT_OBSERVED),
    conditions: v.optional(v.pipe(v.unknown(), v.transform(readReadings)), {}),
    /** The names of the readings that the station does not report. */
    unavailable: texts,
    nearby: eachOf(nearbyStation),
    units: wordsOrNull,
    dataQuality: v.optional(v.unknown()),
    data_quality: v.optional(v.unknown()),
    attribution: wordsOrNull,
    disclaimer: wordsOrNull,
  }),
  v.transform(({ observed, data_quality, ...body }) => ({
    ...body,
    /** Milliseconds since the epoch. */
    observedAt: finiteOrNull(Date.parse(observed.time)),
    serverAgeMinutes: observed.age_minutes ?? observed.ageMinutes,
    dataQuality: v.parse(wordsOrNull, body.dataQuality ?? data_quality),
  })),
);
export type ConditionsObservation = v.InferOutput<typeof conditionsObservation>;

/** Null unless the answer names its station. */
export const readObservation = readerOf(conditionsObservation);

type Dated = Pick<ConditionsObservation, 'observedAt'>;

/**
 * Null when the time is unknown. A time ahead of the device's clock gives 0 and no negative age:
 * observed at 5000 with `now` at 3000 is 0.
 */
export const observationAgeMs = ({ observedAt }: Dated, now: number): number | null =>
  observedAt === null ? null : Math.max(0, now - observedAt);

/** An observation of unknown age is as stale as an old one. */
export function observationStale(observation: Dated, now: number): boolean {
  const ageMs = observationAgeMs(observation, now);
  return ageMs === null || ageMs >= OBSERVATION_STALE_MS;
}

/**
 * A station that says nothing about its quality does not count as degraded; any word other than
 * 'live' does.
 */
export const observationDegraded = ({
  dataQuality,
}: Pick<ConditionsObservation, 'dataQuality'>): boolean =>
  dataQuality !== null && dataQuality !== 'live';

/**
 * Must stay a function declaration: the schema above takes it while the module loads, when a
 * `const` down here would not be set yet. Unreadable readings are dropped one by one, so of {
 * wind: { value: 12 }, gust: { value: null } } only `wind` stays.
 */
function readReadings(conditions: unknown): Record<string, ObservationReading> {
  const readings = Object.entries(membersOf(conditions)).map(
    ([name, value]) => [name, readReading(value)] as const,
  );
  return Object.fromEntries(
    readings.filter((entry): entry is [string, ObservationReading] => entry[1] !== null),
  );
}
