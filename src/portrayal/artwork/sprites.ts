import { areaPatternImageId } from '../catalogue/area-pattern-images.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { lineStyleImageId } from '../catalogue/line-style-paint.ts';
import { AREA_PATTERN_SVGS } from './area-patterns.ts';
import { DAYMARK_SVGS } from './daymark-portrayal.ts';
import { LINE_STYLE_SVGS } from './line-styles.ts';
import { POINT_SYMBOL_SVGS } from './point-symbols.ts';
import { SECTOR_SPRITE_SVGS } from './sector-sprites.ts';
import { themeSymbolSvg } from './symbol-theming.ts';

export { svgPixelSize, themeSymbolSvg } from './symbol-theming.ts';

/** Every image that the S-52 chart style can name, as a drawing with colour tokens. */
export const SPRITE_SVGS: Readonly<Record<string, string>> = {
  ...POINT_SYMBOL_SVGS,
  ...DAYMARK_SVGS,
  ...renamed(AREA_PATTERN_SVGS, areaPatternImageId),
  ...renamed(LINE_STYLE_SVGS, lineStyleImageId),
  ...SECTOR_SPRITE_SVGS,
};

/** The line patterns that can be drawn; they keep their own length and height on the map. */
export const LINE_STYLE_IMAGE_IDS: ReadonlySet<string> = new Set(
  Object.keys(LINE_STYLE_SVGS).map(lineStyleImageId),
);

/** An image in the colours of a table; an area pattern is also known by its bare name. */
export function spriteSvg(id: string, table: ColourTableName = 'DAY'): string | null {
  const svg = SPRITE_SVGS[id] ?? AREA_PATTERN_SVGS[id];
  return svg ? themeSymbolSvg(svg, table) : null;
}

export function themeRasterSvg(svg: string, _table: ColourTableName = 'DAY'): string {
  return svg;
}

export function isSectorSprite(id: string): boolean {
  return id.startsWith('SL:');
}

function renamed(svgs: Readonly<Record<string, string>>, idOf: (name: string) => string) {
  return Object.fromEntries(Object.entries(svgs).map(([name, svg]) => [idOf(name), svg]));
}
