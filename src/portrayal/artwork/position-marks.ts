import type { ColourToken } from '../catalogue/colour-tables.ts';
import { circle, fill, line, type Mark, stroke } from './drawing.ts';

/** The small dot inside a simplified buoy or beacon. */
export function positionDot(x: number, y: number, colour: ColourToken = 'OUTLW'): Mark[] {
  return [...stroke(circle(x, y, 0.1), colour), ...fill(circle(x, y, 0.1), colour)];
}

/** The line on which a paper-chart buoy or beacon stands, with its position circle at 0, 0. */
export function waterline(halfWidth: number): Mark[] {
  const radius = 0.55;
  return [
    ...stroke(line(-halfWidth, 0, -radius, 0)),
    ...stroke(line(radius, 0, halfWidth, 0)),
    ...fill(circle(0, 0, radius), 'CHWHT'),
    ...stroke(circle(0, 0, radius)),
  ];
}
