import type { ColourToken } from '../catalogue/colour-tables.ts';
import { type Placing, type Point, pathPoints, readPath, writePath } from './path-geometry.ts';

/**
 * The kit for point symbols. An author gives shapes in millimetres on the chart, x to the right
 * and y down, wherever the zero point is handy, and inks them with colour tokens:
 *
 *     drawSymbol([...body(polygon(0, 5, 5, 5, 5, 0), 'CHRED'), ...stroke(line(0, 6, 5, 6))])
 *
 * The kit centres the drawing in its box, scales it and keeps pens whole pixels wide.
 * Sizes are those of the outlines: a pen of one pixel adds 0.16 mm on each side.
 */

/** The pixel in which official chart symbols measure their pens. */
export const PIXEL_MM = 0.32;

/** An outline without ink. */
export interface Shape {
  element: 'path' | 'circle' | 'line' | 'rect' | 'polygon';
  /** Points that tell the shape's bounds. */
  points: readonly Point[];
  write(placing: Placing): string;
}

/** One element of a drawing: a shape, filled or drawn with a pen. */
export interface Mark {
  shape: Shape;
  fill?: ColourToken;
  pen?: { colour: ColourToken; pixels: number; dashes?: readonly number[] };
}

/** SVG path text with the commands M L H V C Q A Z in millimetres. */
export function path(text: string): Shape {
  const steps = readPath(text);
  return {
    element: 'path',
    points: pathPoints(steps),
    write: (placing) => `d="${writePath(steps, placing)}"`,
  };
}

export function circle(x: number, y: number, radius: number): Shape {
  return {
    element: 'circle',
    points: [
      [x - radius, y - radius],
      [x + radius, y + radius],
    ],
    write: (at) => `cx="${at.x(x)}" cy="${at.y(y)}" r="${at.length(radius)}"`,
  };
}

export function line(x1: number, y1: number, x2: number, y2: number): Shape {
  return {
    element: 'line',
    points: [
      [x1, y1],
      [x2, y2],
    ],
    write: (at) => `x1="${at.x(x1)}" y1="${at.y(y1)}" x2="${at.x(x2)}" y2="${at.y(y2)}"`,
  };
}

export function rect(x: number, y: number, width: number, height: number): Shape {
  return {
    element: 'rect',
    points: [
      [x, y],
      [x + width, y + height],
    ],
    write: (at) =>
      `x="${at.x(x)}" y="${at.y(y)}" width="${at.length(width)}" height="${at.length(height)}"`,
  };
}

/** Corners as x, y, x, y …; the outline closes itself. */
export function polygon(...numbers: number[]): Shape {
  const points: Point[] = [];
  for (let at = 0; at + 1 < numbers.length; at += 2) points.push([numbers[at]!, numbers[at + 1]!]);
  return {
    element: 'polygon',
    points,
    write: (at) => `points="${points.map(([x, y]) => `${at.x(x)},${at.y(y)}`).join(' ')}"`,
  };
}

/** The same marks, shifted by millimetres. */
export function moved(marks: readonly Mark[], right: number, down: number): Mark[] {
  return marks.map((mark) => ({
    ...mark,
    shape: {
      element: mark.shape.element,
      points: mark.shape.points.map(([x, y]): Point => [x + right, y + down]),
      write: (at) =>
        mark.shape.write({ ...at, x: (mm) => at.x(mm + right), y: (mm) => at.y(mm + down) }),
    },
  }));
}

/** A plain area without outline, for black shapes and the parts of a shape in several colours. */
export function fill(shape: Shape, colour: ColourToken = 'CHBLK'): Mark[] {
  return [{ shape, fill: colour }];
}

/** A pen along the outline, in whole pixels; dashes are pixels on, off, on … */
export function stroke(
  shape: Shape,
  colour: ColourToken = 'CHBLK',
  pixels = 1,
  dashes?: readonly number[],
): Mark[] {
  return [{ shape, pen: { colour, pixels, ...(dashes && { dashes }) } }];
}

/** The same pen along several outlines. */
export function strokes(
  shapes: readonly Shape[],
  colour: ColourToken = 'CHBLK',
  pixels = 1,
): Mark[] {
  return shapes.flatMap((shape) => stroke(shape, colour, pixels));
}

/** A coloured body with its outline, the way buoys, beacons and boards are drawn. */
export function body(
  shape: Shape,
  colour: ColourToken,
  outline: ColourToken = 'OUTLW',
  pixels = 1,
): Mark[] {
  return [
    ...fill(shape, colour),
    ...stroke(shape, colour, pixels),
    ...stroke(shape, outline, pixels),
  ];
}

/**
 * Puts a dark edge under marks that are all black by day. Chart black turns light grey at dusk,
 * when deep water is light too; this edge stays dark in every colour table.
 */
export function edged(marks: readonly Mark[], edge: ColourToken = 'BKAJ2'): Mark[] {
  const edges = marks.flatMap(({ shape, pen }) =>
    stroke(shape, edge, (pen?.pixels ?? 0) + 1, pen?.dashes),
  );
  return [...edges, ...marks];
}

/**
 * Puts a thin light edge under magenta marks: it keeps them in sight at night, when magenta is
 * nearly as dark as the water, and sets them off from the lines around them by day.
 */
export function magenta(marks: readonly Mark[]): Mark[] {
  return edged(marks, 'LITWT');
}

export interface DrawingOptions {
  /**
   * What stands on the charted position: the middle of the drawing unless given; 'origin' is the
   * author's zero point; two numbers are box units, in which the middle is 16, 16.
   */
  pivot?: 'origin' | readonly [x: number, y: number];
  /** Side of the square box. */
  box?: 16 | 32;
  /** Free box units on each side of the drawing's longer direction. */
  margin?: number;
}

/** The finished SVG text of a symbol. */
export function drawSymbol(marks: readonly Mark[], options: DrawingOptions = {}): string {
  const { box = 32, margin = 1, pivot = [box / 2, box / 2] } = options;
  const points = marks.flatMap(({ shape }) => shape.points);
  const [left, right] = extent(points.map(([x]) => x));
  const [top, bottom] = extent(points.map(([, y]) => y));
  const longer = Math.max(right - left, bottom - top);
  const span = box - 2 * margin;
  // Symbols larger than the box are drawn at its full size.
  const scale = Math.min(1, longer / PIXEL_MM / span);
  const unitsPerMm = span / longer;
  const placing: Placing = {
    x: (mm) => decimals((mm - (left + right) / 2) * unitsPerMm + box / 2),
    y: (mm) => decimals((mm - (top + bottom) / 2) * unitsPerMm + box / 2),
    length: (mm) => decimals(mm * unitsPerMm),
  };
  const [pivotX, pivotY] =
    pivot === 'origin' ? [placing.x(0), placing.y(0)] : pivot.map((units) => decimals(units));
  const size = decimals(scale, 4);
  const centre = box / 2;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${box}" height="${box}" viewBox="0 0 ${box} ${box}">`,
    `<g data-zavo-scale="${size}" transform="translate(${centre} ${centre}) scale(${size}) translate(${negative(pivotX!)} ${negative(pivotY!)})">`,
    ...marks.map((mark) => writeMark(mark, placing, scale)),
    '</g></svg>',
  ].join('');
}

function writeMark({ shape, fill: area, pen }: Mark, placing: Placing, scale: number): string {
  const parts = [shape.element, shape.write(placing)];
  if (shape.element !== 'line') parts.push(`fill="${area ?? 'none'}"`);
  if (pen) {
    parts.push(`stroke="${pen.colour}" stroke-width="${decimals(pen.pixels / scale)}"`);
    parts.push('stroke-linecap="butt" stroke-linejoin="round"');
    if (pen.dashes) {
      parts.push(`stroke-dasharray="${pen.dashes.map((n) => decimals(n / scale)).join(',')}"`);
    }
  }
  return `<${parts.join(' ')}/>`;
}

function extent(values: readonly number[]): [least: number, greatest: number] {
  return [Math.min(...values), Math.max(...values)];
}

const decimals = (value: number, places = 3): string => String(Number(value.toFixed(places)));

const negative = (number: string): string =>
  number.startsWith('-') ? number.slice(1) : number === '0' ? '0' : `-${number}`;
