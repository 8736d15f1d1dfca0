import { type CountersOf, type NmeaFeedStatus, POSITIONS_BARE } from '../feeds/feed-records.ts';
import { feedReasonSentence } from '../feeds/nmea-words.ts';
import { attemptShown, duration } from './formats.ts';
import { PRESENT_WITHIN_MS } from './instrument-monitor.ts';
import { INSTRUMENTS } from './instruments-words.ts';
import type { UsingRow, ViewLine, ViewTone } from './view-records.ts';

/** What both views of the Instruments window say alike. */

/** With nothing newer than this, a feed has stopped, a talker is silent and a fix is history. */
export const STOPPED_AFTER_MS = PRESENT_WITHIN_MS;

export const hasStopped = (lastAt: number | null, now: number): boolean =>
  lastAt !== null && now - lastAt > STOPPED_AFTER_MS;

const NO_POSITION: readonly string[] = ['noPositionFromSources', POSITIONS_BARE, 'positionLost'];

/** Automatic mode, which uses no instrument just now, hears what they say all the same. */
export const isReadOn = (
  status: NmeaFeedStatus | null,
  lastAt: number | null,
  now: number,
): boolean =>
  status?.kind === 'closed' &&
  NO_POSITION.includes(status.reason) &&
  lastAt !== null &&
  !hasStopped(lastAt, now);

/** Why the connection is closed, and when it is tried again. */
export function closedSentence({ reason, retryInMs }: Extract<NmeaFeedStatus, { kind: 'closed' }>) {
  const sentence = feedReasonSentence(reason);
  if (retryInMs === null) return sentence;
  return `${sentence} Trying again in ${Math.max(1, Math.round(retryInMs / 1000))} s.`;
}

export type StatusWords = Readonly<Record<NmeaFeedStatus['kind'], string>>;

export function connectionLine(
  status: NmeaFeedStatus | null,
  now: number,
  words: StatusWords,
): ViewLine {
  const line = (text: string, tone: ViewTone) => ({ label: INSTRUMENTS.statusLabel, text, tone });
  if (!status) return line(INSTRUMENTS.unknown, 'alarm');
  const word = words[status.kind];
  switch (status.kind) {
    case 'off':
      return line(word, 'quiet');
    case 'connecting':
      return line(
        status.attempt > 1 ? `${word} · ATTEMPT ${attemptShown(status.attempt)}` : word,
        'caution',
      );
    case 'open':
      return status.quietSince === undefined
        ? line(`${word} · ${duration(now - status.since)}`, 'live')
        : line(`${word} · NO TRAFFIC FOR ${duration(now - status.quietSince)}`, 'alarm');
    case 'closed':
      return line(word, 'alarm');
  }
}

/** When something last arrived. */
export function lastHeardLine(label: string, lastAt: number | null, now: number): ViewLine {
  if (lastAt === null) return { label, text: INSTRUMENTS.never, tone: 'quiet' };
  const tone = hasStopped(lastAt, now) ? 'alarm' : 'live';
  return { label, text: `${duration(now - lastAt)} ago`, tone };
}

/** When a talker was last heard, for its row in the table. */
export const lastHeardCell = (
  lastAt: number,
  now: number,
): { lastHeard: string; tone: ViewTone } =>
  hasStopped(lastAt, now)
    ? { lastHeard: `${INSTRUMENTS.silentPrefix} ${duration(now - lastAt)}`, tone: 'alarm' }
    : { lastHeard: `${duration(now - lastAt)} ago`, tone: 'live' };

export interface RefusedCounts<Key extends string> {
  text: string;
  total: number;
  /** What most were refused for; null when none were. */
  most: Key | null;
}

/** What the feed has refused between two readings of its counters; null when one is missing. */
export function refusedBetween<Key extends string>(
  before: CountersOf<Key> | null,
  now: CountersOf<Key> | null,
  keys: readonly Key[],
  words: Readonly<Partial<Record<Key, string>>>,
): RefusedCounts<Key> | null {
  if (!before || !now) return null;
  const refused = keys.flatMap((key) => {
    // A counter that went back began anew with a new connection.
    const count = now[key] >= before[key] ? now[key] - before[key] : now[key];
    return words[key] && count > 0 ? { key, count, text: `${count} ${words[key]}` } : [];
  });
  return {
    text: refused.map(({ text }) => text).join(' · ') || INSTRUMENTS.never,
    total: refused.reduce((sum, { count }) => sum + count, 0),
    most: refused.toSorted((a, b) => b.count - a.count)[0]?.key ?? null,
  };
}

export const refusedLine = (refused: RefusedCounts<string> | null): ViewLine => ({
  label: INSTRUMENTS.refusedLabel,
  text: refused?.text ?? INSTRUMENTS.unknown,
  tone: refused && refused.total > 0 ? 'caution' : 'quiet',
});

/** The rows that stand in place of the figures while there is no current fix. */
export const unknownRows = (): UsingRow[] => [
  { label: INSTRUMENTS.positionLabel, value: INSTRUMENTS.unknown, source: '', tone: 'alarm' },
  ...otherRows(INSTRUMENTS.unknown),
];

export const otherRows = (value: string): UsingRow[] =>
  [INSTRUMENTS.speedLabel, INSTRUMENTS.courseLabel, INSTRUMENTS.accuracyLabel].map((label) => ({
    label,
    value,
    source: '',
    tone: 'quiet',
  }));

/** The sentence about the grade of a fix that states no metres; empty for an ordinary one. */
export function gradeSentence(tier: 'ordinary' | 'degraded' | 'unusable'): string {
  if (tier === 'ordinary') return '';
  return tier === 'degraded' ? INSTRUMENTS.gradeDegraded : INSTRUMENTS.gradeUnusable;
}

/** Sentences of which some may have nothing to say. */
export const sentences = (...parts: readonly (string | null)[]): string =>
  parts.filter(Boolean).join(' ');
