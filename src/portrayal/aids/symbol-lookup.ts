/** Gives its symbol when every attribute of `attrs` has the value that stands beside it. */
export interface LookupRow {
  attrs: readonly (readonly [acronym: string, value: string])[];
  symbol: string;
}

/**
 * How one class of aid chooses its S-52 point symbol: the first row that applies, else the default.
 * Rows with more conditions stand before rows with fewer.
 */
export interface SymbolLookupTable {
  defaultSymbol: string | null;
  rows: readonly LookupRow[];
}

/** The look-up tables by object class. */
export type AidLookupTables = Readonly<Record<string, SymbolLookupTable>>;

type LookupAttribute =
  'BOYSHP' | 'BCNSHP' | 'CATLAM' | 'CATCAM' | 'CONVIS' | 'CATSPM' | 'COLOUR' | 'COLPAT' | 'INFORM';

/** One row: a code, codes joined by commas, or a text for each attribute, and the symbol. */
export function when(attrs: Partial<Record<LookupAttribute, string>>, symbol: string): LookupRow {
  return { attrs: Object.entries(attrs), symbol };
}
