import { HEADING_FORMATTERS } from '../feeds/instrument-kinds.ts';
import { hasStopped, lastHeardCell } from './feed-parts.ts';
import { rate } from './formats.ts';
import type { InstrumentSnapshot } from './instrument-monitor.ts';
import { INSTRUMENTS, VERDICT_WORDS } from './instruments-words.ts';
import type { TalkerSummary } from './talker-table.ts';
import type { TalkerChip, TalkerRow } from './view-records.ts';

/** Sentences that a fix is made of. */
const FIX_FORMATTERS = ['RMC', 'GGA'];

export function talkerRows(
  { talkers, talkersNotListed }: InstrumentSnapshot,
  now: number,
): TalkerRow[] {
  const rows = talkers.map((talker) => talkerRow(talker, now));
  if (talkersNotListed === 0) return rows;
  return [
    ...rows,
    {
      talker: `${talkersNotListed} ${INSTRUMENTS.moreTalkers}`,
      note: INSTRUMENTS.notListedNote,
      formatters: [],
      lastHeard: '',
      tone: 'quiet',
      sendsPositions: false,
    },
  ];
}

function talkerRow(summary: TalkerSummary, now: number): TalkerRow {
  const { talker, proprietary, formatters, other, lastAt } = summary;
  const often = (heard: { lastAt: number; perSecond: number }) =>
    hasStopped(heard.lastAt, now) ? INSTRUMENTS.silentPrefix : `${rate(heard.perSecond)}/s`;
  const chips = formatters.map(
    (type): TalkerChip => ({
      formatter: type.formatter,
      verdict: type.verdict,
      text: `${type.formatter} · ${often(type)}`,
    }),
  );
  if (other)
    chips.push({
      formatter: 'other',
      verdict: 'notRead',
      text: `${INSTRUMENTS.otherChip} · ${VERDICT_WORDS.notRead} · ${often(other)}`,
    });
  return {
    talker,
    note: proprietary ? `${INSTRUMENTS.proprietaryNote} (maker code ${talker.slice(1)})` : '',
    formatters: chips,
    ...lastHeardCell(lastAt, now),
    sendsPositions: formatters.some(({ formatter }) => FIX_FORMATTERS.includes(formatter)),
  };
}

/** Two receivers on one feed may not be at one place. */
export function twoPositionsWarning({ talkers }: InstrumentSnapshot, now: number): string | null {
  const names = talkers
    .filter(({ formatters }) =>
      formatters.some(
        ({ formatter, lastAt }) => FIX_FORMATTERS.includes(formatter) && !hasStopped(lastAt, now),
      ),
    )
    .map(({ talker }) => talker);
  return names.length < 2
    ? null
    : `More than one talker is sending positions: ${names.join(', ')}. ${INSTRUMENTS.multiplePositionsTail}`;
}

/** The headings that are arriving: "HDT sent as HE". */
export const headingsHeard = ({ talkers }: InstrumentSnapshot, now: number): string[] =>
  talkers.flatMap(({ talker, formatters }) =>
    formatters
      .filter(
        ({ formatter, lastAt }) =>
          HEADING_FORMATTERS.some((known) => known === formatter) && !hasStopped(lastAt, now),
      )
      .map(({ formatter }) => `${formatter} sent as ${talker}`),
  );
