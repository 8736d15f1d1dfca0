/*
 * Holds the palette of the house and turns its colours into those of a colour table.
 * houseThemeColour converts a single colour, and recolourSvgForTheme runs it over the hex fills
 * and strokes of an SVG text, leaving the rest of the text alone.
 */
import { type ColourTableName, EINK_GREYS } from '../catalogue/colour-tables.ts';
import {
  capLuminance,
  DUSK_CEILING,
  NIGHT_CEILING,
  NIGHT_INK,
  nearestEinkGrey,
  nearestEinkNightGrey,
} from '../palette-light.ts';

export const HOUSE_INK = '#101418';
export const HOUSE_GREY = '#8B9298';

/** The house colours by COLOUR code. */
export const HOUSE_COLOURS: Readonly<Record<string, string>> = {
  1: '#F8FAFC',
  2: HOUSE_INK,
  3: '#E5484D',
  4: '#30A46C',
  5: '#3E63DD',
  6: '#FFC805',
  7: HOUSE_GREY,
  8: '#A66B3A',
  9: '#FFB224',
  10: '#7E4CCB',
  11: '#F76B15',
  12: '#D671C1',
};

/** A house colour as a colour table shows it. */
export function houseThemeColour(colour: string, table: ColourTableName = 'DAY'): string {
  switch (table) {
    case 'DUSK':
      return isColour(colour, HOUSE_INK) ? colour : capLuminance(colour, DUSK_CEILING);
    case 'NIGHT':
      // A cap on luminance cannot brighten the dark ink, so night exchanges it for NIGHT_INK.
      // Plain #000000 is not the ink and stays black.
      return isColour(colour, HOUSE_INK) ? NIGHT_INK : capLuminance(colour, NIGHT_CEILING);
    case 'EINK_MONO':
      return nearestEinkGrey(colour);
    case 'EINK_NIGHT':
      return isColour(colour, HOUSE_INK) || isColour(colour, EINK_GREYS.INK)
        ? EINK_GREYS.MID
        : nearestEinkNightGrey(colour);
    default:
      return colour;
  }
}

function isColour(colour: string, other: string): boolean {
  return colour.toLowerCase() === other.toLowerCase();
}

/**
 * Tokens and none do not match, and the closing quote rules out hex of other lengths, such as
 * eight digits.
 */
const HEX_ATTRIBUTE = /\b(fill|stroke)="#([0-9a-f]{6}|[0-9a-f]{3})"/gi;

/** A drawing in house colours as a colour table shows it. */
export function recolourSvgForTheme(svg: string, table: ColourTableName = 'DAY'): string {
  if (table === 'DAY' || table === 'EINK_COLOR') return svg;
  return svg.replace(HEX_ATTRIBUTE, (_, attribute: string, digits: string) => {
    // Doubles each digit of the short form, so that fa3 becomes ffaa33.
    const colour = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
    return `${attribute}="${houseThemeColour(`#${colour}`, table)}"`;
  });
}
