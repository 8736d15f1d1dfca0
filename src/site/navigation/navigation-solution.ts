/*
 * Works out the readings of a leg for one moment. liveBearingAndRange decides first whether the
 * position can be used, and only when it gives both bearing and distance are the cross-track, the
 * time to go and the course check added.
 */
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import {
  type BearingRange,
  type LiveOptions,
  liveBearingAndRange,
} from '../../instruments/position-fix/live-bearing.ts';
import { crossTrackMetres, normalizeDegrees } from '../../lib/geodesy.ts';
import type { NavigationLeg } from './leg.ts';
import { estimateTimeToWaypoint, type SogSample, type TimeToWaypoint } from './speed-average.ts';

/** How the boat stands to her target. Everything is null while her position isn't live. */
export interface NavigationSolution extends BearingRange {
  /** Above 0 to the right of the line, below 0 to its left. */
  crossTrackMeters: number | null;
  timeToWaypoint: TimeToWaypoint;
  isOffCourse: boolean;
}

const OFF_COURSE_DEGREES = 45;

export function solveLeg(
  leg: NavigationLeg,
  fix: FixSample | null,
  now: number,
  speeds: readonly SogSample[],
  options?: LiveOptions,
): NavigationSolution {
  const way = liveBearingAndRange(leg, fix, now, options);
  const { bearingDegreesTrue: bearing, distanceMeters: distance } = way;
  // The fields of way are passed on here too, so live still tells the state of the position.
  if (!fix || bearing === null || distance === null)
    return {
      ...way,
      crossTrackMeters: null,
      timeToWaypoint: { kind: 'no-fix' },
      isOffCourse: false,
    };
  return {
    ...way,
    crossTrackMeters: leg.origin && crossTrackMetres(leg.origin, leg, fix),
    timeToWaypoint: estimateTimeToWaypoint(speeds, distance, now),
    isOffCourse: isOffCourse(bearing, fix.courseDegreesTrue),
  };
}

function isOffCourse(bearing: number, course: number | null): boolean {
  // An unknown course is no evidence of going elsewhere.
  if (course === null || !Number.isFinite(course)) return false;
  // Takes the shorter way round north: course 350 and bearing 010 give 340, and the smaller of 340
  // and 20 is 20, so she is on course. Exactly 45 still counts as on course.
  const turn = normalizeDegrees(course - bearing);
  return Math.min(turn, 360 - turn) > OFF_COURSE_DEGREES;
}
