import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { ValueStore } from '../../../lib/value-store.ts';
import { orientationCamera } from '../../chart-frame/controls/orientation.ts';
import { boatCoveredBy } from '../../chart-frame/covered-by.ts';
import type { BoatPosition } from '../../position/boat-position.ts';
import { neededContext } from '../../ui/needed-context.ts';
import { useMotionDuration } from '../../ui/use-reduced-motion.ts';
import type { ViewMode } from '../view-mode.ts';
import { BoatFollower, type FollowState } from './boat-follower.ts';

export interface FollowBoat {
  state: FollowState;
  toggle(): void;
}

export const [FollowBoatProvider, useFollow] = neededContext<FollowBoat>(
  'Only the chart screen follows the boat',
);

/** Keeps the chart with the boat while the user wants that. */
export function useFollowBoat({
  position,
  following,
  surface,
  map,
  viewMode,
  isStill,
}: {
  position: BoatPosition;
  following: ValueStore<boolean>;
  surface: RefObject<HTMLElement | null>;
  map: RendererMap | null;
  viewMode: ViewMode;
  isStill: boolean;
}): FollowBoat {
  const [follower] = useState(
    () =>
      new BoatFollower({ position, following, coveredBy: () => boatCoveredBy(surface.current) }),
  );
  const duration = useMotionDuration();
  const { orientation: mode, course, is3d, isHorizon } = viewMode;
  useEffect(() => follower.start(), [follower]);
  useEffect(() => {
    const orientation = orientationCamera(mode, course, is3d, isHorizon);
    follower.hold({ orientation, isStill, duration });
  }, [follower, mode, course, is3d, isHorizon, isStill, duration]);
  useEffect(() => (map ? follower.attach(map) : undefined), [follower, map]);
  const state = useSyncExternalStore(follower.subscribe, follower.getState);
  return useMemo(() => ({ state, toggle: follower.toggle }), [state, follower]);
}
