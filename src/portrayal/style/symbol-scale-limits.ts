/** In percent; the steps are those of the controls that set a scale. */
export const SYMBOL_SCALE_LIMITS = {
  min: 50,
  max: 200,
  standard: 100,
  buttonStep: 10,
  sliderStep: 5,
} as const;

export function clampSymbolScale(percent: unknown): number {
  const { min, max, standard } = SYMBOL_SCALE_LIMITS;
  if (typeof percent !== 'number' || !Number.isFinite(percent)) return standard;
  return Math.min(Math.max(Math.round(percent), min), max);
}
