import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import type {
  ConditionsFailure,
  ConditionsTransport,
} from '../backend/transports/conditions-transport.ts';
import { useNow } from '../ui/use-now.ts';
import {
  type FetchedWeather,
  type MarineWeather,
  marineWeatherAt,
  type NwsFailure,
  type WeatherAnswer,
} from './marine-weather.ts';
import type { MarineZone } from './marine-zone.ts';
import { type NwsClient, NwsError } from './nws-client.ts';
import { useRepeated } from './use-repeated.ts';
import { SAME_PLACE_METRES } from './use-weather-place.ts';

const REFRESH_MS = 600_000;
const TICK_MS = 15_000;
/** Who only swings at anchor is still in the same zone. */
const SAME_ZONE_METRES = 200;

interface WeatherSources {
  /** Null while nobody looks: then nothing is asked. */
  nws: NwsClient | null;
  conditions: ConditionsTransport | null;
  /** Where the boat is; the same object as long as the weather is the same. */
  place: Position | null;
  /** Where she was last known to be: the next zone may begin long before the place is another one. */
  lastFix(): Position | null;
}

const IDLE = { status: 'idle', failure: null, data: null } as const;
const ASKED = { ...IDLE, status: 'loading' } as const;

/** The weather of the water that the boat is in, fetched anew every ten minutes. */
export function useMarineWeather(sources: WeatherSources): MarineWeather {
  const bulletins = useBulletins(sources);
  const observed = useObservation(sources);
  const tick = useNow(TICK_MS);
  return useMemo(
    // What has just come is newer than the last tick.
    () => marineWeatherAt({ ...bulletins, conditions: observed }, Math.max(tick, Date.now())),
    [bulletins, observed, tick],
  );
}

type Bulletins = Omit<FetchedWeather, 'conditions'>;

/** The warnings and the forecast of the boat's zone. */
function useBulletins({ nws, place, lastFix }: WeatherSources): Bulletins {
  const [bulletins, setBulletins] = useState<Bulletins>({
    zone: null,
    alerts: IDLE,
    forecast: IDLE,
  });
  const known = useRef<{ place: Position; zone: MarineZone } | null>(null);

  const refresh = useCallback(
    async (signal: AbortSignal) => {
      if (!nws || !place) return;
      const set = (change: (kept: Bulletins) => Partial<Bulletins>) => {
        if (!signal.aborted) setBulletins((kept) => ({ ...kept, ...change(kept) }));
      };
      const failAll = (failure: NwsFailure) => {
        set(() => ({ alerts: failed(failure), forecast: failed(failure) }));
        return cutOffBy(failure);
      };

      set(({ alerts, forecast }) => ({ alerts: loading(alerts), forecast: loading(forecast) }));
      const here = lastFix() ?? place;
      const movedMetres = known.current ? haversineMetres(known.current.place, here) : Infinity;
      // Creeks and harbours belong to no zone: there the water outside still counts.
      const near = movedMetres < SAME_PLACE_METRES ? known.current?.zone : null;
      let zone = near;
      let zoneFailure: NwsFailure | null = null;
      if (movedMetres > SAME_ZONE_METRES) {
        try {
          const found = await nws.zone(here.latitude, here.longitude, signal);
          if (found) known.current = { place: here, zone: found };
          zone = found ?? near;
        } catch (error) {
          zoneFailure = nwsFailureOf(error);
          // The service may still know its warnings.
          if (!near || zoneFailure !== 'http') return failAll(zoneFailure);
        }
      }
      if (!zone) return failAll('noZone');
      // What was told of the zone before must not stand under the name of this one.
      set((kept) =>
        kept.zone?.id === zone.id ? { zone } : { zone, alerts: ASKED, forecast: ASKED },
      );
      const alerts = await nws.alerts(zone.id, signal).then(
        (answer) => ready({ ...answer, fetchedAt: Date.now() }),
        (error) => failed(nwsFailureOf(error)),
      );
      set(() => ({ alerts }));
      if (signal.aborted) return;
      const forecast = await nws
        .forecast(zone, signal)
        .then(ready, (error) => failed(nwsFailureOf(error)));
      set(() => ({ forecast }));
      return cutOffBy(zoneFailure) ?? cutOffBy(alerts.failure) ?? cutOffBy(forecast.failure);
    },
    [nws, place, lastFix],
  );
  useRepeated(nws && place && refresh, REFRESH_MS);
  useEffect(() => {
    if (nws) return;
    setBulletins((kept) => ({
      ...kept,
      alerts: givenUp(kept.alerts),
      forecast: givenUp(kept.forecast),
    }));
  }, [nws]);
  return bulletins;
}

/** The nearest station's report, with its range and bearing from where she is by then. */
function useObservation({
  conditions: transport,
  place,
  lastFix,
}: WeatherSources): FetchedWeather['conditions'] {
  const [observed, setObserved] = useState<FetchedWeather['conditions']>(IDLE);
  const refresh = useCallback(
    async (signal: AbortSignal) => {
      if (!transport || !place) return;
      setObserved(loading);
      const { latitude: lat, longitude: lon } = lastFix() ?? place;
      const outcome = await transport
        .conditions({ lat, lon, signal })
        .catch(() => ({ kind: 'unavailable' as const, failure: 'network' as const }));
      if (signal.aborted) return;
      setObserved(
        outcome.kind === 'observed' ? ready(outcome.observation) : failed(outcome.failure),
      );
      return outcome.kind === 'observed' ? undefined : cutOffBy(outcome.failure);
    },
    [transport, place, lastFix],
  );
  useRepeated(transport && place && refresh, REFRESH_MS);
  useEffect(() => {
    if (!transport) setObserved(givenUp);
  }, [transport]);
  return observed;
}

/** Failures of the line, or of a service that is down for a moment: nobody has answered the question. */
const CUT_OFF: readonly (NwsFailure | ConditionsFailure | null)[] = [
  'offline',
  'network',
  'http',
  'upstream',
  'serviceUnavailable',
];
const cutOffBy = (failure: NwsFailure | ConditionsFailure | null) =>
  CUT_OFF.includes(failure) ? 'cut off' : undefined;

const loading = <Data, Failure>({ data }: WeatherAnswer<Data, Failure>) => ({
  status: 'loading' as const,
  failure: null,
  data,
});

const ready = <Data>(data: Data) => ({ status: 'ready' as const, failure: null, data });

/** Older data don't outlive a failure: nobody knows what has changed since. */
const failed = <Failure>(failure: Failure) => ({ status: 'failed' as const, failure, data: null });

/** As it was before a fetch that nobody waits for any more. */
const givenUp = <Data, Failure>(
  section: WeatherAnswer<Data, Failure>,
): WeatherAnswer<Data, Failure> =>
  section.status === 'loading' ? { ...section, status: section.data ? 'ready' : 'idle' } : section;

function nwsFailureOf(error: unknown): NwsFailure {
  if (navigator.onLine === false) return 'offline';
  return error instanceof NwsError ? error.code : 'network';
}
