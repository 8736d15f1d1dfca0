import type { InstrumentKind } from '../feeds/instrument-kinds.ts';
import { PGN_CATALOGUE, type PgnRow, type PgnUse } from './canboat/pgn-catalogue.ts';

const ROWS: ReadonlyMap<number, PgnRow> = new Map(
  Object.entries(PGN_CATALOGUE).map(([pgn, row]) => [Number(pgn), row]),
);

/** Null for messages that are counted together. */
export const nameOfPgn = (pgn: number): string | null => ROWS.get(pgn)?.name ?? null;

/** Whether messages of a PGN come in several frames; only known for those of the catalogue. */
export const isFast = (pgn: number): boolean => ROWS.get(pgn)?.fast ?? false;

/** What a message of this PGN carries. */
export const kindsOfPgn = (pgn: number): readonly InstrumentKind[] => ROWS.get(pgn)?.carries ?? [];

/** What becomes of a message; its PGN alone decides. "read" is own ship. */
export type PgnVerdict = Exclude<PgnUse, 'identity'> | 'notRead';

export function verdictOfPgn(pgn: number): PgnVerdict {
  const { use = 'notRead' } = ROWS.get(pgn) ?? {};
  return use === 'identity' ? 'notRead' : use;
}

export const isOwnShipPgn = (pgn: number): boolean => verdictOfPgn(pgn) === 'read';

/** What AIS receivers send, vessels or not. */
export const isAisPgn = (pgn: number): boolean => AIS_VERDICTS.has(verdictOfPgn(pgn));
const AIS_VERDICTS: ReadonlySet<PgnVerdict> = new Set(['ais', 'refused', 'notDrawn']);

/** What devices say about themselves. */
export const isIdentityPgn = (pgn: number): boolean => ROWS.get(pgn)?.use === 'identity';
