import { normalizeDegrees } from '../../../lib/geodesy.ts';

export type ChartOrientation = 'north-up' | 'cog-up';
export type OrientationStatus = 'holding' | 'awaiting-course';

export interface OrientationTarget {
  /** Null leaves the chart as it is turned. */
  bearing: number | null;
  pitch: number;
}

const FLAT_PITCH = 0;
const VIEW_3D_PITCH = 45;
const HORIZON_PITCH = 85;
/** The least turn that is worth moving the chart for. */
const TURN_THRESHOLD = 2;

export const nextOrientation = (mode: ChartOrientation): ChartOrientation =>
  mode === 'north-up' ? 'cog-up' : 'north-up';

export const orientationStatus = (
  mode: ChartOrientation,
  course: number | null,
): OrientationStatus => (mode === 'cog-up' && course === null ? 'awaiting-course' : 'holding');

export const normalizeBearing = normalizeDegrees;

export function orientationCamera(
  mode: ChartOrientation,
  course: number | null,
  is3d: boolean,
  isHorizon: boolean,
): OrientationTarget {
  const turned = course === null ? null : normalizeBearing(course);
  return {
    bearing: mode === 'north-up' ? 0 : turned,
    pitch: isHorizon ? HORIZON_PITCH : is3d ? VIEW_3D_PITCH : FLAT_PITCH,
  };
}

export function orientationDiffers(
  current: { bearing: number; pitch: number },
  target: OrientationTarget,
  threshold = TURN_THRESHOLD,
): boolean {
  if (Math.abs(current.pitch - target.pitch) >= 1) return true;
  if (target.bearing === null) return false;
  const turn = normalizeBearing(target.bearing - current.bearing);
  return Math.min(turn, 360 - turn) >= threshold;
}

/** Whether the user has turned or tilted a chart that is to have north up. */
export const isAstray = (
  mode: ChartOrientation,
  is3d: boolean,
  { bearing, pitch }: { bearing: number; pitch: number },
): boolean =>
  mode === 'north-up' &&
  orientationDiffers(
    { bearing, pitch: is3d ? FLAT_PITCH : pitch },
    { bearing: 0, pitch: FLAT_PITCH },
  );
