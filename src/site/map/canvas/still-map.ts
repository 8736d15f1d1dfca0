import type { Map as RendererMap } from 'maplibre-gl';
import {
  setFadeDuration,
  setTouchPanTolerance,
} from '../../../lib/map/corrections/still-screen.ts';

const FADE_MS = 300;
const STILL_TOUCH_TOLERANCE_PX = 10;

/** Lets the camera jump instead of gliding while `isStill` says so; returns the function that ends it. */
export function installEasingGuard(
  map: Pick<RendererMap, 'easeTo' | 'flyTo'>,
  isStill: () => boolean,
): () => void {
  const { easeTo, flyTo } = map;
  const ease: RendererMap['easeTo'] = (options, ...rest) =>
    easeTo.call(map, isStill() ? { ...options, animate: false, duration: 0 } : options, ...rest);
  const fly: RendererMap['flyTo'] = (options, ...rest) =>
    flyTo.call(map, isStill() ? { ...options, animate: false } : options, ...rest);
  map.easeTo = ease;
  map.flyTo = fly;
  return () => {
    if (map.easeTo === ease) map.easeTo = easeTo;
    if (map.flyTo === fly) map.flyTo = flyTo;
  };
}

/** Screens of electronic paper smear whatever fades, and fingers slip on them. */
export function applyStillTuning(map: RendererMap, still: boolean): void {
  setFadeDuration(map, still ? 0 : FADE_MS);
  setTouchPanTolerance(map, still ? STILL_TOUCH_TOLERANCE_PX : null);
}
