/** Times as phones read them, in UTC. */
export const isoTime = (ms: number): string => new Date(ms).toISOString();

/** The time to the whole second; null stays null. */
export const isoSeconds = (ms: number | null): string | null =>
  ms === null ? null : isoTime(ms).replace(/\.\d+Z$/, 'Z');
