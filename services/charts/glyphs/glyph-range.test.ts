/*
 * Checks glyph ranges by writing them and reading them back with a small decoder that goes by
 * field number, so the written form is tested along with the drawing. The other cases cover the
 * lookup of letters in several styles and scripts, and the refusal of range names and fonts that
 * don't exist. Distances are judged by comparing brightness, not by exact pixel values.
 */
import { PbfReader } from 'pbf';
import { expect, it } from 'vitest';
import { FIELD_BORDER } from './distance-field.ts';
import { openFace } from './fonts.ts';
import { readRange, writeGlyphRange } from './glyph-range.ts';

interface ReadGlyph {
  id: number;
  bitmap?: Uint8Array;
  width: number;
  height: number;
  left: number;
  top: number;
  advance: number;
}

/** The glyphs as a map renderer reads them. */
function glyphsOf(fontStack: string, start: number): Map<number, ReadGlyph> {
  const glyphs = new Map<number, ReadGlyph>();
  const readGlyph = (tag: number, glyph: ReadGlyph, pbf: PbfReader) => {
    if (tag === 2) glyph.bitmap = pbf.readBytes();
    if (tag === 5) glyph.left = pbf.readSVarint();
    if (tag === 6) glyph.top = pbf.readSVarint();
    // Tags 2, 5 and 6 give no name here, so a value that was read above isn't read again as a
    // plain varint.
    const name = ({ 1: 'id', 3: 'width', 4: 'height', 7: 'advance' } as const)[tag];
    if (name) glyph[name] = pbf.readVarint();
  };
  const readStack = (tag: number, _: null, pbf: PbfReader) => {
    // The stack's name and range text are passed over: a field that a callback leaves unread is
    // skipped by the reader.
    if (tag !== 3) return;
    const glyph = pbf.readMessage(readGlyph, {} as ReadGlyph);
    glyphs.set(glyph.id, glyph);
  };
  new PbfReader(writeGlyphRange(openFace(fontStack)!, fontStack, start)).readFields(
    (tag, _, pbf) => {
      if (tag === 1) pbf.readMessage(readStack, null);
    },
    null,
  );
  return glyphs;
}

const code = (letter: string) => letter.codePointAt(0)!;

it('draws letters that stand on one baseline, bright inside and dark around', () => {
  const glyphs = glyphsOf('Open Sans Regular', 0);
  const H = glyphs.get(code('H'))!;
  // Open Sans at 24 pixels: capitals are 17.1 high, the ascender 25.7, an H is 17.7 wide.
  expect(H).toMatchObject({ width: 14, height: 18, left: 2, top: 18 - 26, advance: 18 });
  const columns = H.width + 2 * FIELD_BORDER;
  expect(H.bitmap).toHaveLength(columns * (H.height + 2 * FIELD_BORDER));
  const brightness = (x: number, y: number) =>
    H.bitmap![(y + FIELD_BORDER) * columns + x + FIELD_BORDER]!;
  // On the outline the distance is 0, so the brightness is 255 * (1 - 0.25) = 191.25; more is
  // inside the letter, less is outside.
  const edge = 255 * 0.75;
  expect(brightness(1, 9)).toBeGreaterThan(edge);
  expect(brightness(7, 4)).toBeLessThan(edge);
  expect(brightness(-3, 9)).toBeLessThan(brightness(-1, 9));
  const bottom = ({ top, height }: ReadGlyph) => top - height;
  expect(bottom(glyphs.get(code('x'))!)).toBe(bottom(H));
  expect(bottom(glyphs.get(code('p'))!)).toBeLessThan(bottom(H) - 4);
  // A space has no lines to draw, so it comes without a bitmap but still moves the pen.
  expect(glyphs.get(code(' '))).toMatchObject({ width: 0, advance: 6 });
});

it.each([
  { font: 'Open Sans Italic', start: 0, text: 'Åland°' },
  { font: 'Open Sans Semibold', start: 1024, text: 'Одеса' },
  { font: 'Open Sans Regular,Arial Unicode MS Regular', start: 512, text: 'ʻ' },
  { font: 'Open Sans Regular', start: 7680, text: 'ạế' },
  { font: 'Open Sans Regular', start: 8192, text: '–″…' },
])('has the letters of "$text" in $font', ({ font, start, text }) => {
  const glyphs = glyphsOf(font, start);
  for (const letter of text) expect(glyphs.get(code(letter))?.bitmap?.length).toBeGreaterThan(0);
});

it('knows ranges and fonts from what is none', () => {
  expect(readRange('256-511')).toBe(256);
  // In turn: a start that is no multiple of 256, a range one too long, one beyond 65535, a stray
  // character, and no numbers.
  for (const bad of ['1-256', '0-256', '65536-65791', '0-255.', 'x']) {
    expect(readRange(bad)).toBeNull();
  }
  expect(openFace('Comic Sans')).toBeNull();
  expect(openFace('toString')).toBeNull();
});
