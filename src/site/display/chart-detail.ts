/** How much of the chart is drawn, from little to all. */
export const COMPLEXITY_LEVELS = ['simple', 'medium', 'advanced', 'everything'] as const;
export type ComplexityLevel = (typeof COMPLEXITY_LEVELS)[number];
