export const MARINA_WORDS = {
  unnamed: 'Marina (not named on the chart)',
  noSource: 'SOURCE NOT STATED',
  members: (count: number) =>
    `Charted ${count} times across cells; shown from the largest-scale chart.`,
  unreadable: 'ZAVO returned something unexpected for marinas.',
} as const;
