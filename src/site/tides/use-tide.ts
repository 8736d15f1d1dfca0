import { useEffect, useMemo, useState } from 'react';
import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import { useNow } from '../ui/use-now.ts';
import { isInGreatLakes } from './tide-places.ts';
import { standingOf, type TideReading, tideStanding } from './tide-reading.ts';
import { sampleTide } from './tide-sample.ts';
import { TIDE_REFETCH_METERS, type TideStations, tideStations } from './tide-stations.ts';

export const TIDE_SAMPLE_INTERVAL_MS = 30_000;
/** A boat's line to the shore comes back without a word. */
const RETRY_MS = 60_000;

/** The tide at a place, kept up to date with the place and the time. */
export function useTide(
  lat: number | null,
  lon: number | null,
  enabled: boolean,
  stations: TideStations = tideStations,
): TideReading {
  const place = useSettledPlace(lat, lon, enabled);
  const [standing, setStanding] = useState(() => tideStanding('loading'));

  useEffect(() => {
    if (!enabled || !place) return;
    if (isInGreatLakes(place.latitude, place.longitude)) {
      setStanding(tideStanding('greatLakes'));
      return;
    }
    let isGone = false;
    let isAnswered = false;
    let retry: ReturnType<typeof setTimeout> | undefined;
    const ask = async () => {
      const nearest = await stations.nearest(place);
      if (isGone) return;
      isAnswered = true;
      setStanding(
        nearest.kind === 'unreachable'
          ? tideStanding('unreachable')
          : { ...standingOf(nearest.bundle), isKept: nearest.kind === 'kept' },
      );
      if (nearest.kind !== 'told') retry = setTimeout(ask, RETRY_MS);
    };
    // Until the answer comes, the tide is that of the nearest station known, if one is in range.
    const showKnown = () => {
      const known = stations.keptNear(place);
      setStanding({
        ...(known ? standingOf(known) : tideStanding('loading')),
        ...{ state: 'loading', isKept: true },
      });
    };
    showKnown();
    void stations.recall().then(() => {
      if (!isGone && !isAnswered) showKnown();
    });
    void ask();
    return () => {
      isGone = true;
      clearTimeout(retry);
    };
  }, [place, enabled, stations]);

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
