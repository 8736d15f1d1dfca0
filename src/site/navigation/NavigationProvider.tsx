import type { ReactNode } from 'react';
import { useFollow } from '../own-ship/follow/use-follow-boat.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import type { SavedPlaces } from './saved-places.ts';
import { NavigatorProvider, useNavigatorSource } from './use-navigator.ts';

/** Lets the parts of the chart screen know where the boat goes, and send her elsewhere. */
export function NavigationProvider({
  places,
  children,
}: {
  /** Has to stay the same object for as long as the provider is mounted. */
  places: SavedPlaces;
  children: ReactNode;
}) {
  const navigator = useNavigatorSource(useBoatPosition(), places, useFollow().toggle);
  return <NavigatorProvider value={navigator}>{children}</NavigatorProvider>;
}
