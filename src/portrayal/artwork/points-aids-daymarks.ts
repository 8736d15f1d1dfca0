import type { ColourToken } from '../catalogue/colour-tables.ts';
import { body, drawSymbol, line, moved, path, stroke } from './drawing.ts';

/** The chart lifts daymarks by 10 box units over their position, where the pole has its foot. */
const LIFT_MM = 3.2;

const dayboard = (outline: string, colour: ColourToken) => {
  const board = path(outline);
  const marks = [
    ...stroke(line(0, -3, 0, 0)),
    ...body(board, colour),
    // Once more: white boards have a wider rim below, and their white line would shine through.
    ...stroke(board, 'OUTLW'),
  ];
  return drawSymbol(moved(marks, 0, LIFT_MM), { pivot: 'origin' });
};

/** One board of each shape; the other colours and the rhombus are made from these. */
export const DAYMARK_BOARD_SYMBOLS = {
  DAYSQR01: dayboard('M-1.6 -6.1H1.6V-2.9H-1.6Z', 'LITGN'),
  DAYTRI01: dayboard('M0 -6.3L2 -2.9H-2Z', 'LITRD'),
  DAYTRI05: dayboard('M0 -2.7L2 -6.1H-2Z', 'LITRD'),
} as const;

/** Finds the board's outline in the drawing of DAYSQR01, where nothing else has four corners. */
export const SQUARE_BOARD = /M([\d.]+) ([\d.]+)L([\d.]+) \2L\3 ([\d.]+)L\1 \4Z/g;

/** The outline that takes its place in a rhombus: a square standing on its corner. */
export const RHOMBUS_BOARD = rhombusOver(DAYMARK_BOARD_SYMBOLS.DAYSQR01);

function rhombusOver(square: string): string {
  const corners = [...square.matchAll(SQUARE_BOARD)][0]?.slice(1).map(Number) ?? [];
  const [left = 0, top = 0, right = 0, bottom = 0] = corners;
  const [x, y] = [(left + right) / 2, (top + bottom) / 2];
  const reach = ((right - left) / 2) * 1.3;
  const at = (dx: number, dy: number) =>
    `${Number((x + dx * reach).toFixed(3))} ${Number((y + dy * reach).toFixed(3))}`;
  return `M${at(0, -1)}L${at(1, 0)}L${at(0, 1)}L${at(-1, 0)}Z`;
}
