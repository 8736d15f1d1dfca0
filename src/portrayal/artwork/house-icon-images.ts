import { type ColourTableName, EINK_GREYS } from '../catalogue/colour-tables.ts';
import { inlandHatchColour } from '../world-palettes.ts';
import { recolourSvgForTheme } from './house-colours.ts';
import { HOUSE_ICON_SVGS } from './house-icons.ts';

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

const HEX_STROKE = /\bstroke="#[0-9a-f]{3,6}"/gi;

/** The drawing of a house icon in the colours of a table; null for a name that has none. */
export function houseIconSvg(name: string, table: ColourTableName = 'DAY'): string | null {
  const svg = Object.hasOwn(HOUSE_ICON_SVGS, name) ? HOUSE_ICON_SVGS[name] : undefined;
  if (svg === undefined) return null;
  const inStroke = (colour: string) => svg.replace(HEX_STROKE, `stroke="${colour}"`);
  if (name === 'hatch-uncharted') return inStroke(inlandHatchColour(table));
  if (name === 'hatch-nocoverage' && table === 'EINK_NIGHT') return inStroke(EINK_GREYS.DARK);
  return recolourSvgForTheme(svg, table);
}
