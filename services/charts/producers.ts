/** Hydrographic offices by the two letters with which the names of their cells begin. */
const PRODUCERS: Readonly<Record<string, { charts: string; office: string }>> = {
  ZV: { charts: 'Invented sample', office: 'Sample charts of an invented harbour' },
  US: { charts: 'NOAA ENC', office: 'NOAA Office of Coast Survey' },
};

const codeOf = (cell: string): string => cell.slice(0, 2);

/** Whose chart a cell is, as a user reads it. */
export const chartSourceOf = (cell: string): string =>
  PRODUCERS[codeOf(cell)]?.charts ?? codeOf(cell);

/** Who issued the cells; of an office that isn't known here, the name that was given, or the letters. */
export const officesOf = (cells: readonly string[], unnamed?: string): string => {
  const officeOf = (code: string) => PRODUCERS[code]?.office ?? unnamed ?? code;
  return [...new Set(cells.map((cell) => officeOf(codeOf(cell))))].join(', ');
};

/** The letters of offices that have no name here. */
export const unnamedOfficesOf = (cells: readonly string[]): string[] =>
  [...new Set(cells.map(codeOf))].filter((code) => !Object.hasOwn(PRODUCERS, code));
