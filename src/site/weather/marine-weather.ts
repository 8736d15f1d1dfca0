import { elapsedMs } from '../../lib/elapsed.ts';
import type { ConditionsFailure } from '../backend/transports/conditions-transport.ts';
import {
  type ConditionsObservation,
  observationAgeMs,
  observationDegraded,
  observationStale,
} from '../backend/transports/observation.ts';
import { bulletinExpiry, type ForecastCurrency, forecastCurrency } from './forecast-currency.ts';
import { liveHazards, retiredHazards } from './hazard-state.ts';
import type { AlertsAnswer, NwsHazard } from './hazards.ts';
import type { MarineZone } from './marine-zone.ts';
import type { NwsError, ZoneForecast } from './nws-client.ts';

export type NwsFailure = 'offline' | 'noZone' | NwsError['code'];

/** What is known of one part of the weather. Its data stay while they are fetched anew. */
export interface WeatherAnswer<Data, Failure> {
  status: 'idle' | 'loading' | 'ready' | 'failed';
  failure: Failure | null;
  data: Data | null;
}

/** The answers of the weather services as they were fetched. */
export interface FetchedWeather {
  zone: MarineZone | null;
  alerts: WeatherAnswer<AlertsAnswer & { fetchedAt: number }, NwsFailure>;
  forecast: WeatherAnswer<ZoneForecast, NwsFailure>;
  conditions: WeatherAnswer<ConditionsObservation, ConditionsFailure>;
}

/** What the panel shows at one moment: ages and expired warnings are taken into account. */
export interface MarineWeather {
  now: number;
  zone: MarineZone | null;
  warnings: Omit<FetchedWeather['alerts'], 'data'> & {
    live: readonly NwsHazard[];
    retired: readonly NwsHazard[];
    /** Since they were checked; null when that can't be told. */
    ageMs: number | null;
    stale: boolean;
  };
  forecast: FetchedWeather['forecast'] & { currency: ForecastCurrency | null };
  conditions: Omit<FetchedWeather['conditions'], 'data'> & {
    observation: ConditionsObservation | null;
    ageMs: number | null;
    stale: boolean;
    degraded: boolean;
  };
}

const WARNINGS_STALE_MS = 600_000;

export function marineWeatherAt(fetched: FetchedWeather, clock: number): MarineWeather {
  const { zone, alerts, forecast, conditions } = fetched;
  const now = clock + clockError(alerts.data);
  return {
    now,
    zone,
    warnings: warningsAt(alerts, clock, now),
    forecast: { ...forecast, currency: forecast.data && currencyOf(forecast.data, now) },
    conditions: conditionsAt(conditions, now),
  };
}

function warningsAt(
  { status, failure, data }: FetchedWeather['alerts'],
  clock: number,
  now: number,
): MarineWeather['warnings'] {
  // Never finite once the clock has been set back behind the moment of the fetch.
  const age = data ? elapsedMs(data.fetchedAt, clock) : null;
  const hazards = data?.hazards ?? [];
  return {
    status,
    failure,
    live: liveHazards(hazards, now),
    retired: retiredHazards(hazards, now),
    ageMs: Number.isFinite(age) ? age : null,
    stale: status !== 'loading' && age !== null && age >= WARNINGS_STALE_MS,
  };
}

const currencyOf = ({ segment, issued }: ZoneForecast, now: number): ForecastCurrency =>
  forecastCurrency(issued, bulletinExpiry(segment.expiryRaw, issued ?? now), now);

const conditionsAt = (
  { status, failure, data }: FetchedWeather['conditions'],
  now: number,
): MarineWeather['conditions'] => ({
  status,
  failure,
  observation: data,
  ageMs: data && observationAgeMs(data, now),
  stale: data !== null && observationStale(data, now),
  degraded: data !== null && observationDegraded(data),
});

/**
 * How far the device's clock is off: it is behind when the list of warnings was looked through later than
 * it came, and ahead when a message that still counted there had run out on the way.
 */
function clockError(data: FetchedWeather['alerts']['data']): number {
  if (!data || data.updated === null) return 0;
  const { updated, fetchedAt, hazards } = data;
  const isAhead = hazards.some(
    ({ expires }) => expires !== null && expires > updated && expires <= fetchedAt,
  );
  return isAhead ? updated - fetchedAt : Math.max(0, updated - fetchedAt);
}
