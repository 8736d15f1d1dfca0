import type { PathCommand } from 'opentype.js';
import { PbfWriter } from 'pbf';
import { type DistanceField, drawDistanceField, type Outline } from './distance-field.ts';
import { type Face, findGlyph } from './fonts.ts';

/** Glyphs are drawn at this size; the renderer scales them. */
const EM_PIXELS = 24;
export const RANGE_LENGTH = 256;
export const LAST_CODE_POINT = 65_535;

interface RangeGlyph {
  id: number;
  advance: number;
  /** From the ascender down to the top of the drawn part, as the renderer counts it: negative is below. */
  top: number;
  field: DistanceField | null;
}

/** The first code point of a range like "256-511", or null when glyphs aren't kept in such a range. */
export function readRange(range: string): number | null {
  const [, from, to] = /^(\d{1,5})-(\d{1,5})$/.exec(range) ?? [];
  const start = Number(from);
  const sound =
    from !== undefined &&
    start % RANGE_LENGTH === 0 &&
    Number(to) === start + RANGE_LENGTH - 1 &&
    Number(to) <= LAST_CODE_POINT;
  return sound ? start : null;
}

/** The glyphs of a range in the protocol-buffer form that map renderers read. */
export function writeGlyphRange(face: Face, fontStack: string, start: number): Uint8Array {
  const glyphs: RangeGlyph[] = [];
  for (let id = start; id < start + RANGE_LENGTH; id++) {
    const glyph = drawGlyph(face, id);
    if (glyph) glyphs.push(glyph);
  }
  const pbf = new PbfWriter();
  pbf.writeMessage(
    1,
    (_, stack) => {
      stack.writeStringField(1, fontStack);
      stack.writeStringField(2, `${start}-${start + RANGE_LENGTH - 1}`);
      for (const glyph of glyphs) stack.writeMessage(3, writeGlyph, glyph);
    },
    null,
  );
  return pbf.finish();
}

function drawGlyph(face: Face, id: number): RangeGlyph | null {
  const found = findGlyph(face, id);
  if (!found) return null;
  const { font, glyph } = found;
  const scale = EM_PIXELS / font.unitsPerEm;
  const ascender = Math.ceil(font.ascender * scale);
  const field = drawDistanceField(outlineOf(glyph.getPath(0, 0, EM_PIXELS).commands));
  return {
    id,
    advance: Math.round((glyph.advanceWidth ?? 0) * scale),
    top: (field?.top ?? 0) - ascender,
    field,
  };
}

function writeGlyph({ id, advance, top, field }: RangeGlyph, pbf: PbfWriter): void {
  pbf.writeVarintField(1, id);
  if (field) pbf.writeBytesField(2, field.bitmap);
  pbf.writeVarintField(3, field?.width ?? 0);
  pbf.writeVarintField(4, field?.height ?? 0);
  pbf.writeSVarintField(5, field?.left ?? 0);
  pbf.writeSVarintField(6, top);
  pbf.writeVarintField(7, advance);
}

const STEPS_A_CURVE = 8;

/** Curves become short straight lines; a path's y runs downwards, an outline's upwards. */
function outlineOf(commands: readonly PathCommand[]): Outline {
  const loops: number[][] = [];
  let loop: number[] = [];
  let [x, y] = [0, 0];
  const to = (nextX: number, nextY: number) => {
    [x, y] = [nextX, nextY];
    loop.push(x, -y);
  };
  for (const command of commands) {
    if (command.type === 'M') {
      loop = [];
      loops.push(loop);
      to(command.x, command.y);
    } else if (command.type === 'L') {
      to(command.x, command.y);
    } else if (command.type === 'Q') {
      const [fromX, fromY] = [x, y];
      for (let i = 1; i <= STEPS_A_CURVE; i++) {
        const t = i / STEPS_A_CURVE;
        const bend = (a: number, b: number, c: number) =>
          (1 - t) ** 2 * a + 2 * t * (1 - t) * b + t ** 2 * c;
        to(bend(fromX, command.x1, command.x), bend(fromY, command.y1, command.y));
      }
    } else if (command.type === 'C') {
      const [fromX, fromY] = [x, y];
      for (let i = 1; i <= STEPS_A_CURVE; i++) {
        const t = i / STEPS_A_CURVE;
        const bend = (a: number, b: number, c: number, d: number) =>
          (1 - t) ** 3 * a + 3 * t * (1 - t) ** 2 * b + 3 * t ** 2 * (1 - t) * c + t ** 3 * d;
        to(
          bend(fromX, command.x1, command.x2, command.x),
          bend(fromY, command.y1, command.y2, command.y),
        );
      }
    }
  }
  return loops;
}
