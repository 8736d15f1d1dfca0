import { attributeValueEntries } from '../catalogue/attribute-abbreviations.ts';

/** How a COLOUR code looks in lists and popups; the chart itself draws in its colour tables. */
export const LIGHT_COLOUR_HEX: Readonly<Record<number, string>> = {
  1: '#ffffff',
  2: '#333333',
  3: '#ef4444',
  4: '#22c55e',
  5: '#3b82f6',
  6: '#eab308',
  7: '#9ca3af',
  8: '#92400e',
  9: '#f59e0b',
  10: '#8b5cf6',
  11: '#f97316',
  12: '#d946ef',
  13: '#f472b6',
};

export interface LightColour {
  name: string;
  abbr: string;
  hex: string;
}

export const LIGHT_COLOURS: Readonly<Record<number, LightColour>> = Object.fromEntries(
  Object.entries(attributeValueEntries('COLOUR')).flatMap(([code, names]) => {
    const hex = LIGHT_COLOUR_HEX[Number(code)];
    return hex ? [[code, { ...names, hex }]] : [];
  }),
);

/** The theme colours in which a lamp is shown lit. */
export type LampClass = 'lampWhite' | 'lampRed' | 'lampGreen' | 'lampYellow';

const LAMP_CLASSES: Readonly<Record<string, LampClass>> = {
  White: 'lampWhite',
  Red: 'lampRed',
  Green: 'lampGreen',
  Yellow: 'lampYellow',
  Amber: 'lampYellow',
  Orange: 'lampYellow',
};

export function lampClassOf(code: number): LampClass | null {
  return LAMP_CLASSES[LIGHT_COLOURS[code]?.name ?? ''] ?? null;
}

/** One entry for each code, and a single unknown lamp for no codes at all. */
export function lampClassesOf(codes: readonly number[]): (LampClass | null)[] {
  return codes.length > 0 ? codes.map(lampClassOf) : [null];
}

export function colourNameOf(code: number): string | null {
  return LIGHT_COLOURS[code]?.name ?? null;
}

export function colourAbbrevOf(code: number): string | null {
  return LIGHT_COLOURS[code]?.abbr ?? null;
}

/** Such as "WR"; null when no code is known. */
export function colourAbbrevString(codes: readonly number[]): string | null {
  return codes.map((code) => colourAbbrevOf(code) ?? '').join('') || null;
}
