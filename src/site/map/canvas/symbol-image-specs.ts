/*
 * Turns the name of an image into the SVG text, pixel size and flags that it is drawn from. The
 * prefix of the name picks the source of the drawing, and a name without a known prefix is looked
 * up in the official set. Except for tinted house icons, the drawing is put into the colours of
 * the table first. Then its size is settled by kind, and the size in the SVG text is rewritten to
 * match the spec where the text allows it.
 */
import type { SymbolImageSpec } from '../../../lib/map/image-sheets.ts';
import { SECTOR_ARC_TOKENS, sectorArcColour } from '../../../portrayal/aids/sector-arc-colours.ts';
import {
  HOUSE_ICON_PREFIX,
  houseIconId,
  houseIconSvg,
  TINTED_HOUSE_ICONS,
} from '../../../portrayal/artwork/house-icon-images.ts';
import { HOUSE_ICON_SVGS } from '../../../portrayal/artwork/house-icons.ts';
import { RASTER_SYMBOLS } from '../../../portrayal/artwork/raster-symbols.ts';
import {
  S101_IMAGE_PREFIX,
  S101_SYMBOL_SVGS,
  themeS101Svg,
} from '../../../portrayal/artwork/s101.ts';
import {
  isSectorSprite,
  LINE_STYLE_IMAGE_IDS,
  SPRITE_SVGS,
  svgPixelSize,
  themeSymbolSvg,
} from '../../../portrayal/artwork/sprites.ts';
import {
  areaPatternPixelSize,
  isAreaPatternImageId,
} from '../../../portrayal/catalogue/area-pattern-images.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';
import { RASTER_IMAGE_PREFIX } from '../../../portrayal/style/raster-family.ts';

/** Symbols are drawn finer than they stand on the chart, for screens with finer pixels. */
const PIXEL_RATIO = 2;
const POINT_SYMBOL_PX = 128;
const UNSIZED_PX = 64;
const IS_PATTERN = /^(hatch|eink)-/;

/** Images of the official set, which every family falls back on. */
export const isBaseImage = (id: string): boolean => Object.hasOwn(SPRITE_SVGS, id);

/** The image that a style names, in the colours of a table; null for a name that nobody draws. */
export function symbolImageSpec(id: string, table: ColourTableName): SymbolImageSpec | null {
  // A name with a known prefix is answered from its own source alone: if that source lacks it, the
  // result is null and the official set is not tried.
  if (id.startsWith(HOUSE_ICON_PREFIX)) {
    return houseImage(id, id.slice(HOUSE_ICON_PREFIX.length), table);
  }
  if (id.startsWith(RASTER_IMAGE_PREFIX)) {
    const svg = RASTER_SYMBOLS[id.slice(RASTER_IMAGE_PREFIX.length)];
    return svg ? doubled(id, themeSymbolSvg(svg, table)) : null;
  }
  if (id.startsWith(S101_IMAGE_PREFIX)) {
    const svg = themeS101Svg(id.slice(S101_IMAGE_PREFIX.length), table);
    return svg ? doubled(id, svg) : null;
  }
  const svg = SPRITE_SVGS[id];
  if (!svg) return null;
  // The arc colours go in first because withArcColour searches for the literal token names in the
  // fills, so it needs the drawing as it was stored.
  return baseImage(id, themeSymbolSvg(isSectorSprite(id) ? withArcColour(svg, table) : svg, table));
}

/** Sectors stay apart where the table gives all lights one colour. */
const withArcColour = (svg: string, table: ColourTableName): string =>
  SECTOR_ARC_TOKENS.reduce(
    (drawn, token) =>
      drawn.replaceAll(`fill="${token}"`, `fill="${sectorArcColour(token, table)}"`),
    svg,
  );

/** The images that a family has beside the official ones. */
export function familyImageIds(family: SymbolFamily): string[] {
  switch (family) {
    case 's101':
      return Object.keys(S101_SYMBOL_SVGS).map((name) => S101_IMAGE_PREFIX + name);
    case 'raster':
      return Object.keys(RASTER_SYMBOLS).map((name) => RASTER_IMAGE_PREFIX + name);
    case 'zavo':
      // Patterns are left out of this list, but symbolImageSpec still draws one when a layer names
      // it.
      return Object.keys(HOUSE_ICON_SVGS)
        .filter((name) => !IS_PATTERN.test(name))
        .map(houseIconId);
    default:
      return [];
  }
}

/**
 * A drawing declared as 40 by 20 stays 40 by 20 as a line style and becomes 80 by 40 as a sector.
 * At pixel ratio 2 these cover 20 by 10 and 40 by 20 on the chart.
 */
function baseImage(id: string, svg: string): SymbolImageSpec {
  const own = svgPixelSize(svg);
  if (LINE_STYLE_IMAGE_IDS.has(id) || isSectorSprite(id)) {
    const times = isSectorSprite(id) ? 2 : 1;
    if (own) return image(id, svg, own.w * times, own.h * times);
    const size = { width: UNSIZED_PX, height: UNSIZED_PX };
    return { id, svg, ...size, pixelRatio: PIXEL_RATIO, sdf: false };
  }
  const patternPx = areaPatternPixelSize(id);
  // Rounding keeps the side a whole number of pixels: a pattern size of 12.3 gives 24.6, so 25.
  const side = patternPx === null ? UNSIZED_PX : Math.round(patternPx * PIXEL_RATIO);
  // Whatever is no pattern gets the same square, 128 pixels drawn for 64 on the chart, whatever
  // size its SVG declares.
  const px = isAreaPatternImageId(id) ? side : POINT_SYMBOL_PX;
  return image(id, svg, px, px);
}

/**
 * A tinted icon skips the colour table and is marked sdf, so that the renderer can colour it
 * through the layer's paint.
 */
function houseImage(id: string, name: string, table: ColourTableName): SymbolImageSpec | null {
  const isTinted = TINTED_HOUSE_ICONS.has(name);
  const svg = isTinted ? (HOUSE_ICON_SVGS[name] ?? null) : houseIconSvg(name, table);
  if (svg === null) return null;
  if (!IS_PATTERN.test(name)) return { ...doubled(id, svg), sdf: isTinted };
  const { w, h } = declaredSize(id, svg);
  // Patterns keep their declared size at ratio 1. A 16 pixel pattern therefore covers 16 on the
  // chart, just as a 16 pixel icon does after being drawn at 32 with ratio 2.
  return { ...image(id, svg, w, h), pixelRatio: 1 };
}

function doubled(id: string, svg: string): SymbolImageSpec {
  const { w, h } = declaredSize(id, svg);
  return image(id, svg, 2 * w, 2 * h);
}

/**
 * Throws instead of guessing a size. The error passes through symbolImageSpec, so a caller that
 * maps over many names loses the whole batch.
 */
function declaredSize(id: string, svg: string): { w: number; h: number } {
  const size = svgPixelSize(svg);
  if (!size) throw new Error(`symbol-image-specs: ${id} declares no width/height`);
  return size;
}

function image(id: string, svg: string, width: number, height: number): SymbolImageSpec {
  // Only the first pair is rewritten, and only with width directly before height, both whole
  // numbers in double quotes. Text in another form stays as it is, while the spec still carries
  // the new size.
  const sized = svg.replace(/\bwidth="\d+"\s+height="\d+"/, `width="${width}" height="${height}"`);
  return { id, svg: sized, width, height, pixelRatio: PIXEL_RATIO, sdf: false };
}
