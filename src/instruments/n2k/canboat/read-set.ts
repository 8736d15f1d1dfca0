/*
 * Narrows the catalogue to the rows that have fields, at run time and in the type alike, so a
 * lookup keeps its exact field names.
 */
import { PGN_CATALOGUE } from './pgn-catalogue.ts';

type Catalogue = typeof PGN_CATALOGUE;
type ReadSet = {
  [Pgn in keyof Catalogue as Catalogue[Pgn] extends { fields: object }
    ? Pgn
    : never]: Catalogue[Pgn] extends { fields: infer Fields } ? Fields : never;
};

/** The fields that are read, by PGN. */
export const READ_SET = Object.fromEntries(
  Object.entries(PGN_CATALOGUE).flatMap(([pgn, row]) =>
    'fields' in row ? [[pgn, row.fields]] : [],
  ),
) as ReadSet;
