/*
 * Turns an icon name into the parts that a renderer needs: outlines, filled shapes, shapes to cut
 * out, and whether a slash crosses it. Names with a drawing of their own come back as outlines
 * alone. The others are variants, which pick elements of an outline drawing by position, so the
 * order of elements in that drawing must not change unnoticed.
 */
import type { Drawing } from './drawing.ts';
import { NAUTICAL_DRAWINGS } from './nautical-drawings.ts';
import { OUTLINES } from './outline-drawings.ts';

/** Made from an outline instead of drawn again. The numbers count the outline's elements from 0. */
interface Variant {
  of: keyof typeof OUTLINES;
  /** Filled; what is neither filled nor kept as an outline is cut out of these. */
  fill?: readonly number[];
  /**
   * Counts only beside fill; an element named in both is filled.
   */
  outline?: readonly number[];
  slash?: boolean;
}

/**
 * With satisfies the entries are checked as Variant while the exact keys survive, and IconName is
 * built from those.
 */
const VARIANTS = {
  'triangle-alert-filled': { of: 'triangle-alert', fill: [0] },
  'circle-alert-filled': { of: 'circle-alert', fill: [0] },
  'octagon-alert-filled': { of: 'octagon-alert', fill: [2] },
  'circle-check-filled': { of: 'circle-check', fill: [0] },
  'circle-x-filled': { of: 'circle-x', fill: [0] },
  'info-filled': { of: 'info', fill: [0] },
  'square-check-filled': { of: 'square-check', fill: [0] },
  'map-pin-filled': { of: 'map-pin', fill: [0] },
  'alarm-clock-filled': { of: 'alarm-clock', fill: [0], outline: [2, 3, 4, 5] },
  'layers-filled': { of: 'layers', fill: [0], outline: [1, 2] },
  'bell-off': { of: 'bell', slash: true },
  'bell-off-filled': { of: 'bell', fill: [1], outline: [0], slash: true },
  'volume-off-filled': { of: 'volume-2', fill: [0], slash: true },
  'eye-off': { of: 'eye', slash: true },
  'eye-off-filled': { of: 'eye', fill: [0], slash: true },
  'locate-off': { of: 'locate', slash: true },
  'locate-off-filled': { of: 'locate', fill: [4], outline: [0, 1, 2, 3], slash: true },
  'waves-slash': { of: 'waves', slash: true },
  'rectangle-slash': { of: 'rectangle-horizontal', slash: true },
  'antenna-slash': { of: 'antenna', slash: true },
} satisfies Record<string, Variant>;

export type IconName =
  keyof typeof OUTLINES | keyof typeof NAUTICAL_DRAWINGS | keyof typeof VARIANTS;

export interface ResolvedGlyph {
  outline: Drawing;
  filled: Drawing;
  cutOut: Drawing;
  slash: boolean;
}

/**
 * Drawn icons are looked up before variants, so a variant whose name is also in one of the drawing
 * tables would never be reached.
 */
export function resolveGlyph(name: IconName): ResolvedGlyph {
  if (isIn(NAUTICAL_DRAWINGS, name)) return plain(NAUTICAL_DRAWINGS[name]);
  if (isIn(OUTLINES, name)) return plain(OUTLINES[name]);
  const { of, fill, outline, slash = false }: Variant = VARIANTS[name];
  const drawing: Drawing = OUTLINES[of];
  // Without fill nothing is cut out: 'bell-off' is the whole bell as an outline, plus the slash.
  if (!fill) return { ...plain(drawing), slash };
  const isFilled = (at: number) => fill.includes(at);
  const isOutline = (at: number) => !isFilled(at) && outline?.includes(at) === true;
  // Each element lands in exactly one part and keeps its order. In 'bell-off-filled' element 1 is
  // filled and element 0 stays an outline; in 'info-filled' element 0 is filled and the rest is
  // cut out.
  return {
    outline: drawing.filter((_, at) => isOutline(at)),
    filled: drawing.filter((_, at) => isFilled(at)),
    cutOut: drawing.filter((_, at) => !isFilled(at) && !isOutline(at)),
    slash,
  };
}

const plain = (outline: Drawing): ResolvedGlyph => ({
  outline,
  filled: [],
  cutOut: [],
  slash: false,
});

/**
 * Looks at own keys only, so inherited ones such as toString do not count, and narrows the name
 * for the lookup that follows.
 */
const isIn = <Table extends object>(table: Table, name: PropertyKey): name is keyof Table =>
  Object.hasOwn(table, name);
