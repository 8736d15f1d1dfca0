import type { ReactNode } from 'react';
import { useFollow } from '../follow/use-follow-boat.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { NavigatorProvider, useNavigatorSource } from './use-navigator.ts';

/** Lets the parts of the chart screen know where the boat goes, and send her elsewhere. */
export function NavigationProvider({ children }: { children: ReactNode }) {
  const navigator = useNavigatorSource(useBoatPosition(), useFollow().toggle);
  return <NavigatorProvider value={navigator}>{children}</NavigatorProvider>;
}
