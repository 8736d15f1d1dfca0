import { ahead, distance } from '../../../../sample-harbour/frame.ts';
import { type Motion, MPS_PER_KNOT } from '../../../../services/instruments/tracks.ts';
import type { AisEncounter } from '../../../../src/instruments/ais/encounter.ts';

/** Within these, a vessel raises the alarm. */
export const LIMITS = { cpaMetres: 926, tcpaSeconds: 600 };

/** Receivers are a few metres off, and so is the harbour's plane. */
export const PLACE_METRES = 8;
/** Courses and speeds are told to a last digit, which makes so many metres each second. */
const WAY_MPS = 0.1;
/** The chart looks around once a second. */
const LOOK_SECONDS = 1.25;

/** How two vessels come and go, if both keep course and speed: on a plane, as one draws it on paper. */
export interface Meeting {
  range: number;
  cpa: number;
  tcpa: number;
  /** Of one towards the other, in metres per second. */
  speed: number;
}

export function meet(own: Motion, other: Motion): Meeting {
  const [x, y] = [other.at[0] - own.at[0], other.at[1] - own.at[1]];
  const ownWay = ahead([0, 0], own.courseTrue, own.knots * MPS_PER_KNOT);
  const otherWay = ahead([0, 0], other.courseTrue, other.knots * MPS_PER_KNOT);
  const [u, v] = [otherWay[0] - ownWay[0], otherWay[1] - ownWay[1]];
  const speed = Math.hypot(u, v);
  const tcpa = speed > 0 ? -(x * u + y * v) / speed ** 2 : 0;
  const cpa = distance([0, 0], [x + u * tcpa, y + v * tcpa]);
  return { range: Math.hypot(x, y), cpa, tcpa, speed };
}

/** Where something is after a while, if it keeps course and speed. */
export const goneOn = (motion: Motion, seconds: number): Motion => ({
  ...motion,
  at: ahead(motion.at, motion.courseTrue, motion.knots * MPS_PER_KNOT * seconds),
});

/** By how much each figure may be off. */
function doubtOf({ range, speed, tcpa }: Meeting): Omit<Meeting, 'speed'> {
  const place = 2 * PLACE_METRES + range * 0.003 + speed * LOOK_SECONDS;
  const cpa = place + WAY_MPS * Math.abs(tcpa);
  const slow = Math.max(speed, WAY_MPS);
  return { range: place, cpa, tcpa: 2 + (cpa + (WAY_MPS * range) / slow) / slow };
}

/** Whether the figures that are shown are those of a meeting. */
export function fits(truth: Meeting, shown: Exclude<AisEncounter, { motion: 'unknown' }>): boolean {
  const doubt = doubtOf(truth);
  if (Math.abs(truth.range - shown.rangeMetres) > doubt.range) return false;
  if (shown.motion === 'steady') return truth.speed < 3 * WAY_MPS;
  if (Math.abs(truth.tcpa - shown.tcpaSeconds) > doubt.tcpa) return false;
  return shown.motion === 'opening' || Math.abs(truth.cpa - shown.cpaMetres) <= doubt.cpa;
}

/** Whether a vessel "may" be within the alarm's limits, or "must". */
export function isNear(truth: Meeting, how: 'may' | 'must'): boolean {
  const doubt = doubtOf(truth);
  const sign = how === 'may' ? 1 : -1;
  return (
    truth.tcpa > -doubt.tcpa * sign &&
    truth.tcpa < LIMITS.tcpaSeconds + doubt.tcpa * sign &&
    truth.cpa < LIMITS.cpaMetres + doubt.cpa * sign
  );
}
