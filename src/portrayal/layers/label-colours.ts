import { type ColourTableName, EINK_GREYS } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import {
  capLuminance,
  DUSK_CEILING,
  NIGHT_CEILING,
  NIGHT_INK,
  NIGHT_MUTED_INK,
} from '../palette-light.ts';

export const LABEL_INK = '#1a1d23';

interface ColourRole {
  day: string;
  /** By night a role is the full ink, the muted ink, or its own hue as dim as the muted ink. */
  night: 'ink' | 'muted' | 'hue';
}

const LABEL_COLOUR_ROLES = {
  // Shoal water is light even by night: muted letters would sink in it.
  WATER: { day: '#9ec1d8', night: 'ink' },
  WATER_DEEP: { day: '#8fb8d0', night: 'ink' },
  LAND_REGION: { day: '#e8d8b8', night: 'muted' },
  LAND_NATURAL: { day: '#e0d8c8', night: 'muted' },
  CITY: { day: '#f1e7d2', night: 'muted' },
  AIRPORT: { day: '#d4c9b0', night: 'muted' },
  STRUCTURE: { day: '#bfa88a', night: 'muted' },
  STRUCTURE_LIGHT: { day: '#c8c0b0', night: 'muted' },
  SOUNDING: { day: '#c8c8c8', night: 'ink' },
  KELP: { day: '#3f8a34', night: 'hue' },
  NAV_WHITE: { day: '#ffffff', night: 'ink' },
  NAV_CREAM: { day: '#fdf0b0', night: 'ink' },
  NAV_YELLOW: { day: '#eab308', night: 'ink' },
  NAV_BLUE: { day: '#b0c8e8', night: 'muted' },
} satisfies Record<string, ColourRole>;

export type LabelColourRole = keyof typeof LABEL_COLOUR_ROLES;

export interface LabelColours {
  text: string;
  halo: string;
}

/** Dark letters on a halo in the role's colour; on a dark chart, letters in the colour itself. */
export function roleColours(role: LabelColourRole, table: ColourTableName): LabelColours {
  const { day }: ColourRole = LABEL_COLOUR_ROLES[role];
  switch (table) {
    case 'NIGHT':
      return { text: nightColour(role), halo: resolveColourToken('UIBCK', table) };
    case 'EINK_NIGHT':
      return { text: EINK_GREYS.MID, halo: EINK_GREYS.INK };
    case 'EINK_COLOR':
    case 'EINK_MONO':
      return { text: EINK_GREYS.INK, halo: EINK_GREYS.PAPER };
    case 'DUSK':
      return { text: LABEL_INK, halo: capLuminance(day, DUSK_CEILING) };
    default:
      return { text: LABEL_INK, halo: day };
  }
}

/** On a dim chart a faded name couldn't be read. */
export function fadesNames(table: ColourTableName): boolean {
  return table !== 'DUSK' && table !== 'NIGHT';
}

/** Chart ink on the colour of its ground; in dim light, where a tint may lie below, on a dark halo. */
export function inkColours(
  ground: 'CHWHT' | 'DEPMD' | 'LANDA',
  table: ColourTableName,
): LabelColours {
  return {
    text: resolveColourToken('CHBLK', table),
    halo: resolveColourToken(table === 'DUSK' || table === 'NIGHT' ? 'UIBCK' : ground, table),
  };
}

function nightColour(role: LabelColourRole): string {
  const { day, night }: ColourRole = LABEL_COLOUR_ROLES[role];
  if (night === 'hue') return capLuminance(day, NIGHT_CEILING);
  return night === 'ink' ? NIGHT_INK : NIGHT_MUTED_INK;
}
