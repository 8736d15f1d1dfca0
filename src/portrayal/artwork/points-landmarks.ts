import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  body,
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  path,
  polygon,
  rect,
  type Shape,
  stroke,
  strokes,
} from './drawing.ts';
import { waterline } from './position-marks.ts';

// Landmarks stand on a ground line with their position circle at 0, 0. Those that catch the eye
// from the sea are drawn heavily in black; the others have light outlines and brown bodies.

/** What is drawn in lines alone has brown edges in place of a brown body. */
const plainLines = (...shapes: Shape[]): Mark[] => edged(strokes(shapes), 'CHBRN');

const conspicuousLines = (...shapes: Shape[]): Mark[] => edged(strokes(shapes, 'CHBLK', 2));

const plain = (...shapes: Shape[]): Mark[] => shapes.flatMap((shape) => body(shape, 'CHBRN'));

const conspicuous = (...shapes: Shape[]): Mark[] =>
  edged(shapes.flatMap((shape) => [...fill(shape), ...stroke(shape)]));

const ground = (halfWidth: number) => edged(waterline(halfWidth));

const TOWER = [polygon(-1.3, 0, -0.75, -4.6, 0.75, -4.6, 1.3, 0), rect(-0.75, -5.6, 1.5, 1)];
const WATER_TOWER = [polygon(-1, 0, -0.65, -3.3, 0.65, -3.3, 1, 0), rect(-1.4, -4.8, 2.8, 1.5)];

const SMOKE = path('M0.2 -5.6C-0.4 -6.6 0.9 -7 1.4 -6.6C2 -7.3 3.4 -7 3.6 -6.3');

const WINDMILL_SAILS = [line(-1.7, -4.8, 1.7, -1.4), line(-1.7, -1.4, 1.7, -4.8)];

const windmill = drawSymbol([
  ...conspicuous(polygon(-1, 0, -0.6, -2.9, 0, -3.5, 0.6, -2.9, 1, 0)),
  ...conspicuousLines(...WINDMILL_SAILS),
  ...ground(1.6),
]);

/** A blade of a wind turbine whose hub is at 0, -3.7; degrees run clockwise from the right. */
function blade(degrees: number): Shape {
  const angle = (degrees * Math.PI) / 180;
  const at = (along: number, aside: number): [number, number] => [
    along * Math.cos(angle) - aside * Math.sin(angle),
    -3.7 + along * Math.sin(angle) + aside * Math.cos(angle),
  ];
  return polygon(...at(0, 0), ...at(0.8, 0.3), ...at(2.4, 0));
}

const windTurbine = drawSymbol([
  ...edged([
    ...stroke(line(0, -3.7, 0, 0), 'CHBLK', 2),
    ...[-90, 30, 150].map(blade).flatMap((shape) => [...fill(shape), ...stroke(shape)]),
  ]),
  ...ground(1.6),
]);

/** Four flaring arms. */
const cross = (colour: ColourToken) =>
  drawSymbol(
    body(
      path(
        'M-0.9 -2H0.9L0.35 -0.35L2 -0.9V0.9L0.35 0.35L0.9 2H-0.9L-0.35 0.35L-2 0.9V-0.9L-0.35 -0.35Z',
      ),
      colour,
    ),
  );

const framed = (shapes: readonly Shape[], colour: ColourToken) =>
  drawSymbol([...strokes(shapes, 'OUTLW', 2), ...strokes(shapes, colour)]);

/** A hall with curved gables, crossed out. */
const temple = (colour: ColourToken) =>
  framed(
    [
      path('M0 0C1 0.3 1.4 0.5 2 0.5H3.7C4.3 0.5 4.7 0.3 5.7 0'),
      path('M0 2.9C1 2.6 1.4 2.4 2 2.4H3.7C4.3 2.4 4.7 2.6 5.7 2.9'),
      path('M1 0.4V2.5M4.7 0.4V2.5M1 0.4L4.7 2.5M4.7 0.4L1 2.5'),
    ],
    colour,
  );

/** A crescent on its staff. */
const mosque = (colour: ColourToken) =>
  framed(
    [path('M-1.7 -4.4C-1.2 -2.7 1.2 -2.7 1.7 -4.4'), line(0, -3.1, 0, -0.9), circle(0, 0, 0.9)],
    colour,
  );

const TANK = circle(0, 0, 1.45);

export const LANDMARK_SYMBOLS: Readonly<Record<string, string>> = {
  // An aeroplane seen from above.
  AIRARE02: drawSymbol([
    ...plainLines(circle(0, 0, 4)),
    ...plain(
      path(
        'M0 -3L0.5 -2.3V-1L2.9 0.5V1.1L0.5 0.5V1.7L1.3 2.4V2.8L0 2.5L-1.3 2.8V2.4L-0.5 1.7V0.5L-2.9 1.1V0.5L-0.5 -1V-2.3Z',
      ),
    ),
  ]),
  BUAARE02: drawSymbol(body(circle(0, 0, 2.6), 'CHBRN')),
  BUIREL01: cross('LANDF'),
  BUIREL04: temple('LANDF'),
  BUIREL05: mosque('LANDF'),
  BUIREL13: cross('CHBLK'),
  BUIREL14: temple('CHBLK'),
  BUIREL15: mosque('CHBLK'),
  BUISGL01: drawSymbol(body(rect(0, 0, 2.5, 2.5), 'CHBRN', 'LANDF')),
  BUISGL11: drawSymbol(body(rect(0, 0, 2.5, 2.5), 'LANDF', 'CHBLK', 2)),
  CHIMNY01: drawSymbol([
    ...plain(polygon(-0.9, 0, -0.4, -5, 0.4, -5, 0.9, 0)),
    ...plainLines(SMOKE),
    ...ground(1.6),
  ]),
  DOMES011: drawSymbol([...conspicuousLines(path('M-1.7 0A2.1 2.1 0 1 1 1.7 0')), ...ground(2.4)]),
  DSHAER01: drawSymbol([
    ...plain(polygon(-1, 0, 0, -2.6, 1, 0), path('M-1.9 -4.6C-1.6 -2.4 0.2 -1.6 1.7 -2.4Z')),
    ...plainLines(line(0, -3.5, 1.2, -4.8)),
    ...ground(1.7),
  ]),
  FLGSTF01: drawSymbol([
    ...plainLines(line(0, -5, 0, 0)),
    ...plain(rect(0, -5, 2.2, 1.6)),
    ...ground(1.4),
  ]),
  // A white tower with gallery and lantern. Charts give it to every tower, so that a light shows by
  // the flare of the light itself.
  LIGHTHOUSE01: drawSymbol([
    ...edged(body(polygon(-1.5, 0, -0.9, -4.3, 0.9, -4.3, 1.5, 0), 'CHWHT')),
    ...edged([
      ...stroke(line(-1.5, -4.3, 1.5, -4.3), 'CHBLK', 2),
      ...fill(rect(-0.65, -5.4, 1.3, 1.1)),
      ...fill(polygon(-1, -5.4, 0, -6.3, 1, -5.4)),
    ]),
    ...ground(2.1),
  ]),
  LNDMRK18: windmill,
  LNDMRK19: windTurbine,
  MONUMT12: drawSymbol([
    ...conspicuous(
      polygon(-0.5, -0.9, -0.3, -4.1, 0, -4.6, 0.3, -4.1, 0.5, -0.9),
      rect(-1.1, -0.9, 2.2, 0.9),
    ),
    ...ground(1.8),
  ]),
  MSTCON04: drawSymbol([...plain(polygon(-0.9, 0, 0, -6.5, 0.9, 0)), ...ground(1.5)]),
  POSGEN01: drawSymbol([...plainLines(circle(0, 0, 2)), ...plain(circle(0, 0, 0.35))]),
  RASCAN01: drawSymbol([
    ...plain(rect(-1, -3.6, 2, 3.6)),
    ...plainLines(line(0, -3.6, 0, -5), line(-2, -5, 2, -5)),
    ...ground(2),
  ]),
  SILBUI01: drawSymbol(body(circle(0, 0, 1.5), 'CHBRN')),
  SILBUI11: drawSymbol([
    ...fill(circle(0, 0, 1.5), 'CHBRN'),
    ...edged(stroke(circle(0, 0, 1.5), 'CHBLK', 2)),
  ]),
  TNKCON02: drawSymbol(plainLines(TANK)),
  TNKCON12: drawSymbol(conspicuousLines(TANK)),
  TOWERS01: drawSymbol([...plain(...TOWER), ...ground(1.9)]),
  TOWERS02: drawSymbol([...plain(...WATER_TOWER), ...ground(1.7)]),
  TOWERS03: drawSymbol([...conspicuousLines(...TOWER), ...ground(1.8)]),
  TOWERS12: drawSymbol([...conspicuousLines(...WATER_TOWER), ...ground(1.6)]),
  WIMCON11: windTurbine,
  WNDMIL12: windmill,
};
