/*
 * Draws light flares, sound arcs, rays and other signs as SVG text when the module loads, and
 * lists it by name for POINT_SYMBOL_SVGS. Signs that the chart sets off from their position are
 * moved the opposite way first and pivot on the origin; the others are centred on their own
 * drawing.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  body,
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  magenta,
  moved,
  path,
  polygon,
  rect,
  stroke,
  strokes,
} from './drawing.ts';

/** The flare springs from the position to the lower right; the chart shifts it by 7 box units. */
const FLARE_SHIFT_MM = 2.24;

function flare(colour: ColourToken): string {
  /** A place along the flare's axis and to its side. */
  const at = (along: number, aside: number) =>
    `${(along - aside) * Math.SQRT1_2} ${(along + aside) * Math.SQRT1_2}`;
  // The place function turns the axis by 45 degrees, so 1.2 along it is about 0.85, 0.85. The
  // round end reaches 6 + 0.75 * 1.9, about 7.4 along the axis, not the 7.9 of its controls.
  const outline = `M${at(1.2, 0)}L${at(6, 1.15)}C${at(7.9, 1.15)} ${at(7.9, -1.15)} ${at(6, -1.15)}Z`;
  return drawSymbol(moved(body(path(outline), colour), -FLARE_SHIFT_MM, -FLARE_SHIFT_MM), {
    pivot: 'origin',
  });
}

/** Part of a ring around 0, 0; degrees run clockwise from the right. */
function arc(radius: number, from: number, to: number) {
  const at = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180;
    // Fixed decimals keep out exponents: the cosine of 90 degrees would print as 6.1e-17, and
    // readPath takes the e for a command.
    return `${(radius * Math.cos(angle)).toFixed(4)} ${(radius * Math.sin(angle)).toFixed(4)}`;
  };
  // The flags ask for the short way round, clockwise, so to must exceed from by less than 180
  // degrees, or the arc leaves the ring around 0, 0.
  return path(`M${at(from)}A${radius} ${radius} 0 0 1 ${at(to)}`);
}

/**
 * Rays start at 1.6, the radius of the circle in RADRFL03, so they touch it.
 */
const RAYS = [0, 45, 90, 135, 180, 225, 270, 315].map((degrees) => {
  const angle = (degrees * Math.PI) / 180;
  const [x, y] = [Math.cos(angle), Math.sin(angle)];
  return line(1.6 * x, 1.6 * y, 3.1 * x, 3.1 * y);
});

/**
 * In RTPBCN02 the ring is about 64.8 pixels round and a dash with its gap takes 8.1, so eight fit
 * and the pattern closes evenly. A new radius needs new dashes.
 */
export const LIGHT_AND_SIGNAL_SYMBOLS: Readonly<Record<string, string>> = {
  // Sound spreading from the mark to the lower left, where the chart puts this symbol.
  FOGSIG01: drawSymbol(
    moved(
      magenta(
        strokes(
          [3, 4.3, 5.6].map((radius) => arc(radius, 115, 170)),
          'TRFCD',
          2,
        ),
      ),
      3.52,
      -2.88,
    ),
    { pivot: 'origin' },
  ),
  LIGHTS11: flare('LITRD'),
  LIGHTS12: flare('LITGN'),
  LIGHTS13: flare('LITYW'),
  LIGHTS81: drawSymbol(magenta(stroke(path('M0 2.5L0.7 0L1.5 2.5L2.3 0L3.1 2.5L3.8 0'), 'TRFCD'))),
  LIGHTS82: drawSymbol(
    magenta(
      strokes(
        [
          circle(1.2, 2.1, 1.2),
          line(2.9, 1, 6.6, 0),
          line(3.1, 2.1, 7, 2.1),
          line(2.9, 3.2, 6.6, 4.2),
        ],
        'TRFCD',
      ),
    ),
  ),
  LITDEF11: flare('CHMGD'),
  LITFLT02: drawSymbol(
    edged([
      ...fill(polygon(0, 0.8, 6.4, 0.8, 5.3, 2.6, 1.1, 2.6)),
      ...stroke(rect(2, 0, 2.4, 0.9)),
    ]),
  ),
  LITVES02: drawSymbol(
    edged([...fill(polygon(0, 2, 7.8, 2, 6.4, 4.2, 1.4, 4.2)), ...stroke(line(3.9, 0, 3.9, 2.1))]),
  ),
  RADRFL03: drawSymbol(magenta(strokes([circle(0, 0, 1.6), ...RAYS], 'TRFCD'))),
  RETRFL02: drawSymbol(
    magenta(
      strokes(
        [
          line(0, 0, 0, 3.6),
          line(0, 0.2, 2.4, 0.2),
          line(0, 1.8, 2.4, 1.8),
          line(0, 3.4, 2.4, 3.4),
        ],
        'TRFCD',
      ),
    ),
  ),
  RTPBCN02: drawSymbol(magenta(stroke(circle(0, 0, 3.3), 'TRFCD', 2, [5.6, 2.5]))),
};
