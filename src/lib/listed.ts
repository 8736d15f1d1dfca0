/** Items as a sentence lists them: "a, b and c". */
export const listed = (items: readonly string[], joint: 'and' | 'or' = 'and'): string =>
  [items.slice(0, -1).join(', '), ...items.slice(-1)].filter(Boolean).join(` ${joint} `);
