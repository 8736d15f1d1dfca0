import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import { KNOTS_PER_MPS, normalizeDegrees, type Position } from '../../lib/geodesy.ts';
import { type PositionReading, usableFix } from '../position/position-reading.ts';

/** What of the boat is drawn on the chart, or why nothing is. */
export type OwnShipMarkerPlan =
  | { draw: false; reason: 'noCurrentFix' | 'withheld' }
  | {
      draw: true;
      at: Position;
      accuracyM: number | null;
      /** Null for a boat that makes no way: she is a dot then, and has no line ahead. */
      courseDegreesTrue: number | null;
      /** Fixes have stopped arriving: the boat may be elsewhere by now. */
      stale: boolean;
    };

/** Below this, a course is that of the waves. */
const MAKING_WAY_KNOTS = 0.8;
/** The boat's own mark would cover a smaller circle of accuracy. */
const LEAST_CIRCLE_PX = 18;

export function planOwnShipMarker(reading: PositionReading): OwnShipMarkerPlan {
  const { state, quality, stale } = reading;
  if (state.kind !== 'fixed') return { draw: false, reason: 'noCurrentFix' };
  const fix = usableFix(reading);
  if (!fix || !quality) return { draw: false, reason: 'withheld' };
  const { latitude, longitude, speedMps, courseDegreesTrue } = fix;
  const isMakingWay =
    !stale && courseDegreesTrue !== null && (speedMps ?? 0) * KNOTS_PER_MPS > MAKING_WAY_KNOTS;
  return {
    draw: true,
    at: { latitude, longitude },
    accuracyM: quality.accuracyM,
    courseDegreesTrue: isMakingWay ? normalizeDegrees(courseDegreesTrue) : null,
    stale,
  };
}

/** Why a line or circle around the boat is not there, if it is not. */
export type Standing = 'drawn' | 'hidden' | 'noCurrentFix' | 'withheld' | 'stale' | 'notMakingWay';

export function planRangeRings(ship: OwnShipMarkerPlan, isWanted: boolean): Standing {
  if (!isWanted) return 'hidden';
  if (!ship.draw) return ship.reason;
  return ship.stale ? 'stale' : 'drawn';
}

export function planCogLine(ship: OwnShipMarkerPlan, isWanted: boolean): Standing {
  const standing = planRangeRings(ship, isWanted);
  const makesWay = ship.draw && ship.courseDegreesTrue !== null;
  return standing === 'drawn' && !makesWay ? 'notMakingWay' : standing;
}

/** The radius of the circle in which the boat is, in pixels; null when there is none to draw. */
export function accuracyRadiusPx(
  accuracyM: number | null,
  metresPerPixel: number | null,
): number | null {
  if (accuracyM === null || metresPerPixel === null) return null;
  const radius = accuracyM / metresPerPixel;
  return accuracyM > FIX_QUALITY_TUNING.degradedAboveM && radius >= LEAST_CIRCLE_PX ? radius : null;
}
