import { useEffect, useMemo, useState } from 'react';
import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import { useNow } from '../ui/use-now.ts';
import { fetchNearestTideBundle } from './fetch-station-bundle.ts';
import { isInGreatLakes } from './tide-places.ts';
import {
  standingOf,
  standingWithoutAnswer,
  type TideReading,
  tideStanding,
} from './tide-reading.ts';
import { sampleTide } from './tide-sample.ts';

const TIDE_REFETCH_METERS = 4_000;
export const TIDE_SAMPLE_INTERVAL_MS = 30_000;
/** A boat's line to the shore comes back without a word. */
const RETRY_MS = 60_000;

/** The tide at a place, kept up to date with the place and the time. */
export function useTide(lat: number | null, lon: number | null, enabled: boolean): TideReading {
  const place = useSettledPlace(lat, lon, enabled);
  const [standing, setStanding] = useState(() => tideStanding('loading'));

  useEffect(() => {
    if (!enabled || !place) return;
    const { latitude, longitude } = place;
    if (isInGreatLakes(latitude, longitude)) {
      setStanding(tideStanding('greatLakes'));
      return;
    }
    const caller = new AbortController();
    let retry: ReturnType<typeof setTimeout> | undefined;
    const ask = () => {
      clearTimeout(retry);
      fetchNearestTideBundle(latitude, longitude, caller.signal).then(
        (bundle) => {
          if (!caller.signal.aborted) setStanding(standingOf(bundle));
        },
        () => {
          if (caller.signal.aborted) return;
          setStanding((kept) => standingWithoutAnswer(kept, place));
          retry = setTimeout(ask, RETRY_MS);
        },
      );
    };
    setStanding((kept) => ({ ...kept, state: 'loading' }));
    ask();
    return () => {
      caller.abort();
      clearTimeout(retry);
    };
  }, [place, enabled]);

  const now = useNow(TIDE_SAMPLE_INTERVAL_MS);
  const { basis } = standing;
  const sample = useMemo(() => basis && sampleTide(now, basis), [now, basis]);
  return useMemo(() => ({ ...standing, sample }), [standing, sample]);
}

/** The place last asked about, until the wanted one lies far enough from it. */
function useSettledPlace(
  latitude: number | null,
  longitude: number | null,
  enabled: boolean,
): Position | null {
  const [settled, setSettled] = useState<Position | null>(null);
  if (!enabled || latitude === null || longitude === null) return settled;
  const wanted = { latitude, longitude };
  if (settled && haversineMetres(settled, wanted) < TIDE_REFETCH_METERS) return settled;
  setSettled(wanted);
  return wanted;
}
