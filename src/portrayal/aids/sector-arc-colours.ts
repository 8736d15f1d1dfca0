import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { type ColourTableName, EINK_GREYS } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';

/** The colour tokens that a sector's arc can take. */
export const SECTOR_ARC_TOKENS = ['LITRD', 'LITGN', 'LITYW', 'CHMGD', 'CHBRN'] as const;
export type SectorArcToken = (typeof SECTOR_ARC_TOKENS)[number];

/** The arc of a sector with these COLOUR codes; white shown with red or green counts as that. */
export function sectorArcToken(codes: readonly number[], obscured: boolean): SectorArcToken {
  if (obscured) return 'CHBRN';
  switch (codes.toSorted((a, b) => a - b).join()) {
    case '3':
    case '1,3':
      return 'LITRD';
    case '4':
    case '1,4':
      return 'LITGN';
    case '1':
    case '6':
    case '11':
      return 'LITYW';
    default:
      return 'CHMGD';
  }
}

const { INK, MID, PAPER } = EINK_GREYS;
/** Where there are only greys, a red arc is full, a green one grey, and a white one open. */
const ARC_GREYS: Partial<Record<ColourTableName, Partial<Record<SectorArcToken, string>>>> = {
  EINK_MONO: { LITRD: INK, LITGN: MID, LITYW: PAPER },
  EINK_NIGHT: { LITRD: PAPER, LITGN: MID, LITYW: INK },
};

export const sectorArcColour = (token: SectorArcToken, table: ColourTableName): string =>
  ARC_GREYS[table]?.[token] ?? resolveColourToken(token, table);

/** The colour of a drawn sector arc, by the token in its `arcColourToken`. */
export function sectorArcColourExpression(table: ColourTableName = 'DAY'): ExpressionSpecification {
  const colour = (token: SectorArcToken) => sectorArcColour(token, table);
  const [first, ...others] = SECTOR_ARC_TOKENS;
  return [
    'match',
    ['get', 'arcColourToken'],
    first,
    colour(first),
    ...others.flatMap((token) => [token, colour(token)]),
    colour('CHMGD'),
  ];
}
