import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { LatLon } from '../../lib/geodesy.ts';
import { neededContext } from '../ui/needed-context.ts';
import { BoatLocator } from './boat-locator.ts';
import type { BoatPosition, OwnSwitch } from './boat-position.ts';
import type { PositionReading } from './position-reading.ts';
import type { SourceInForce } from './sources/source-in-force.ts';

export const [BoatPositionProvider, useBoatPosition] = neededContext<BoatPosition>(
  'Only the chart screen knows where the boat is',
);

/** The whole reading, as it changes with every fix. */
export const usePositionReading = (): PositionReading => {
  const { subscribe, get } = useBoatPosition();
  return useSyncExternalStore(subscribe, get);
};

/** The instrument that gives the position now, as it changes. */
export function useSourceInForce(): SourceInForce {
  const { subscribe, get } = useBoatPosition().inForce;
  return useSyncExternalStore(subscribe, get);
}

/** Whether the computer's own position is on, as that changes. */
export function useOwnSwitch(): OwnSwitch {
  const position = useBoatPosition();
  return useSyncExternalStore(position.subscribe, () => position.ownSwitch);
}

/** One value of the reading, for those who need nothing else; it must be no new object each time. */
export const usePositionFact = <Fact>(
  { subscribe, get }: Pick<BoatPosition, 'subscribe' | 'get'>,
  select: (reading: PositionReading) => Fact,
): Fact => useSyncExternalStore(subscribe, () => select(get()));

/** Where the boat is to a mile, which is enough to know how the sun stands. */
export function useRoughPlace(position: BoatPosition): LatLon | null {
  const lat = usePositionFact(position, ({ sample }) => sample && toHundredth(sample.latitude));
  const lon = usePositionFact(position, ({ sample }) => sample && toHundredth(sample.longitude));
  return useMemo(() => (lat === null || lon === null ? null : { lat, lon }), [lat, lon]);
}

const toHundredth = (degrees: number): number => Math.round(degrees * 100) / 100;

/** Reads the boat's position for as long as the chart screen is there. */
export function useBoatPositionSource(): BoatPosition {
  const [locator] = useState(() => new BoatLocator());
  useEffect(() => locator.start(), [locator]);
  return locator;
}
