import type { FeedLineBatch } from '../../../../src/instruments/feeds/feed-records.ts';
import {
  type InstrumentKind,
  kindsOfSentence,
} from '../../../../src/instruments/feeds/instrument-kinds.ts';
import { isN2kLine, pgnOfLine } from '../../../../src/instruments/n2k/frame.ts';
import { kindsOfPgn } from '../../../../src/instruments/n2k/pgn-policy.ts';

/** What a line carries, whatever its source speaks. */
export const kindsOfLine = (line: string): readonly InstrumentKind[] =>
  isN2kLine(line) ? kindsOfPgn(pgnOfLine(line) ?? 0) : kindsOfSentence(line);

export const isAisLine = (line: string): boolean => kindsOfLine(line).includes('ais');

/**
 * All that a source has ever sent. One that tells of other vessels alone may be silent for long
 * without anything being wrong: there are none.
 */
export type SentSoFar = 'nothing' | 'ais' | 'more';

export function sentWith(before: SentSoFar, lines: FeedLineBatch): SentSoFar {
  if (before === 'more' || lines.length === 0) return before;
  return lines.every(isAisLine) ? 'ais' : 'more';
}
