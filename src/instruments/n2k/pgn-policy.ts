import { PGN_CATALOGUE } from './canboat/catalogue.ts';

const VERDICTS = {
  129025: 'read',
  129026: 'read',
  129029: 'read',
  129542: 'read',
  129038: 'ais',
  129039: 'ais',
  129040: 'ais',
  129794: 'ais',
  129809: 'ais',
  129810: 'ais',
  127250: 'heading',
  /** AIS aids to navigation: the chart has its own. */
  129041: 'refused',
  /** AIS base stations, and aircraft on search and rescue. */
  129793: 'notDrawn',
  129798: 'notDrawn',
  60416: 'transport',
  60160: 'transport',
} as const;

/** What becomes of a message; its PGN alone decides. "read" is own ship. */
export type PgnVerdict = (typeof VERDICTS)[keyof typeof VERDICTS] | 'notRead';

const VERDICT_OF: ReadonlyMap<number, PgnVerdict> = new Map(
  Object.entries(VERDICTS).map(([pgn, verdict]) => [Number(pgn), verdict]),
);

export const verdictOfPgn = (pgn: number): PgnVerdict => VERDICT_OF.get(pgn) ?? 'notRead';

export const isOwnShipPgn = (pgn: number): boolean => verdictOfPgn(pgn) === 'read';

/** What AIS receivers send, vessels or not. */
export const isAisPgn = (pgn: number): boolean => AIS_VERDICTS.has(verdictOfPgn(pgn));
const AIS_VERDICTS: ReadonlySet<PgnVerdict> = new Set(['ais', 'refused', 'notDrawn']);

/** What devices say about themselves. */
export const isIdentityPgn = (pgn: number): boolean => pgn === 60928 || pgn === 126996;

/** Whether messages of a PGN come in several frames; only known for those of the catalogue. */
export const isFast = (pgn: number): boolean => PGN_CATALOGUE.get(pgn)?.fast ?? false;
