import { ahead, bearing, distance, type Point } from '../../sample-harbour/frame.ts';

/** Where a boat is at a moment, in the sample harbour's metres. */
export interface Motion {
  at: Point;
  courseTrue: number;
  knots: number;
}

/** A boat's way: its motion after so many seconds. */
export type Track = (seconds: number) => Motion;

export const MPS_PER_KNOT = 1852 / 3600;

/** A track from bend to bend that stops at the last one. */
export function along(bends: readonly Point[], knots: number): Track {
  return (seconds) => {
    let left = Math.max(seconds, 0) * knots * MPS_PER_KNOT;
    let courseTrue = 0;
    for (const [index, from] of bends.slice(0, -1).entries()) {
      const to = bends[index + 1]!;
      const leg = distance(from, to);
      courseTrue = bearing(from, to);
      if (left < leg) return { at: ahead(from, courseTrue, left), courseTrue, knots };
      left -= leg;
    }
    return { at: bends.at(-1)!, courseTrue, knots: 0 };
  };
}

/** Straight ahead, so that the boat is at a place at a moment. */
export const through =
  (place: Point, atSeconds: number, courseTrue: number, knots: number): Track =>
  (seconds) => ({
    at: ahead(place, courseTrue, (seconds - atSeconds) * knots * MPS_PER_KNOT),
    courseTrue,
    knots,
  });

/** At a mooring, where the bow follows the wind and nothing else moves. */
export const moored =
  (at: Point): Track =>
  () => ({ at, courseTrue: 0, knots: 0 });
