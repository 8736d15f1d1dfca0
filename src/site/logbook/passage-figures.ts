import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { type DistanceUnits, formatDistance } from '../../lib/units.ts';
import { clockLabel, dateLabel, zoneLabel } from './passage-clock.ts';
import {
  type PassageTimes,
  passageEnd,
  passageRecordedMs,
  passageUnobservedMs,
} from './passage-model.ts';
import type { PassagePause, PassagePoint, PassageRecord } from './passage-record.ts';

/** A passage in short texts. */

type Words = Pick<PassageRecord, 'metadata'>;
type ZonedTimes = PassageTimes & Pick<PassageRecord, 'startTimeZone'>;

export function passageTitle({ metadata, startedAt, startTimeZone }: Words & ZonedTimes): string {
  const name = metadata.name?.trim();
  if (name) return name;
  const date = dateLabel(startedAt, startTimeZone);
  const written = date.charAt(0) + date.slice(1).toLowerCase();
  return `${written}, ${clockLabel(startedAt, startTimeZone)}`;
}

/** JAN 5, 14:05  ·  01:23:45  ·  3.4 NM */
export function passageStatsLine(passage: ZonedTimes & { track: { distanceM: number } }): string {
  const { startedAt, startTimeZone } = passage;
  return [
    `${dateLabel(startedAt, startTimeZone)}, ${clockLabel(startedAt, startTimeZone)}`,
    formatClockDuration(passageRecordedMs(passage)),
    formatPassageNm(passage.track.distanceM / METRES_PER_NM),
  ].join('  ·  ');
}

export function formatClockDuration(ms: number): string {
  const { hours, minutes, seconds } = wholeSeconds(ms);
  const [mm, ss] = [minutes, seconds].map((part) => String(part).padStart(2, '0'));
  return hours > 0 ? `${hours}:${mm}:${ss}` : `${mm}:${ss}`;
}

/** 2h 5m, 3m, 45s */
export function formatShortDuration(ms: number): string {
  const { hours, minutes, seconds } = wholeSeconds(ms);
  if (hours > 0) return minutes > 0 ? `${hours}h ${minutes}m` : `${hours}h`;
  if (minutes > 0) return seconds > 0 ? `${minutes}m ${seconds}s` : `${minutes}m`;
  return `${seconds}s`;
}

export const formatPassageNm = (miles: number): string => `${miles.toFixed(miles >= 1 ? 1 : 2)} NM`;

/** When it began and ended; the zone is named again only when it has changed. */
export function timelineEnds(passage: ZonedTimes): { start: string; end: string } {
  const { startedAt, startTimeZone: zone } = passage;
  const endedAt = passageEnd(passage);
  const [startZone, endZone] = [zoneLabel(startedAt, zone), zoneLabel(endedAt, zone)];
  const end = clockLabel(endedAt, zone);
  return {
    start: `${clockLabel(startedAt, zone)} ${startZone}`.trim(),
    end: endZone === startZone ? end : `${end} ${endZone}`.trim(),
  };
}

const notesOf = ({ metadata }: Words): string[] =>
  [metadata.captainNotes, metadata.weatherNotes, metadata.generalNotes]
    .map((note) => note.trim())
    .filter((note) => note !== '');

export const notesPreview = (passage: Words): string =>
  notesOf(passage).join(' · ').replaceAll('\n', ' ');

export const gapSummary = (passage: PassageTimes): { count: number; ms: number } => ({
  count: passage.pauses.filter(({ kind }) => kind === 'unobserved').length,
  ms: passageUnobservedMs(passage, passageEnd(passage)),
});

export interface AccuracySummary {
  count: number;
  best: number;
  median: number;
  worst: number;
}

export function accuracySummary(
  points: readonly Pick<PassagePoint, 'accuracyM'>[],
): AccuracySummary | null {
  const stated = points
    .flatMap(({ accuracyM }) => (accuracyM !== null && accuracyM > 0 ? [accuracyM] : []))
    .sort((a, b) => a - b);
  const [best, worst] = [stated[0], stated.at(-1)];
  const median = stated[Math.floor((stated.length - 1) / 2)];
  if (best === undefined || median === undefined || worst === undefined) return null;
  return { count: stated.length, best, median, worst };
}

export function accuracyText(
  { best, median, worst }: AccuracySummary,
  units: DistanceUnits,
): string {
  const distance = (metres: number) => `±${formatDistance(metres, units).toUpperCase()}`;
  if (best === worst) return distance(worst);
  return `MEDIAN ${distance(median)}  ·  WIDEST ${distance(worst)}`;
}

export interface TimelineSegment {
  kind: 'recorded' | PassagePause['kind'];
  /** From 0 to 1 of the passage. */
  from: number;
  to: number;
}

export function passageTimeline(passage: PassageTimes): TimelineSegment[] {
  const { startedAt, pauses } = passage;
  const end = passageEnd(passage);
  const span = end - startedAt;
  if (span <= 0) return [];
  const part = (at: number) => Math.min(1, Math.max(0, (at - startedAt) / span));
  const silent = pauses
    .map((pause) => ({ kind: pause.kind, from: part(pause.start), to: part(pause.end ?? end) }))
    .filter(({ from, to }) => to > from)
    .sort((one, other) => one.from - other.from);
  const segments: TimelineSegment[] = [];
  let reached = 0;
  for (const pause of silent) {
    if (pause.from > reached) segments.push({ kind: 'recorded', from: reached, to: pause.from });
    segments.push(pause);
    reached = Math.max(reached, pause.to);
  }
  if (reached < 1) segments.push({ kind: 'recorded', from: reached, to: 1 });
  return segments;
}

function wholeSeconds(ms: number) {
  const total = Math.max(0, Math.floor(ms / 1_000));
  return {
    hours: Math.floor(total / 3_600),
    minutes: Math.floor(total / 60) % 60,
    seconds: total % 60,
  };
}
