import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import {
  type OrientationTarget,
  orientationDiffers,
} from '../../chart-frame/controls/orientation.ts';

/** How far the boat may stray from where the chart holds her, in pixels. */
export type DeadZone =
  { kind: 'circle'; radius: number } | { kind: 'box'; halfWidth: number; halfHeight: number };

/** What to change beside bringing the boat back. */
export type FollowStep = { bearing?: number; pitch?: number };

const DEAD_ZONE_PX = 24;
const STILL_BOX_FRACTION = 0.25;
const STILL_TURN_THRESHOLD = 10;

/** Electronic paper is redrawn in few large steps. */
export const deadZoneFor = (view: { width: number; height: number }, isStill: boolean): DeadZone =>
  isStill
    ? {
        kind: 'box',
        halfWidth: view.width * STILL_BOX_FRACTION,
        halfHeight: view.height * STILL_BOX_FRACTION,
      }
    : { kind: 'circle', radius: DEAD_ZONE_PX };

/** Null while the chart may stay as it is. */
export function planFollowStep({
  boat,
  anchor,
  zone,
  current,
  wanted,
}: {
  boat: ScreenPoint;
  anchor: ScreenPoint;
  zone: DeadZone;
  current: { bearing: number; pitch: number };
  wanted: OrientationTarget;
}): FollowStep | null {
  const [x, y] = [Math.abs(boat.x - anchor.x), Math.abs(boat.y - anchor.y)];
  if (!Number.isFinite(x + y)) return null;
  const isInside =
    zone.kind === 'box'
      ? x <= zone.halfWidth && y <= zone.halfHeight
      : Math.hypot(x, y) <= zone.radius;
  const threshold = zone.kind === 'box' ? STILL_TURN_THRESHOLD : undefined;
  const { bearing, pitch } = wanted;
  if (orientationDiffers(current, wanted, threshold))
    return { pitch, ...(bearing !== null && { bearing }) };
  return isInside ? null : {};
}
