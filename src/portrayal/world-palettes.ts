import type { ColourTableName } from './catalogue/colour-tables.ts';

/** The colours of the world around the charts. */
export interface WorldPalette {
  earth: string;
  /** The colour of open sea, which is also the ground under everything. */
  water: string;
  river: string;
  boundary: string;
  /** The land of countries whose charts are here: as the charts themselves have it, or each would show its edge. */
  jurisdiction: string;
  inlandWater: string;
  /** The hatch over inland water that no chart covers. */
  inlandHatch: string;
  stateLine: string;
  stateLabel: string;
  stateHalo: string;
  inlandShore: string;
  inlandLabel: string;
  inlandHalo: string;
}

export const WORLD_PALETTES: Readonly<Record<ColourTableName, WorldPalette>> = {
  DAY: {
    earth: '#807761',
    water: '#1B2328',
    river: '#24313A',
    boundary: '#4A575E',
    jurisdiction: '#D4C69D',
    inlandWater: '#B9CFDD',
    inlandHatch: '#5B7383',
    stateLine: '#B1A077',
    stateLabel: '#8E8468',
    stateHalo: '#D4C69D',
    inlandShore: '#8FA9BA',
    inlandLabel: '#54707F',
    inlandHalo: '#B9CFDD',
  },
  DUSK: {
    earth: '#544E3E',
    water: '#161D21',
    river: '#141B20',
    boundary: '#293135',
    jurisdiction: '#4a4433',
    inlandWater: '#62717A',
    inlandHatch: '#2E383F',
    stateLine: '#7d745b',
    stateLabel: '#9b9277',
    stateHalo: '#4a4433',
    inlandShore: '#4D5B67',
    inlandLabel: '#212629',
    inlandHalo: '#62717A',
  },
  NIGHT: {
    earth: '#333026',
    water: '#10161A',
    river: '#090D0F',
    boundary: '#131719',
    jurisdiction: '#2a2620',
    inlandWater: '#232A30',
    inlandHatch: '#5B7383',
    stateLine: '#484236',
    stateLabel: '#837963',
    stateHalo: '#2a2620',
    inlandShore: '#1C2227',
    inlandLabel: '#617484',
    inlandHalo: '#232A30',
  },
  EINK_COLOR: {
    earth: '#d8ccb0',
    water: '#4f5a62',
    river: '#4f5a62',
    boundary: '#000000',
    jurisdiction: '#f2e2b0',
    inlandWater: '#c8d6e0',
    inlandHatch: '#5B7383',
    stateLine: '#555555',
    stateLabel: '#000000',
    stateHalo: '#ffffff',
    inlandShore: '#555555',
    inlandLabel: '#000000',
    inlandHalo: '#ffffff',
  },
  EINK_MONO: {
    earth: '#aaaaaa',
    water: '#555555',
    river: '#555555',
    boundary: '#000000',
    jurisdiction: '#aaaaaa',
    inlandWater: '#ffffff',
    inlandHatch: '#555555',
    stateLine: '#555555',
    stateLabel: '#000000',
    stateHalo: '#ffffff',
    inlandShore: '#555555',
    inlandLabel: '#000000',
    inlandHalo: '#ffffff',
  },
  EINK_NIGHT: {
    earth: '#555555',
    water: '#000000',
    river: '#000000',
    boundary: '#aaaaaa',
    jurisdiction: '#555555',
    inlandWater: '#000000',
    inlandHatch: '#aaaaaa',
    stateLine: '#aaaaaa',
    stateLabel: '#aaaaaa',
    stateHalo: '#000000',
    inlandShore: '#aaaaaa',
    inlandLabel: '#aaaaaa',
    inlandHalo: '#000000',
  },
};

/** The entry of a colour table; a name that isn't one, from an older setting, takes the day's. */
export function ofColourTable<Entry>(
  entries: Readonly<Record<ColourTableName, Entry>>,
  table: ColourTableName,
): Entry {
  return Object.hasOwn(entries, table) ? entries[table] : entries.DAY;
}

export function inlandWaterColour(table: ColourTableName): string {
  return ofColourTable(WORLD_PALETTES, table).inlandWater;
}

export function inlandHatchColour(table: ColourTableName): string {
  return ofColourTable(WORLD_PALETTES, table).inlandHatch;
}
