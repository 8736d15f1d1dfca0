import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useMemo, useRef, useState } from 'react';
import { hasStyle } from '../../lib/map/renderer-questions.ts';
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

export const TURN_MS = 400;
const EINK_TURN_THRESHOLD = 10;
const TERRAIN = { source: RELIEF_TILE_SET, exaggeration: 2 };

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
    const letGo = () => {
      map.setMinZoom(null);
      map.setMaxZoom(null);
    };
    if (isHorizon) {
      const wantedZoom = () => {
        const height = map.getContainer().clientHeight;
        return horizonZoom(map.getCenter().lat, height, map.getVerticalFieldOfView());
      };
      const hold = () => {
        letGo();
        const zoom = wantedZoom();
        map.setMinZoom(zoom);
        map.setMaxZoom(zoom);
      };
      zoomBefore.current ??= map.getZoom();
      map.setMaxPitch(85);
      map.easeTo({ zoom: wantedZoom(), pitch: 85, duration: duration(TURN_MS) });
      const endWait = after(hold);
      // A phone that is turned has another height.
      map.on('resize', hold);
      return () => {
        endWait();
        map.off('resize', hold);
      };
    }
    letGo();
    const zoom = zoomBefore.current;
    if (zoom === null) return;
    zoomBefore.current = null;
    map.easeTo({ zoom, pitch: is3d ? 45 : 0, duration: duration(TURN_MS) });
    return after(() => map.setMaxPitch(null));
  }, [map, is3d, isHorizon, duration]);
}

/** Raises the land while the chart is tilted; its heights come with the layers of the chart. */
export function useTerrain(map: RendererMap | null, is3d: boolean, isLayered: boolean): void {
  useEffect(() => {
    if (!map) return;
    const raise = () => {
      if (!hasStyle(map)) return;
      const isRaised = is3d && isLayered && map.getSource(RELIEF_TILE_SET) !== undefined;
      if (isRaised === (map.getTerrain() !== null)) return;
      map.setTerrain(isRaised ? TERRAIN : null);
    };
    raise();
    // A style that was lost comes back as it was then.
    map.on('style.load', raise);
    return () => void map.off('style.load', raise);
  }, [map, is3d, isLayered]);
}
