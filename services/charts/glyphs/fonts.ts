import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Font, Glyph } from 'opentype.js';

const packages = createRequire(import.meta.url);
/** The package is CommonJS; an ES module reaches its names only in this way. */
const { parse } = packages('opentype.js') as typeof import('opentype.js');

/** The styles of Open Sans that charts are lettered in, by the names that map styles give them. */
const FACES: Readonly<Record<string, string>> = {
  'Open Sans Regular': '400-normal',
  'Open Sans Semibold': '600-normal',
  'Open Sans Italic': '400-italic',
};

/** What the client's styles ask for, name by name as it stands in the address. */
export const FONT_STACKS = [
  ...Object.keys(FACES),
  'Open Sans Regular,Arial Unicode MS Regular',
] as const;

/** One style of lettering, put together from the files that its alphabets come in. */
export interface Face {
  name: string;
  fonts: readonly Font[];
}

const opened = new Map<string, Face>();

/** The first known name of a font stack, as `Open Sans Regular,Arial Unicode MS Regular`. */
export function openFace(fontStack: string): Face | null {
  const name = fontStack.split(',').find((each) => Object.hasOwn(FACES, each.trim()));
  if (!name) return null;
  const known = opened.get(name.trim());
  if (known) return known;
  const face = { name: name.trim(), fonts: readFonts(FACES[name.trim()]!) };
  opened.set(face.name, face);
  return face;
}

/** The ʻokina of Hawaiian names isn't in the font; its form is that of the opening quote. */
const STAND_INS = new Map([[0x02bb, 0x2018]]);

export function findGlyph(face: Face, codePoint: number): { font: Font; glyph: Glyph } | null {
  const character = String.fromCodePoint(STAND_INS.get(codePoint) ?? codePoint);
  const font = face.fonts.find((each) => each.hasChar(character));
  return font ? { font, glyph: font.charToGlyph(character) } : null;
}

function readFonts(style: string): Font[] {
  const about = packages.resolve('@fontsource/open-sans/package.json');
  const folder = join(dirname(about), 'files');
  const files = readdirSync(folder).filter((file) => file.endsWith(`-${style}.woff`));
  // Latin letters stand in several files; those of the plain Latin one are the reference.
  const rank = (file: string) => (file.includes('-latin-') ? 0 : 1);
  files.sort((a, b) => rank(a) - rank(b) || a.localeCompare(b));
  return files.map((file) => {
    const { buffer, byteOffset, length } = readFileSync(join(folder, file));
    return parse(buffer.slice(byteOffset, byteOffset + length) as ArrayBuffer);
  });
}
