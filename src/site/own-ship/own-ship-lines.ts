import {
  destinationPoint,
  haversineMetres,
  METRES_PER_NM,
  type Position,
  sampleGreatCircle,
  unwrapLongitudes,
} from '../../lib/geodesy.ts';

/** The lines around the boat, as places on the earth. */

const COG_LINE = { viewDiagonals: 1.5, leastM: 2000, mostM: 2_000_000, unknownViewM: 50_000 };
const COG_SEGMENT_M = 20_000;

/** Reaches across the screen from wherever the boat is. */
export function cogLineLengthM(viewDiagonalM: number | null): number {
  const { viewDiagonals, leastM, mostM, unknownViewM } = COG_LINE;
  const isKnown = viewDiagonalM !== null && Number.isFinite(viewDiagonalM) && viewDiagonalM > 0;
  const length = (isKnown ? viewDiagonalM : unknownViewM) * viewDiagonals;
  return Math.min(mostM, Math.max(leastM, length));
}

export function cogLinePoints(from: Position, courseDegreesTrue: number, lengthM: number) {
  const end = destinationPoint(from, courseDegreesTrue, lengthM);
  return unwrapLongitudes(sampleGreatCircle(from, end, Math.ceil(lengthM / COG_SEGMENT_M)));
}

export interface RingStep {
  stepNm: number;
  count: number;
}

const RING_STEPS_NM = [0.25, 1, 2, 5, 10, 15, 20, 25, 50, 100];
const MOST_RINGS = 4;

/** The range rings that fit around the boat; null in a view too small for any. */
export function chooseRingStep(viewRadiusM: number): RingStep | null {
  if (!Number.isFinite(viewRadiusM)) return null;
  for (const stepNm of RING_STEPS_NM) {
    const count = Math.floor(viewRadiusM / (stepNm * METRES_PER_NM));
    if (count < 1) return null;
    if (count <= MOST_RINGS) return { stepNm, count };
  }
  return { stepNm: RING_STEPS_NM.at(-1)!, count: MOST_RINGS };
}

const RING_POINTS = 64;
export const RING_LABEL_BEARING = 45;

/** Closed: its last point is the first one again. */
export function ringPoints(centre: Position, radiusM: number): Position[] {
  const points = Array.from({ length: RING_POINTS }, (_, index) =>
    destinationPoint(centre, (360 * index) / RING_POINTS, radiusM),
  );
  return unwrapLongitudes([...points, points[0]!]);
}

/** 0.25 nm, 1 nm, 15 nm */
export const ringLabel = (nauticalMiles: number): string =>
  `${Number(nauticalMiles.toFixed(3))} nm`;

const MOST_TRAIL_POINTS = 2000;

/** The trail with no more points than can be seen, and never more than can be drawn in time. */
export function thinTrail(
  segments: readonly (readonly Position[])[],
  spacingM: number,
  mostPoints = MOST_TRAIL_POINTS,
): Position[][] {
  const doublings = 32;
  let spacing = Math.max(0, spacingM) || 0;
  let thinned = thinBySpacing(segments, spacing);
  for (let pass = 1; pass < doublings && thinned.flat().length > mostPoints; pass += 1) {
    spacing = Math.max(1, spacing * 2);
    thinned = thinBySpacing(segments, spacing);
  }
  return thinned;
}

/** Every segment keeps its ends. */
function thinBySpacing(segments: readonly (readonly Position[])[], spacingM: number): Position[][] {
  return segments.flatMap((segment) => {
    const [first, ...others] = segment;
    const last = others.pop();
    if (!first || !last) return [];
    const kept = [first];
    for (const point of others)
      if (haversineMetres(kept.at(-1)!, point) >= spacingM) kept.push(point);
    if (kept.length > 1 && haversineMetres(kept.at(-1)!, last) < spacingM) kept.pop();
    return [[...kept, last]];
  });
}
