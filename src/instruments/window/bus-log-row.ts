import type { BusLogRow } from './bus-log.ts';
import { addressName, rowVerdictOf } from './bus-source-rows.ts';
import { BUS_LOG_WORDS, PGN_VERDICT_WORDS } from './bus-words.ts';
import { clock, position } from './formats.ts';
import type { LogRowView } from './view-records.ts';

/** One line of the log of messages. */
export function busLogRow(row: BusLogRow): LogRowView {
  const { seq, at, source, pgn, verdict, raw } = row;
  return {
    seq,
    time: clock(at),
    talker: addressName(source),
    formatter: String(pgn),
    verdict: rowVerdictOf(verdict),
    verdictText: PGN_VERDICT_WORDS[verdict],
    detail: detailOf(row),
    raw,
  };
}

function detailOf({ kind, subject }: BusLogRow): string {
  const words = BUS_LOG_WORDS[kind];
  if (kind === 'aisTarget') return `${words} — MMSI ${subject ?? '?'}`;
  if (kind !== 'fix' || subject === null) return words;
  const [latitude = Number.NaN, longitude = Number.NaN] = subject.split(',').map(Number);
  return Number.isFinite(latitude + longitude)
    ? `${words}: ${position(latitude, longitude)}`
    : words;
}
