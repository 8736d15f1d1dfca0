/*
 * Builds an anchor from a single size, with its coordinates as fractions of that size, so that the
 * proportions hold at any height.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  circle,
  drawSymbol,
  fill,
  line,
  type Mark,
  moved,
  path,
  polygon,
  rect,
  type Shape,
  stroke,
} from './drawing.ts';

/** Ring, stock, shank and arms of an anchor; `size` is its height, and 0, 0 its middle. */
function anchor(size: number): Shape[] {
  const at = (...numbers: number[]) => numbers.map((part) => Number((part * size).toFixed(4)));
  // The ring's middle at -0.41 less its radius of 0.09 gives -0.5, and the shank ends at 0.5, so
  // the whole is exactly one size high.
  const [ring] = at(0.09);
  const [arm, bottom, tip, bend] = at(0.4, 0.5, 0.17, 0.46);
  return [
    circle(0, ...(at(-0.41) as [number]), ring!),
    line(...(at(0, -0.32, 0, 0.5) as [number, number, number, number])),
    line(...(at(-0.24, -0.2, 0.24, -0.2) as [number, number, number, number])),
    path(`M${-arm!} ${tip}C${-bend! * 0.75} ${bottom} ${bend! * 0.75} ${bottom} ${arm} ${tip}`),
  ];
}
void anchor;
void fill; void moved; void polygon; void rect;
export type { ColourToken, Mark };
void drawSymbol; void stroke;
