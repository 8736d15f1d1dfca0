/*
 * Turns the parts of a glossary picture into a written account of the symbol's inks: its colours
 * with the parts that use them, its lines and its fills. `chartedInk` starts from the picture's
 * own parts unless the chart draws more, then sends each paint through the symbol's exceptions and
 * the common colour table. Fills and lines are gathered first, because the colour list is a
 * by-product of that walk.
 */
import { circle, drawn, filled, type IconPart, INK, path } from './icon-parts.ts';

/** How a symbol is coloured and drawn on the chart, part by part. */
export interface ChartedInk {
  colors: readonly { token: string; hex: string; usage: string }[];
  /** `pattern`: dash and gap. */
  lineStyles: readonly { element: string; width: number; pattern?: string; color: string }[];
  fillElements: readonly { element: string; color: string; opacity?: number }[];
}

interface Colour {
  token: string;
  hex: string;
  /** What the official presentation uses, where the chart differs. */
  standard?: string;
}

/**
 * Keyed by the paint used in the pictures, so short forms such as #000 come out as six digits.
 */
const COLOURS: Readonly<Record<string, Colour>> = {
  [INK.black]: { token: 'CHBLK', hex: '#000000' },
  [INK.white]: { token: 'White', hex: '#ffffff' },
  [INK.red]: { token: 'IALA-B Stbd Red', hex: INK.red },
  [INK.green]: { token: 'IALA-B Port Green', hex: INK.green },
  [INK.yellow]: { token: 'Cardinal Yellow', hex: INK.yellow },
  [INK.blue]: { token: 'Emergency Blue', hex: INK.blue },
  [INK.magenta]: { token: 'TRFCD', hex: INK.magenta },
};

const SPECIAL: Colour = { token: 'Special Yellow', hex: INK.yellow };
const SUBMERGED: Colour = {
  token: 'RESBL (SVG: #4a6fa5)',
  hex: '#4a6fa5',
  standard: '#0064b4',
};
const DANGEROUS: Colour = {
  token: 'DNGHL (SVG: #d42e12)',
  hex: '#d42e12',
  standard: '#ff0000',
};

/** Symbols with another colour on the chart than in their picture here. */
const CHARTED_COLOURS: Readonly<Record<string, Readonly<Record<string, Colour>>>> = {
  'buoy-barrel': { [INK.yellow]: SPECIAL },
  'buoy-special': { [INK.yellow]: SPECIAL },
  'wreck-submerged': { [INK.black]: SUBMERGED },
  'rock-underwater': { [INK.black]: SUBMERGED },
  obstruction: { [INK.black]: SUBMERGED },
  'wreck-dangerous': { [INK.black]: DANGEROUS },
};

/** Symbols with more on the chart than in their picture here. */
const CHARTED_PARTS: Readonly<Record<string, readonly IconPart[]>> = {
  'light-sector': [
    filled('Light dot', circle(16, 26, 2.5), INK.magenta),
    drawn('Sector boundary rays', path('M16 26L5 6M16 26L27 6'), 0.5, INK.magenta),
    drawn('Sector arc', path('M5 6A22.8 22.8 0 0 1 27 6'), 1, INK.magenta, '2,1'),
    { ...filled('Sector fill (left)', path('M16 26L5 6L16 3Z'), INK.magenta), opacity: 0.2 },
    { ...filled('Sector fill (right)', path('M16 26L27 6L16 3Z'), INK.magenta), opacity: 0.2 },
  ],
};

export function chartedInk(id: string, picture: readonly IconPart[]): ChartedInk {
  const parts = CHARTED_PARTS[id] ?? picture;
  // The symbol's exception wins, and a paint in neither table stands for itself.
  const colourOf = (paint: string): Colour =>
    CHARTED_COLOURS[id]?.[paint] ?? COLOURS[paint] ?? { token: paint, hex: paint };
  // Keyed by the colour object and in order of first use, fills before lines. For `buoy-can` the
  // black entry reads: Position dot, Mooring line, Cylindrical hull outline.
  const usages = new Map<Colour, Set<string>>();
  const use = (paint: string, element: string): string => {
    const colour = colourOf(paint);
    // A set, so the two cones of a cardinal buoy are named once here, though they remain two
    // entries in `fillElements`.
    usages.set(colour, (usages.get(colour) ?? new Set()).add(element));
    return colour.hex;
  };
  const fillElements = parts.flatMap(({ name, fill, opacity }) =>
    fill ? [{ element: name, color: use(fill, name), ...(opacity && { opacity }) }] : [],
  );
  const lineStyles = parts.flatMap(({ name, fill, pen }) => {
    if (!pen) return [];
    // A part with both fill and pen appears in both lists, and the suffix tells its line from its
    // surface.
    const element = fill ? `${name} outline` : name;
    const pattern = pen.dashes?.replaceAll(',', ', ');
    const color = use(pen.colour, element);
    return [{ element, width: pen.width, ...(pattern && { pattern }), color }];
  });
  const colors = [...usages].map(([{ token, hex, standard }, elements]) => ({
    token,
    hex,
    usage: [...elements].join(', ') + (standard ? ` (S-52 standard: ${standard})` : ''),
  }));
  return { colors, lineStyles, fillElements };
}
