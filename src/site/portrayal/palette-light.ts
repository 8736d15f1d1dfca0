import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { DAYMARK_TOPSHP_SHAPES, type DaymarkShape } from './artwork/daymark-portrayal.ts';
import { HOUSE_ICON_SVGS } from './artwork/house-icons.ts';
import { type ColourTableName, EINK_GREYS } from './catalogue/colour-tables.ts';
import { resolveColourToken } from './catalogue/colours.ts';
import {
  attributeNumber,
  type CodeRow,
  firstListedMatchExpression,
} from './expressions/attributes.ts';
import { lightColourCase } from './expressions/light-colours.ts';
import { inlandHatchColour } from './world-palettes.ts';

type Channels = readonly [red: number, green: number, blue: number];

/** The bytes of a colour written as "#rrggbb"; the hash may be left out. */
export function parseHexColour(text: string): Channels {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1];
  if (!digits) throw new Error(`palette-light: "${text}" is not a #rrggbb colour`);
  const value = Number.parseInt(digits, 16);
  return [value >> 16, (value >> 8) & 0xff, value & 0xff];
}

export function srgbToLinear(byte: number): number {
  const encoded = byte / 255;
  return encoded <= 0.04045 ? encoded / 12.92 : ((encoded + 0.055) / 1.055) ** 2.4;
}

export function linearToSrgbByte(light: number): number {
  const encoded = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return Math.round(Math.min(Math.max(encoded, 0), 1) * 255);
}

/** 0 for black, 1 for white. */
export function relativeLuminance(colour: string): number {
  const [red, green, blue] = parseHexColour(colour);
  return 0.2126 * srgbToLinear(red) + 0.7152 * srgbToLinear(green) + 0.0722 * srgbToLinear(blue);
}

/** The colour under `factor` times the light: its hue stays. */
export function scaleLinearLight(colour: string, factor: number): string {
  const bytes = parseHexColour(colour).map((byte) => linearToSrgbByte(srgbToLinear(byte) * factor));
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** The colour, dimmed to the ceiling when it is brighter. */
export function capLuminance(colour: string, ceiling: number): string {
  const luminance = relativeLuminance(colour);
  return scaleLinearLight(colour, luminance <= ceiling ? 1 : ceiling / luminance);
}

const { INK, DARK, MID, PAPER } = EINK_GREYS;

export function nearestEinkGrey(colour: string): string {
  return nearestGrey(colour, [INK, DARK, MID, PAPER]);
}

/** Without black, which is the ground of the night table. */
export function nearestEinkNightGrey(colour: string): string {
  return nearestGrey(colour, [DARK, MID, PAPER]);
}

/** Of two greys equally near, the first. */
function nearestGrey(colour: string, greys: readonly [string, ...string[]]): string {
  const luminance = relativeLuminance(colour);
  const distance = (grey: string) => Math.abs(relativeLuminance(grey) - luminance);
  return greys.reduce((nearest, grey) => (distance(grey) < distance(nearest) ? grey : nearest));
}

export const NIGHT_INK = resolveColourToken('CHBLK', 'NIGHT');
/** The brightest that anything but the night's ink may be, to spare the eyes. */
export const NIGHT_MUTED_INK = scaleLinearLight(NIGHT_INK, 0.43);

export const HOUSE_INK = '#101418';
export const HOUSE_GREY = '#8B9298';

/** By COLOUR code. */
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

export const HOUSE_ICON_HALO = { colour: HOUSE_INK, width: 1 } as const;

interface DashedLine {
  token: string;
  width: number;
  dash: readonly number[];
}

/** Plain lines in place of complex line styles, by object class. */
export const HOUSE_DASHED_LINES: Readonly<Record<string, DashedLine>> = {
  CBLSUB: { token: 'CHMGD', width: 0.8, dash: [6, 3] },
  PIPSOL: { token: 'PIPLN', width: 0.8, dash: [6, 3] },
};

/** A house colour as a colour table shows it. */
export function houseThemeColour(colour: string, table: ColourTableName = 'DAY'): string {
  switch (table) {
    case 'DUSK':
      return isColour(colour, HOUSE_INK) ? colour : capLuminance(colour, DUSK_CEILING);
    case 'NIGHT':
      return isColour(colour, HOUSE_INK) ? NIGHT_INK : capLuminance(colour, NIGHT_CEILING);
    case 'EINK_MONO':
      return nearestEinkGrey(colour);
    case 'EINK_NIGHT':
      return isColour(colour, HOUSE_INK) || isColour(colour, INK)
        ? MID
        : nearestEinkNightGrey(colour);
    default:
      return colour;
  }
}

/** The luminance that nothing but ink exceeds, in the tables for dim light. */
export const DUSK_CEILING = relativeLuminance(resolveColourToken('CHBLK', 'DUSK'));
export const NIGHT_CEILING = relativeLuminance(NIGHT_MUTED_INK);

function isColour(colour: string, other: string): boolean {
  return colour.toLowerCase() === other.toLowerCase();
}

const HEX_ATTRIBUTE = /\b(fill|stroke)="#([0-9a-f]{6}|[0-9a-f]{3})"/gi;

/** A drawing in house colours as a colour table shows it. */
export function recolourSvgForTheme(svg: string, table: ColourTableName = 'DAY'): string {
  if (table === 'DAY' || table === 'EINK_COLOR') return svg;
  return svg.replace(HEX_ATTRIBUTE, (_, attribute: string, digits: string) => {
    const colour = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
    return `${attribute}="${houseThemeColour(`#${colour}`, table)}"`;
  });
}

const CHROMATIC_CODES = ['3', '4', '6', '11', '9', '5', '10', '12'];
const NEUTRAL_CODES = ['1', '2', '8', '7'];

/** The tint of a buoy's or beacon's icon: its first colour, before white, black, brown and grey. */
export function houseColourExpression(table: ColourTableName = 'DAY'): ExpressionSpecification {
  const rows = (codes: readonly string[]) =>
    codes.map((code): CodeRow => [code, houseColour(code, table)]);
  return firstListedMatchExpression(
    'COLOUR',
    rows(CHROMATIC_CODES),
    firstListedMatchExpression('COLOUR', rows(NEUTRAL_CODES), houseThemeColour(HOUSE_GREY, table)),
  );
}

/** The tint of a light's flare. */
export function houseLightColourExpression(
  table: ColourTableName = 'DAY',
): ExpressionSpecification {
  return lightColourCase((code) => houseColour(code, table), houseThemeColour(HOUSE_GREY, table));
}

function houseColour(code: string, table: ColourTableName): string {
  return houseThemeColour(HOUSE_COLOURS[code] ?? HOUSE_GREY, table);
}

export const HOUSE_ICON_PREFIX = 'zavo:';

export function houseIconId(name: string): string {
  return HOUSE_ICON_PREFIX + name;
}

/** No chart covers this part of the sea. */
export const NO_COVERAGE_HATCH = houseIconId('hatch-nocoverage');
/** No chart covers this lake or river. */
export const UNCHARTED_HATCH = houseIconId('hatch-uncharted');

/** Icons of one shape, which the style colours. */
export const TINTED_HOUSE_ICONS: ReadonlySet<string> = new Set([
  'buoy-can',
  'buoy-conical',
  'buoy-spherical',
  'buoy-pillar',
  'buoy-spar',
  'buoy-barrel',
  'buoy-super',
  'beacon-generic',
  'beacon-tower',
  'beacon-lattice',
  'beacon-stake',
  'beacon-cairn',
  'light-flare',
  'lightship',
  'daymark-triangle',
  'daymark-triangle-down',
  'daymark-square',
  'daymark-rhombus',
]);

export const HOUSE_TINTED_CLASSES: ReadonlySet<string> = new Set([
  'BOYLAT',
  'BOYSPP',
  'BOYINB',
  'BCNLAT',
  'BCNSPP',
  'DAYMAR',
]);

type IconRule = () => string | ExpressionSpecification;

const houseBuoyIcon = iconByCode('BOYSHP', 'buoy-pillar', {
  1: 'buoy-conical',
  2: 'buoy-can',
  3: 'buoy-spherical',
  4: 'buoy-pillar',
  5: 'buoy-spar',
  6: 'buoy-barrel',
  7: 'buoy-super',
  8: 'buoy-super',
});

const houseBeaconIcon = iconByCode('BCNSHP', 'beacon-generic', {
  1: 'beacon-stake',
  2: 'beacon-stake',
  3: 'beacon-tower',
  4: 'beacon-lattice',
  5: 'beacon-stake',
  6: 'beacon-cairn',
});

const houseCardinalIcon = iconByCode('CATCAM', 'cardinal-n', {
  1: 'cardinal-n',
  2: 'cardinal-e',
  3: 'cardinal-s',
  4: 'cardinal-w',
});

const HOUSE_DAYMARK_ICONS: Readonly<Record<DaymarkShape, string>> = {
  'triangle-up': 'daymark-triangle',
  'triangle-down': 'daymark-triangle-down',
  rhombus: 'daymark-rhombus',
  square: 'daymark-square',
};

const houseDaymarkIcon = iconByCode(
  'TOPSHP',
  HOUSE_DAYMARK_ICONS.square,
  Object.fromEntries(
    DAYMARK_TOPSHP_SHAPES.map(([code, shape]) => [code, HOUSE_DAYMARK_ICONS[shape]]),
  ),
);

/** The icon of each class that the house family draws; the others keep their official symbol. */
export const HOUSE_CLASS_ICONS: Readonly<Record<string, IconRule>> = {
  BOYLAT: houseBuoyIcon,
  BOYSPP: houseBuoyIcon,
  BOYINB: houseBuoyIcon,
  BOYCAR: houseCardinalIcon,
  BCNCAR: houseCardinalIcon,
  BOYISD: () => houseIconId('isolated-danger'),
  BCNISD: () => houseIconId('isolated-danger'),
  BOYSAW: () => houseIconId('safe-water'),
  BCNSAW: () => houseIconId('safe-water'),
  BCNLAT: houseBeaconIcon,
  BCNSPP: houseBeaconIcon,
  LIGHTS: () => houseIconId('light-flare'),
  LITFLT: () => houseIconId('lightship'),
  LITVES: () => houseIconId('lightship'),
  FOGSIG: () => houseIconId('badge-sound'),
  RTPBCN: () => houseIconId('badge-radar'),
  RDOSTA: () => houseIconId('badge-radar'),
  DAYMAR: houseDaymarkIcon,
};

function iconByCode(
  acronym: string,
  fallback: string,
  icons: Readonly<Record<number, string>>,
): IconRule {
  const pairs = Object.entries(icons).map(
    ([code, icon]) => [Number(code), houseIconId(icon)] as const,
  );
  const [first, ...others] = pairs;
  return () =>
    first
      ? ['match', attributeNumber(acronym, 0), ...first, ...others.flat(), houseIconId(fallback)]
      : houseIconId(fallback);
}

const HEX_STROKE = /\bstroke="#[0-9a-f]{3,6}"/gi;

/** The drawing of a house icon in the colours of a table; null for a name that has none. */
export function houseIconSvg(name: string, table: ColourTableName = 'DAY'): string | null {
  const svg = Object.hasOwn(HOUSE_ICON_SVGS, name) ? HOUSE_ICON_SVGS[name] : undefined;
  if (svg === undefined) return null;
  const inStroke = (colour: string) => svg.replace(HEX_STROKE, `stroke="${colour}"`);
  if (name === 'hatch-uncharted') return inStroke(inlandHatchColour(table));
  if (name === 'hatch-nocoverage' && table === 'EINK_NIGHT') return inStroke(DARK);
  return recolourSvgForTheme(svg, table);
}
