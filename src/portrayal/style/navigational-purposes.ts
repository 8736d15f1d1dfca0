/** What a cell is compiled for: 1 Overview, 2 General, 3 Coastal, 4 Approach, 5 Harbour, 6 Berthing. */
export const NAVIGATIONAL_PURPOSES = ['1', '2', '3', '4', '5', '6'] as const;
export type NavigationalPurpose = (typeof NAVIGATIONAL_PURPOSES)[number];

/** Digits in cell names that count as another purpose. */
export const PURPOSE_ALIASES: Readonly<Partial<Record<NavigationalPurpose, readonly string[]>>> = {
  '5': ['7'],
};

/** The third character of a cell's name tells what it is compiled for. */
export function purposeOfCell(name: unknown): NavigationalPurpose | null {
  const digit = typeof name === 'string' ? name.charAt(2) : '';
  const counts = (purpose: NavigationalPurpose) =>
    purpose === digit || PURPOSE_ALIASES[purpose]?.includes(digit);
  return NAVIGATIONAL_PURPOSES.find(counts) ?? null;
}

type ByPurpose<Value> = Readonly<Record<NavigationalPurpose, Value>>;

/** The zoom from which cells of a purpose are drawn. */
export const PURPOSE_MINZOOM: ByPurpose<number> = { 1: 0, 2: 5, 3: 7, 4: 9, 5: 11, 6: 11 };

/** The zoom from which cells of a purpose take the place of coarser ones. */
export const PURPOSE_TAKEOVER_ZOOM: ByPurpose<number> = { 1: 0, 2: 5, 3: 7, 4: 9, 5: 11, 6: 13 };

/** The zoom from which a feature gives way to cells of this purpose that cover it. */
export function purposeMinZoom(purpose: NavigationalPurpose): number {
  return Math.max(PURPOSE_MINZOOM[purpose], PURPOSE_TAKEOVER_ZOOM[purpose]);
}

export function finerPurposes(purpose: NavigationalPurpose): readonly NavigationalPurpose[] {
  return NAVIGATIONAL_PURPOSES.slice(NAVIGATIONAL_PURPOSES.indexOf(purpose) + 1);
}
