/** A glyph's outline: closed loops of straight lines as x, y, x, y, … in pixels, y upwards from the baseline. */
export type Outline = readonly (readonly number[])[];

/** What a map renderer draws letters from: brightness tells the distance to the outline. */
export interface DistanceField {
  width: number;
  height: number;
  /** Pixels from the pen to the left side of the drawn part, and from the baseline to its top. */
  left: number;
  top: number;
  bitmap: Uint8Array;
}

/** Pixels around the letter, so that a halo finds its distances too. */
export const FIELD_BORDER = 3;
/** The distance in pixels over which the brightness goes from one end to the other. */
const RADIUS = 8;
/** The part of that distance that lies inside the letter. */
const INSIDE = 0.25;

export function drawDistanceField(outline: Outline): DistanceField | null {
  const lines = linesOf(outline);
  if (lines.length === 0) return null;
  let [west, south, east, north] = [1e9, 1e9, -1e9, -1e9];
  for (const loop of outline) {
    for (let i = 0; i < loop.length; i += 2) {
      west = Math.min(west, loop[i]!);
      east = Math.max(east, loop[i]!);
      south = Math.min(south, loop[i + 1]!);
      north = Math.max(north, loop[i + 1]!);
    }
  }
  const [left, top] = [Math.floor(west), Math.ceil(north)];
  const width = Math.ceil(east) - left;
  const height = top - Math.floor(south);
  const columns = width + 2 * FIELD_BORDER;
  const rows = height + 2 * FIELD_BORDER;
  const bitmap = new Uint8Array(columns * rows);
  for (let row = 0; row < rows; row++) {
    const y = top + FIELD_BORDER - row - 0.5;
    for (let column = 0; column < columns; column++) {
      const x = left - FIELD_BORDER + column + 0.5;
      const outside = distanceTo(lines, x, y) / RADIUS + INSIDE;
      bitmap[row * columns + column] = Math.round(255 * (1 - Math.min(1, Math.max(0, outside))));
    }
  }
  return { width, height, left, top, bitmap };
}

type Line = readonly [x1: number, y1: number, x2: number, y2: number];

function linesOf(outline: Outline): Line[] {
  return outline.flatMap((loop) => {
    const lines: Line[] = [];
    for (let i = 0; i < loop.length; i += 2) {
      const next = (i + 2) % loop.length;
      const line: Line = [loop[i]!, loop[i + 1]!, loop[next]!, loop[next + 1]!];
      if (line[0] !== line[2] || line[1] !== line[3]) lines.push(line);
    }
    return lines;
  });
}

/** Negative inside. Overlapping strokes of one letter count as one, so the windings are added up. */
function distanceTo(lines: readonly Line[], x: number, y: number): number {
  let nearest = Number.POSITIVE_INFINITY;
  let windings = 0;
  for (const [x1, y1, x2, y2] of lines) {
    const [dx, dy] = [x2 - x1, y2 - y1];
    const along = ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy);
    const t = Math.min(1, Math.max(0, along));
    const [offX, offY] = [x - x1 - t * dx, y - y1 - t * dy];
    nearest = Math.min(nearest, offX * offX + offY * offY);
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) / dy) * dx) windings += dy > 0 ? 1 : -1;
  }
  return windings === 0 ? Math.sqrt(nearest) : -Math.sqrt(nearest);
}
