import { listed } from '../../../lib/listed.ts';
import { hostWords } from '../../device/host-words.ts';
import { clockLabel, dateLabel } from '../../logbook/passage-clock.ts';
import { KEPT_KINDS, type KeptCounts, type RecordsLoss } from './kept-records.ts';

export const LOSS_WORDS = { dismiss: 'I have read this' } as const;

const ONE: Record<keyof KeptCounts, string> = {
  marks: 'mark',
  routes: 'route',
  boats: 'boat',
  passages: 'passage',
};

const what = (counts: KeptCounts): string =>
  listed(
    KEPT_KINDS.filter((kind) => counts[kind] > 0).map(
      (kind) => `${counts[kind]} ${counts[kind] === 1 ? ONE[kind] : kind}`,
    ),
  );

/** What is missing, since when, and what helps. */
export function lossSentence(loss: RecordsLoss): string {
  const { ThisHost } = hostWords;
  const when = `${dateLabel(loss.at, null)}, ${clockLabel(loss.at, null)}`;
  switch (loss.kind) {
    case 'taken-back':
      return `${ThisHost} found its records damaged and went back to a copy from ${when}. What you changed after that is missing.`;
    case 'gone':
      return `${ThisHost} has lost its records. Missing since ${when}: ${what(loss.counts)}. Files you exported can be imported again.`;
    case 'fewer':
      return `${loss.missing} of ${loss.total} records are missing since ${when}. Files you exported can be imported again.`;
    case 'unreadable':
      return `${ThisHost} can't read its records since ${when}: ${what(loss.counts)}. Close it and open it again; what you add until then may not be kept.`;
  }
}
