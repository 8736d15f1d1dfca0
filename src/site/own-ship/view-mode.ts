import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useMemo, useRef, useState } from 'react';
import { RELIEF_TILE_SET } from '../../portrayal/catalogue/tile-sets.ts';
import {
  type ChartOrientation,
  orientationCamera,
  orientationDiffers,
} from '../chart-frame/controls/orientation.ts';
import type { BoatPosition } from '../position/boat-position.ts';
import { courseUpBearing } from '../position/position-reading.ts';
import { usePositionFact } from '../position/use-boat-position.ts';
import { neededContext } from '../ui/needed-context.ts';
import { useMotionDuration } from '../ui/use-reduced-motion.ts';
import { horizonZoom } from './horizon.ts';

/** How the chart is turned and tilted. */
export interface ViewMode {
  orientation: ChartOrientation;
  setOrientation(mode: ChartOrientation): void;
  /** What a course-up chart follows; null while there is none. */
  course: number | null;
  is3d: boolean;
  set3d(on: boolean): void;
  isHorizon: boolean;
  setHorizon(on: boolean): void;
}

export const [ViewModeProvider, useViewMode] = neededContext<ViewMode>(
  'The view mode belongs to the chart screen',
);

export function useViewModeState(position: BoatPosition): ViewMode {
  const [orientation, setOrientation] = useState<ChartOrientation>('north-up');
  const course = usePositionFact(position, (reading) =>
    orientation === 'cog-up' ? courseUpBearing(reading) : null,
  );
  const [is3d, set3d] = useState(false);
  const [wantsHorizon, setHorizon] = useState(false);
  return useMemo(
    () => ({
      orientation,
      setOrientation,
      course,
      is3d,
      set3d(on) {
        set3d(on);
        if (!on) setHorizon(false);
      },
      isHorizon: is3d && wantsHorizon,
      setHorizon,
    }),
    [orientation, course, is3d, wantsHorizon],
  );
}

const TURN_MS = 400;
const EINK_TURN_THRESHOLD = 10;
const TERRAIN_EXAGGERATION = 2;

/** Turns and tilts the map as the mode says, unless following the boat does it. */
export function useOrientationCamera(
  map: RendererMap | null,
  { orientation, course, is3d, isHorizon }: ViewMode,
  isFollowing: boolean,
  isEink: boolean,
): void {
  const duration = useMotionDuration();
  const previous = useRef<{ inputs: string; isFollowing: boolean } | null>(null);
  useEffect(() => {
    const inputs = [orientation, course, is3d, isHorizon].join('|');
    const before = previous.current;
    previous.current = { inputs, isFollowing };
    if (!map || isFollowing || (before?.isFollowing && before.inputs === inputs)) return;
    const target = orientationCamera(orientation, course, is3d, isHorizon);
    const current = { bearing: map.getBearing(), pitch: map.getPitch() };
    if (!orientationDiffers(current, target, isEink ? EINK_TURN_THRESHOLD : undefined)) return;
    const { bearing, pitch } = target;
    map.easeTo({ pitch, ...(bearing !== null && { bearing }), duration: duration(TURN_MS) });
  }, [map, orientation, course, is3d, isHorizon, isFollowing, isEink, duration]);
}

/** Lays the chart down to the height of an eye on deck, and holds it there. */
export function useHorizonCamera(map: RendererMap | null, { is3d, isHorizon }: ViewMode): void {
  const duration = useMotionDuration();
  const zoomBefore = useRef<number | null>(null);
  useEffect(() => {
    if (!map) return;
    const after = (act: () => void) => {
      map.once('moveend', act);
      return () => void map.off('moveend', act);
    };
    if (isHorizon) {
      zoomBefore.current ??= map.getZoom();
      map.setMaxPitch(85);
      const height = map.getContainer().clientHeight;
      const zoom = horizonZoom(map.getCenter().lat, height, map.getVerticalFieldOfView());
      map.easeTo({ zoom, pitch: 85, duration: duration(TURN_MS) });
      return after(() => {
        map.setMinZoom(zoom);
        map.setMaxZoom(zoom);
      });
    }
    map.setMinZoom(null);
    map.setMaxZoom(null);
    const zoom = zoomBefore.current;
    if (zoom === null) return;
    zoomBefore.current = null;
    map.easeTo({ zoom, pitch: is3d ? 45 : 0, duration: duration(TURN_MS) });
    return after(() => map.setMaxPitch(null));
  }, [map, is3d, isHorizon, duration]);
}

/** Raises the land while the chart is tilted. */
export function useTerrain(map: RendererMap | null, is3d: boolean): void {
  useEffect(() => {
    if (!map) return;
    const raised = is3d && map.getSource(RELIEF_TILE_SET);
    map.setTerrain(raised ? { source: RELIEF_TILE_SET, exaggeration: TERRAIN_EXAGGERATION } : null);
  }, [map, is3d]);
}
