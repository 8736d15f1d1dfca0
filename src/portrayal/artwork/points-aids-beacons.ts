/*
 * Turns beacon shapes into SVG text once, when the module loads, and collects it by name for
 * POINT_SYMBOL_SVGS. Plain posts, cones and balls are composed here from filled bodies, while the
 * outlined ones come ready as marks from PAPER_AIDS. Posts get their position dot at half width
 * and half height, in another colour on black so that it still shows.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import { body, circle, drawSymbol, polygon, rect } from './drawing.ts';
import { PAPER_AIDS } from './paper-aids.ts';
import { positionDot } from './position-marks.ts';
import { questionMark } from './question-mark.ts';

// Simplified beacons stand upright.

const post = (width: number, height: number) => (colour: ColourToken) =>
  drawSymbol([
    ...body(rect(0, 0, width, height), colour),
    ...positionDot(width / 2, height / 2, colour === 'CHBLK' ? 'DEPVS' : 'OUTLW'),
  ]);

const majorBeacon = post(2, 4);
const minorBeacon = post(1.3, 5);

/**
 * Here y is the top edge whichever way the cone points, so both kinds fill the same 4 by 2.7 mm.
 */
const cone = (y: number, points: 'up' | 'down') =>
  body(
    points === 'up' ? polygon(0, y + 2.7, 4, y + 2.7, 2, y) : polygon(0, y, 4, y, 2, y + 2.7),
    'CHYLW',
  );

/**
 * The upper cone ends at 2.7 and the lower starts at 3.5, which leaves 0.8 mm between them.
 */
const cardinal = (upper: 'up' | 'down', lower: 'up' | 'down') =>
  drawSymbol([...cone(0, upper), ...cone(3.5, lower)]);

/**
 * Entries without a pivot are centred on their drawing; those with one name a point in box units
 * close to the middle, 16, 16.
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
  BCNGEN01: drawSymbol(PAPER_AIDS.BCNGEN01),
  BCNGEN03: drawSymbol(PAPER_AIDS.BCNGEN03, { pivot: [16, 16.025] }),
  BCNISD21: drawSymbol([
    ...body(circle(0, 0, 1.1), 'CHRED'),
    ...body(circle(0, 3.3, 1.1), 'CHRED'),
  ]),
  BCNLAT15: majorBeacon('CHRED'),
  BCNLAT16: majorBeacon('CHGRN'),
  BCNLAT21: minorBeacon('CHRED'),
  BCNLAT22: minorBeacon('CHGRN'),
  BCNLTC01: drawSymbol(PAPER_AIDS.BCNLTC01),
  BCNSAW13: majorBeacon('CHBLK'),
  BCNSAW21: minorBeacon('CHBLK'),
  BCNSPP13: majorBeacon('CHYLW'),
  BCNSPP21: minorBeacon('CHYLW'),
  BCNSTK02: drawSymbol(PAPER_AIDS.BCNSTK02),
  BCNTOW01: drawSymbol(PAPER_AIDS.BCNTOW01),
  CAIRNS01: drawSymbol(PAPER_AIDS.CAIRNS01, { pivot: [15.99, 16] }),
  CAIRNS11: drawSymbol(PAPER_AIDS.CAIRNS11, { pivot: [15.99, 16] }),
  NOTBRD11: drawSymbol(PAPER_AIDS.NOTBRD11),
};
