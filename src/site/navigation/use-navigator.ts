import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { readHostNavBridge, readNavigationBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { isPageHidden } from '../device/page-hidden.ts';
import { MOB_MARK } from '../man-overboard/mob-mark.ts';
import { useBoatFollower } from '../own-ship/follow/use-follow-boat.ts';
import { useBoatPosition, usePositionReading } from '../position/use-boat-position.ts';
import { preferenceStore } from '../preferences/preference-store.ts';
import { neededContext } from '../ui/needed-context.ts';
import { useNow } from '../ui/use-now.ts';
import { CourseChannel } from './course-channel.ts';
import type { NavigationLeg, SavedMark } from './leg.ts';
import { NavigationMemory } from './navigation-memory.ts';
import type { NavigationSolution } from './navigation-solution.ts';
import { Navigator } from './navigator.ts';
import type { RouteFollower } from './route-following.ts';
import type { SavedPlaces } from './saved-places.ts';

/** To go to a mark or a point, and to stop. */
export const [NavigatorProvider, useNavigator] = neededContext<Navigator>(
  'Only the chart screen navigates',
);

/** Knows where the boat goes for as long as the chart screen is there, and tells those who share it. */
export function useNavigatorSource(places: SavedPlaces, userId: string): Navigator {
  const position = useBoatPosition();
  const follower = useBoatFollower();
  const [navigator] = useState(() => new Navigator({ position, places, isHidden: isPageHidden }));
  useEffect(() => navigator.start(), [navigator]);
  // What is kept of a chart that is left is how it stood before its parts ended.
  useLayoutEffect(() => {
    const bridge = readNavigationBridge();
    const host = readHostNavBridge();
    const mob = preferenceStore(MOB_MARK);
    const memory = new NavigationMemory({ bridge, navigator, position, follower, mob, userId });
    const { isSettled } = memory;
    const channel = host && new CourseChannel({ bridge: host, navigator, isSettled });
    const ends = [memory.start(), channel?.start()];
    return () => {
      for (const end of ends) end?.();
    };
  }, [navigator, position, follower, userId]);
  return navigator;
}

/** Where the boat goes now; null while she goes nowhere in particular. */
export function useLeg(): NavigationLeg | null {
  const { leg } = useNavigator();
  return useSyncExternalStore(leg.subscribe, leg.get);
}

/** The user's marks; null until they have been read. */
export function useKnownMarks(): readonly SavedMark[] | null {
  const { marks } = useNavigator().places;
  return useSyncExternalStore(marks.subscribe, marks.get);
}

/** The route that is followed, if any. */
export function useRouteFollower(): RouteFollower | null {
  const { follower } = useNavigator().route;
  return useSyncExternalStore(follower.subscribe, follower.get);
}

/** How the boat stands to her target, anew with every fix and every second. */
export function useNavigationSolution(leg: NavigationLeg): NavigationSolution {
  const navigator = useNavigator();
  const now = useNow(1000);
  const reading = usePositionReading();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the navigator reads the position itself
  return useMemo(() => navigator.read(leg, now), [navigator, leg, now, reading]);
}
