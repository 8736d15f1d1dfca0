import { attributeValueEntries } from '../catalogue/attribute-names.ts';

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
