import {
  destinationPoint,
  METRES_PER_NM,
  type Position,
  unwrapLongitudes,
} from '../../lib/geodesy.ts';
import { type ScreenPoint, type ScreenView, svgPath } from '../../lib/map/screen-view.ts';
import {
  chooseRingStep,
  cogLineLengthM,
  cogLinePoints,
  RING_LABEL_BEARING,
  type RingStep,
  ringLabel,
  ringPoints,
  thinTrail,
} from './own-ship-lines.ts';
import { accuracyRadiusPx, type OwnShipMarkerPlan } from './own-ship-plan.ts';

/** Where the boat went, in pieces, the oldest first. */
export type TrailSegments = readonly (readonly Position[])[];

export interface ShownAround {
  rings: boolean;
  cogLine: boolean;
}

type Ship = Extract<OwnShipMarkerPlan, { draw: true }>;

/** What is drawn of the boat, in pixels; lines as the paths of an SVG drawing. */
export interface OwnShipPicture {
  /** Null while she is out of sight. */
  mark: (ScreenPoint & { turnDegrees: number; accuracyPx: number | null }) | null;
  ringStep: RingStep | null;
  rings: string;
  ringLabels: (ScreenPoint & { text: string })[];
  cogLine: string;
}

export function pictureOwnShip(view: ScreenView, ship: Ship, shown: ShownAround): OwnShipPicture {
  const { at, courseDegreesTrue, accuracyM } = ship;
  const metresPerPixel = view.metresPerPixel(at);
  const radiusM = (Math.min(view.width, view.height) / 2) * (metresPerPixel ?? Number.NaN);
  const ringStep = shown.rings ? chooseRingStep(radiusM) : null;
  const ringsM = Array.from(
    { length: ringStep?.count ?? 0 },
    (_, index) => (index + 1) * ringStep!.stepNm * METRES_PER_NM,
  );
  const point = view.point(at);
  return {
    mark: point && {
      ...point,
      turnDegrees: courseDegreesTrue === null ? 0 : view.turn(at, courseDegreesTrue),
      accuracyPx: accuracyRadiusPx(accuracyM, metresPerPixel),
    },
    ringStep,
    rings: svgPath(ringsM.flatMap((metres) => view.line(ringPoints(at, metres)))),
    ringLabels: ringsM.flatMap((metres) => {
      const place = view.point(destinationPoint(at, RING_LABEL_BEARING, metres));
      return place ? [{ ...place, text: ringLabel(metres / METRES_PER_NM) }] : [];
    }),
    cogLine:
      shown.cogLine && courseDegreesTrue !== null
        ? svgPath(view.line(cogLinePoints(at, courseDegreesTrue, cogLineLengthM(view.diagonalM()))))
        : '',
  };
}

/** Thins a trail for the scale of the map, anew only when that or the trail has changed. */
export function createTrailPicture(): (view: ScreenView, trail: TrailSegments) => string {
  let thinned: { trail: TrailSegments; spacingM: number; points: Position[][] } | null = null;
  return (view, trail) => {
    const last = trail.at(-1)?.at(-1);
    if (!last) return '';
    const spacingM = roundedScale(view.metresPerPixel(last) ?? 0);
    if (thinned?.trail !== trail || thinned.spacingM !== spacingM)
      thinned = { trail, spacingM, points: thinTrail(trail, spacingM) };
    return svgPath(thinned.points.flatMap((segment) => view.line(unwrapLongitudes(segment))));
  };
}

/** In quarters of an octave, so that a small zoom changes nothing. */
const roundedScale = (metresPerPixel: number): number =>
  2 ** (Math.round(Math.log2(metresPerPixel) * 4) / 4);
