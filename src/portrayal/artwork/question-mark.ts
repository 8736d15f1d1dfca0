import { circle, fill, type Mark, magenta, path, stroke } from './drawing.ts';

/** The magenta question mark beside or in place of what the chart does not fully describe. */
export function questionMark(left: number, top: number): Mark[] {
  const hook = `M${left} ${top + 1.1}C${left} ${top + 0.4} ${left + 0.5} ${top} ${left + 1.1} ${top}C${left + 1.75} ${top} ${left + 2.2} ${top + 0.45} ${left + 2.2} ${top + 1.1}C${left + 2.2} ${top + 1.9} ${left + 1.1} ${top + 2.1} ${left + 1.1} ${top + 3.3}`;
  return magenta([
    ...stroke(path(hook), 'TRFCD'),
    ...fill(circle(left + 1.1, top + 4.3, 0.3), 'TRFCD'),
  ]);
}
