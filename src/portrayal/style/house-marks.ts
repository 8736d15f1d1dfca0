import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { DAYMARK_TOPSHP_SHAPES, type DaymarkShape } from '../artwork/daymark-portrayal.ts';
import { HOUSE_COLOURS, HOUSE_GREY, houseThemeColour } from '../artwork/house-colours.ts';
import { houseIconId } from '../artwork/house-icon-images.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { lightColourCase } from '../expressions/light-colours.ts';
import {
  attributeNumber,
  type CodeRow,
  firstListedMatchExpression,
} from '../language/attributes.ts';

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
