/**
 * Holds the words that the search and POI transports put into their errors; `refused` is used when
 * a refusal's body brings no words of its own.
 */
export const SEARCH_WORDS = {
  signedOut: 'Your session has expired. Sign in to search the chart.',
  unreachable: 'ZAVO could not be reached. Check your connection.',
  refused: 'ZAVO could not be reached.',
} as const;

export const POI_WORDS = {
  signedOut: 'Your session has expired. Sign in to see charted marinas.',
  unreachable: 'ZAVO could not be reached for charted marinas. Check your connection.',
  refused: 'ZAVO could not be reached for charted marinas.',
  unreadable: 'ZAVO returned a POI answer VEVErer could not read.',
} as const;
