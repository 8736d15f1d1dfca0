import { useRef } from 'react';
import { haversineMetres, METRES_PER_NM, type Position } from '../../lib/geodesy.ts';
import type { BoatPosition } from '../position/boat-position.ts';
import { usableFix } from '../position/position-reading.ts';
import { usePositionFact } from '../position/use-boat-position.ts';

/** Within it the weather is the same. */
export const SAME_PLACE_METRES = 5 * METRES_PER_NM;

/** Where the boat is, until she is five miles on; also while her position is lost. */
export function useWeatherPlace(boat: Pick<BoatPosition, 'get' | 'subscribe'>): Position | null {
  const place = useRef<Position | null>(null);
  return usePositionFact(boat, (reading) => {
    const fix = usableFix(reading);
    if (fix && (!place.current || haversineMetres(place.current, fix) >= SAME_PLACE_METRES)) {
      place.current = fix;
    }
    return place.current;
  });
}
