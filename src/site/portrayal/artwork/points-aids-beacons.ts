/*
 * Draws the beacon symbols as SVG strings, keyed by symbol name, once when the module loads. Small
 * factories cover the repeated shapes, and the rest are composed in place from the drawing
 * helpers. Simplified shapes are laid out downwards from the top, while the standing ones have
 * their foot at y = 0 and rise into negative y.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  body,
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  path,
  polygon,
  rect,
  stroke,
} from './drawing.ts';
import { positionDot, waterline } from './position-marks.ts';
import { questionMark } from './question-mark.ts';

// Simplified beacons stand upright.

const post = (width: number, height: number) => (colour: ColourToken) =>
  drawSymbol([
    ...body(rect(0, 0, width, height), colour),
    ...positionDot(width / 2, height / 2, colour === 'CHBLK' ? 'DEPVS' : 'OUTLW'),
  ]);

/**
 * Two units wide and four high, which puts the position dot at (1, 2).
 */
const majorBeacon = post(2, 4);
const minorBeacon = post(1.3, 5);

/**
 * Here y is the top edge, as SVG counts downwards. Each cone is 4 wide and 2.7 high, and only the
 * side holding the apex changes.
 */
const cone = (y: number, points: 'up' | 'down') =>
  body(
    points === 'up' ? polygon(0, y + 2.7, 4, y + 2.7, 2, y) : polygon(0, y, 4, y, 2, y + 2.7),
    'CHYLW',
  );

/**
 * The upper cone spans 0 to 2.7 and the lower 3.5 to 6.2, leaving a gap of 0.8. As in the IALA
 * marks, up/up is north, up/down east, down/down south and down/up west.
 */
const cardinal = (upper: 'up' | 'down', lower: 'up' | 'down') =>
  drawSymbol([...cone(0, upper), ...cone(3.5, lower)]);

/** Three stones, one on the others; those of a conspicuous cairn are black. */
const cairn = (colour: ColourToken) =>
  drawSymbol(
    [circle(1.2, 3.5, 1.2), circle(3.6, 3.5, 1.2), circle(2.4, 1.3, 1.3)].flatMap((stone) =>
      body(stone, colour),
    ),
    { pivot: [15.99, 16] },
  );

/**
 * An open outline without a bottom edge; both tower symbols below add a waterline at its foot.
 */
export const TOWER = path('M-1.9 0L-1.1 -4.6H1.1L1.9 0');

/**
 * The point symbol table spreads this group first, so the same key in a later group would replace
 * the drawing here.
 */
export const BEACON_SYMBOLS: Readonly<Record<string, string>> = {
  BCNCAR01: cardinal('up', 'up'),
  BCNCAR02: cardinal('up', 'down'),
  BCNCAR03: cardinal('down', 'down'),
  BCNCAR04: cardinal('down', 'up'),
  BCNDEF13: drawSymbol([
    ...body(rect(0, 0.3, 2, 4), 'CHGRD'),
    ...positionDot(1, 2.3),
    ...questionMark(3.1, 0),
  ]),
  BCNGEN01: drawSymbol(edged([...fill(rect(-0.75, -4.6, 1.5, 4.6)), ...waterline(1.5)])),
  BCNGEN03: drawSymbol(
    [
      ...edged([...stroke(line(0, -4.8, 0, 0), 'CHBLK', 2), ...waterline(1.6)]),
      ...questionMark(2.4, -4.6),
    ],
    { pivot: [16, 16.025] },
  ),
  BCNISD21: drawSymbol([
    ...body(circle(0, 0, 1.1), 'CHRED'),
    ...body(circle(0, 3.3, 1.1), 'CHRED'),
  ]),
  BCNLAT15: majorBeacon('CHRED'),
  BCNLAT16: majorBeacon('CHGRN'),
  BCNLAT21: minorBeacon('CHRED'),
  BCNLAT22: minorBeacon('CHGRN'),
  BCNLTC01: drawSymbol(
    edged([
      ...stroke(TOWER),
      ...stroke(path('M-1.2 -4.2L1.6 -2L-1.9 -0.2M1.2 -4.2L-1.6 -2L1.9 -0.2')),
      ...waterline(2.5),
    ]),
  ),
  BCNSAW13: majorBeacon('CHBLK'),
  BCNSAW21: minorBeacon('CHBLK'),
  BCNSPP13: majorBeacon('CHYLW'),
  BCNSPP21: minorBeacon('CHYLW'),
  BCNSTK02: drawSymbol(edged([...stroke(line(0, -4.8, 0, 0)), ...stroke(line(-1.4, 0, 1.4, 0))])),
  BCNTOW01: drawSymbol(edged([...stroke(TOWER), ...waterline(2.5)])),
  CAIRNS01: cairn('LANDF'),
  CAIRNS11: cairn('CHBLK'),
  // A notice board on its post.
  NOTBRD11: drawSymbol(
    edged([
      ...fill(rect(-1.6, -4.2, 3.2, 1.9), 'CHWHT'),
      ...stroke(rect(-1.6, -4.2, 3.2, 1.9)),
      ...stroke(line(0, -2.2, 0, 0)),
      ...stroke(line(-1.2, 0, 1.2, 0)),
    ]),
  ),
};
