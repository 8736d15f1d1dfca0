/** How much of the chart is drawn, from little to all. */
export const COMPLEXITY_LEVELS = ['simple', 'medium', 'advanced', 'everything'] as const;
/**
 * Taken from the array, so a level added there also demands its entry in COMPLEXITY_COPY before
 * the code compiles.
 */
export type ComplexityLevel = (typeof COMPLEXITY_LEVELS)[number];

/**
 * Keys are what is stored, labels what is read: 'advanced' is shown as High, so "High, without…"
 * under medium means advanced.
 */
export const COMPLEXITY_COPY: Readonly<
  Record<ComplexityLevel, { label: string; summary: string }>
> = {
  simple: {
    label: 'Simple',
    summary: 'Depths, land, soundings, marks and every hazard. Other detail hidden.',
  },
  medium: {
    label: 'Medium',
    summary: 'High, without anchorages, dumping grounds or cell boundaries.',
  },
  advanced: {
    label: 'High',
    summary: 'Nearly everything. Caution areas, pipelines and seafloor cables hidden.',
  },
  everything: { label: 'All', summary: 'Everything ZAVO draws. Nothing hidden.' },
};
