import {
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  moved,
  polygon,
  stroke,
} from './drawing.ts';
import type { Point } from './path-geometry.ts';

/**
 * The chart lifts topmarks by 12 box units over the position of the mark that carries them.
 * Their feet stand where they clear its body.
 */
const LIFT_MM = 3.84;
/** Clears the buoys and beacons whose body is one shape. */
const FOOT_MM = 2.9;
/** Two shapes, one over the other, belong to marks that are taller themselves. */
const DOUBLE_FOOT_MM = 3.7;

/** How far a floating mark leans to the right with each millimetre of height. */
const LEAN = 0.27;

/** Turns a place in the topmark, x from its middle and height over its foot, into the drawing. */
type Place = (x: number, height: number) => Point;

const area = (place: Place, ...corners: Point[]) =>
  fill(polygon(...corners.flatMap(([x, height]) => place(x, height))));

const frame = (place: Place, ...corners: Point[]) =>
  stroke(polygon(...corners.flatMap(([x, height]) => place(x, height))));

const bar = (place: Place, from: Point, to: Point) =>
  stroke(line(...place(...from), ...place(...to)));

const coneUp = (place: Place, foot = 0) =>
  area(place, [-1.25, foot], [1.25, foot], [0, foot + 2.1]);

const coneDown = (place: Place, foot = 0) =>
  area(place, [-1.25, foot + 2.1], [1.25, foot + 2.1], [0, foot]);

const sphere = (place: Place, foot = 0) => fill(circle(...place(0, foot + 1.1), 1.1));

/** Three twigs, bound together at the foot or at the top. */
const brush = (place: Place, below: number, above: number) =>
  [-1, 0, 1].flatMap((side) => bar(place, [side * below, 0], [side * above, 2.9]));

const FORMS = {
  coneUp,
  coneDown,
  twoConesUp: (place) => [...coneUp(place), ...coneUp(place, 2.6)],
  twoConesDown: (place) => [...coneDown(place), ...coneDown(place, 2.6)],
  baseToBase: (place) => [...coneDown(place), ...coneUp(place, 2.6)],
  pointToPoint: (place) => [...coneUp(place), ...coneDown(place, 2.6)],
  sphere,
  twoSpheres: (place) => [...sphere(place), ...sphere(place, 2.7)],
  cylinder: (place) => frame(place, [-0.75, 0.3], [0.75, 0.3], [0.75, 2.6], [-0.75, 2.6]),
  board: (place) => frame(place, [-1.25, 0.3], [1.25, 0.3], [1.25, 1.8], [-1.25, 1.8]),
  rhombus: (place) => frame(place, [0, 0.4], [1.2, 1.6], [0, 2.8], [-1.2, 1.6]),
  diagonalCross: (place) => [
    ...bar(place, [-1.2, 0.2], [1.2, 2.6]),
    ...bar(place, [-1.2, 2.6], [1.2, 0.2]),
  ],
  uprightCross: (place) => [
    ...bar(place, [0, 0], [0, 3.4]),
    ...bar(place, [-1.7, 1.8], [1.7, 1.8]),
  ],
  tee: (place) => [...bar(place, [0, 0], [0, 2.6]), ...bar(place, [-1.8, 2.6], [1.8, 2.6])],
  brushDown: (place) => brush(place, 1.4, 0.5),
  brushUp: (place) => brush(place, 0.5, 1.4),
  flagstaff: (place) => bar(place, [0, 0], [0, 2.6]),
} satisfies Record<string, (place: Place) => Mark[]>;

type Form = keyof typeof FORMS;

const DOUBLE: ReadonlySet<Form> = new Set([
  'twoConesUp',
  'twoConesDown',
  'baseToBase',
  'pointToPoint',
  'twoSpheres',
]);

function topmark(form: Form, lean: number): string {
  const foot = DOUBLE.has(form) ? DOUBLE_FOOT_MM : FOOT_MM;
  const marks = FORMS[form]((x, height) => [x + lean * height, -foot - height]);
  return drawSymbol(moved(edged(marks), 0, LIFT_MM), { pivot: 'origin' });
}

/** Topmarks of floating marks. */
const FLOATING: Readonly<Record<string, Form>> = {
  TMARDEF2: 'flagstaff',
  TOPMAR02: 'coneUp',
  TOPMAR04: 'coneDown',
  TOPMAR05: 'twoConesUp',
  TOPMAR06: 'twoConesDown',
  TOPMAR07: 'baseToBase',
  TOPMAR08: 'pointToPoint',
  TOPMAR10: 'sphere',
  TOPMAR12: 'twoSpheres',
  TOPMAR13: 'cylinder',
  TOPMAR14: 'board',
  TOPMAR16: 'rhombus',
  TOPMAR17: 'uprightCross',
  TOPMAR18: 'tee',
  TOPMAR65: 'diagonalCross',
};

/** Topmarks of marks that stand on the ground. */
const RIGID: Readonly<Record<string, Form>> = {
  TMARDEF1: 'flagstaff',
  TOPMAR22: 'coneUp',
  TOPMAR24: 'coneDown',
  TOPMAR25: 'twoConesUp',
  TOPMAR26: 'twoConesDown',
  TOPMAR27: 'baseToBase',
  TOPMAR28: 'pointToPoint',
  TOPMAR30: 'sphere',
  TOPMAR32: 'twoSpheres',
  TOPMAR33: 'cylinder',
  TOPMAR34: 'board',
  TOPMAR36: 'rhombus',
  TOPMAR85: 'diagonalCross',
  TOPMAR86: 'uprightCross',
  TOPMAR87: 'brushDown',
  TOPMAR88: 'brushUp',
  TOPMAR89: 'tee',
};

const drawAll = (forms: Readonly<Record<string, Form>>, lean: number) =>
  Object.fromEntries(Object.entries(forms).map(([name, form]) => [name, topmark(form, lean)]));

export const TOPMARK_SYMBOLS: Readonly<Record<string, string>> = {
  ...drawAll(FLOATING, LEAN),
  ...drawAll(RIGID, 0),
};
