import type { PgnVerdict } from '../n2k/pgn-policy.ts';
import type { BusSnapshot } from './bus-monitor.ts';
import { INSTRUMENTS_N2K, PGN_VERDICT_WORDS } from './bus-words.ts';
import { lastHeardCell } from './feed-parts.ts';
import { rate } from './formats.ts';
import type { RowVerdict, TalkerChip, TalkerRow } from './view-records.ts';

const POSITION_PGNS = [129025, 129029];

/** One row for each address, with the messages that it sends. */
export function sourceRows({ sources, sourcesNotListed }: BusSnapshot, now: number): TalkerRow[] {
  const rows = sources.map((source) => sourceRow(source, now));
  if (sourcesNotListed === 0) return rows;
  return [
    ...rows,
    {
      talker: `${sourcesNotListed} ${INSTRUMENTS_N2K.moreAddresses}`,
      note: INSTRUMENTS_N2K.notListedNote,
      formatters: [],
      lastHeard: '',
      tone: 'quiet',
      sendsPositions: false,
    },
  ];
}

function sourceRow(source: BusSnapshot['sources'][number], now: number): TalkerRow {
  const { address, manufacturer, model, pgns, other, lastAt } = source;
  const claim = [manufacturer, model].filter(Boolean).join(' · ');
  const chips = pgns.map(({ pgn, description, verdict, perSecond }): TalkerChip => {
    const name = `${pgn} ${description ?? INSTRUMENTS_N2K.unnamedPgn}`;
    return {
      formatter: String(pgn),
      verdict: rowVerdictOf(verdict),
      text: `${name} · ${PGN_VERDICT_WORDS[verdict]} · ${rate(perSecond)}/s`,
    };
  });
  if (other)
    chips.push({
      formatter: 'other',
      verdict: 'notRead',
      text: `${INSTRUMENTS_N2K.otherChip} · ${PGN_VERDICT_WORDS.notRead} · ${other.frames} frames · ${rate(other.perSecond)}/s`,
    });
  return {
    talker: addressName(address),
    note: claim && `${claim} — ${INSTRUMENTS_N2K.asItDescribesItself}`,
    formatters: chips,
    ...lastHeardCell(lastAt, now),
    sendsPositions: pgns.some(({ pgn }) => POSITION_PGNS.includes(pgn)),
  };
}

export const addressName = (address: number): string =>
  `${INSTRUMENTS_N2K.usingAddress.toUpperCase()} ${address}`;

/** Rows know fewer verdicts than messages; their words always name the full one. */
export function rowVerdictOf(verdict: PgnVerdict): RowVerdict {
  switch (verdict) {
    case 'notDrawn':
    case 'transport':
      return 'notRead';
    default:
      return verdict;
  }
}
