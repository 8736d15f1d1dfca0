import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useEffect, useState, useSyncExternalStore } from 'react';
import type { ValueStore } from '../../../lib/value-store.ts';
import { orientationCamera } from '../../chart-frame/controls/orientation.ts';
import { boatCoveredBy } from '../../chart-frame/covered-by.ts';
import type { BoatPosition } from '../../position/boat-position.ts';
import { neededContext } from '../../ui/needed-context.ts';
import { useMotionDuration } from '../../ui/use-reduced-motion.ts';
import type { ViewMode } from '../view-mode.ts';
import { BoatFollower, type FollowState } from './boat-follower.ts';

export const [BoatFollowerProvider, useBoatFollower] = neededContext<BoatFollower>(
  'Only the chart screen follows the boat',
);

export const useFollowState = ({ subscribe, getState }: BoatFollower): FollowState =>
  useSyncExternalStore(subscribe, getState);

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
}): BoatFollower {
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
  return follower;
}
