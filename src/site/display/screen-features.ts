/** What the screen says of itself. */
export interface ScreenFeatures {
  update: 'slow' | 'fast' | 'none' | 'unsupported';
  monochrome: boolean;
}

export function readScreenFeatures(): ScreenFeatures {
  const matches = (query: string) => matchMedia(query).matches;
  // The first rate that matches wins. A browser that doesn't know the query matches none, which is
  // kept apart from the rate “none”.
  const update = (['slow', 'fast', 'none'] as const).find((rate) => matches(`(update: ${rate})`));
  return { update: update ?? 'unsupported', monochrome: matches('(monochrome)') };
}

/**
 * A slow monochrome screen gives “This screen reports: refresh slow, monochrome.”
 */
export const screenReport = ({ update, monochrome }: ScreenFeatures): string =>
  `This screen reports: ${update === 'unsupported' ? 'refresh not reported' : `refresh ${update}`}${monochrome ? ', monochrome' : ''}.`;
