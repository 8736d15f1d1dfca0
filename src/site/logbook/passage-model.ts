import { FIX_PLAUSIBILITY_TUNING } from '../../instruments/position-fix/fix-plausibility.ts';
import {
  haversineMetres,
  KNOTS_PER_MPS,
  type Position,
  ROUNDED_EARTH_RADIUS_M,
} from '../../lib/geodesy.ts';
import { cutText } from '../records/name-rules.ts';
import type {
  PassageMetadata,
  PassagePause,
  PassagePoint,
  PassageRecord,
} from './passage-record.ts';

export type PassageEdit = Partial<Omit<PassageMetadata, 'updatedAt'>>;

export const PASSAGE_NAME_MAX = 120;
export const PASSAGE_NOTES_MAX = 2000;

export const PASSAGE_TUNING = {
  /** A longer silence between fixes counts as unobserved. */
  liveGapMs: 120_000,
  /** An open passage found after a longer absence has ended. */
  maximumGapMs: 12 * 3_600_000,
  minimumRecordedGapMs: 2_000,
  minimumDurationMs: 15_000,
  rescueDistanceM: 30,
  rescueMinimumPoints: 3,
} as const;

/**
 * A browser's database refuses a record of much more than a million points, which are two weeks at a fix a
 * second: the passage could never be ended. So from some point on, the longer a track, the further its fixes
 * lie apart, though never so far that it counts as a silence.
 */
const SPARING = { from: 300_000, points: 1_000_000, apartMs: 4_200 };

export type PassageTuning = Readonly<Record<keyof typeof PASSAGE_TUNING, number>>;

/** An instrument that is silent for seconds tells more than a browser that is. */
export function passageTuningFor(stream: {
  staleAfterMs: number;
  discountHiddenTime: boolean;
}): PassageTuning {
  const { staleAfterMs, discountHiddenTime } = stream;
  if (discountHiddenTime || staleAfterMs >= PASSAGE_TUNING.liveGapMs) return PASSAGE_TUNING;
  return { ...PASSAGE_TUNING, liveGapMs: staleAfterMs };
}

export const newPassage = (
  id: string,
  startedAt: number,
  startTimeZone: string | null = null,
  boat: { id: string; name: string } | null = null,
): PassageRecord => ({
  id,
  startedAt,
  endedAt: null,
  points: [],
  pauses: [],
  startTimeZone,
  deletedAt: null,
  metadata: {
    name: null,
    captainNotes: '',
    weatherNotes: '',
    generalNotes: '',
    boatId: boat?.id ?? null,
    boatName: boat?.name ?? null,
    updatedAt: startedAt,
  },
});

export const isPassagePaused = ({ pauses }: PassageRecord): boolean =>
  pauses.some(({ end }) => end === null);

export type GrowTrack = (
  points: readonly PassagePoint[],
  point: PassagePoint,
) => readonly PassagePoint[];

/** Adds a fix; one that the passage can't hold leaves it the same. */
export function recordPassageFix(
  passage: PassageRecord,
  point: PassagePoint,
  tuning: PassageTuning = PASSAGE_TUNING,
  // Copies a day's track several times faster than a spread does.
  grow: GrowTrack = (points, added) => points.concat(added),
): PassageRecord {
  const { points, pauses, startedAt } = passage;
  const isIn = ({ start, end }: PassagePause) => start <= point.at && point.at < (end ?? 0);
  if (passage.endedAt !== null || isPassagePaused(passage) || pauses.some(isIn)) return passage;
  const last = points.at(-1);
  if (last ? point.at - last.at <= apartMs(points.length) : startedAt - point.at > tuning.liveGapMs)
    return passage;
  const liveGapMs = last && isLeap(last, point) ? 0 : tuning.liveGapMs;
  const gap = unobservedGap(pauses, last?.at ?? startedAt, point.at, { liveGapMs });
  return { ...passage, points: grow(points, point), pauses: [...pauses, ...gap] };
}

export function pausePassage(passage: PassageRecord, at: number): PassageRecord {
  if (passage.endedAt !== null || isPassagePaused(passage)) return passage;
  const pause: PassagePause = { start: at, end: null, kind: 'paused' };
  return { ...passage, pauses: [...passage.pauses, pause] };
}

export function resumePassage(passage: PassageRecord, at: number): PassageRecord {
  if (passage.endedAt !== null || !isPassagePaused(passage)) return passage;
  return { ...passage, pauses: closedAt(passage.pauses, at) };
}

export function stopPassage(
  passage: PassageRecord,
  at: number,
  tuning: PassageTuning = PASSAGE_TUNING,
): PassageRecord {
  if (passage.endedAt !== null) return passage;
  const endedAt = Math.max(at, passage.startedAt);
  const lastHeard = passage.points.at(-1)?.at ?? passage.startedAt;
  const gap = isPassagePaused(passage)
    ? []
    : unobservedGap(passage.pauses, lastHeard, endedAt, tuning);
  return { ...passage, endedAt, pauses: [...closedAt(passage.pauses, endedAt), ...gap] };
}

export interface ReopenJudgement {
  outcome: 'close' | 'resume';
  gapMs: number;
  lastEvidence: number;
  resumesPaused: boolean;
}

/** What to do with a passage that was open when the page last ended. */
export function judgeReopenGap(
  passage: PassageRecord,
  now: number,
  tuning: PassageTuning = PASSAGE_TUNING,
): ReopenJudgement {
  const lastEvidence = passageLastEvidence(passage);
  const gapMs = Math.max(0, now - lastEvidence);
  const outcome = gapMs > tuning.maximumGapMs ? 'close' : 'resume';
  return { outcome, gapMs, lastEvidence, resumesPaused: isPassagePaused(passage) };
}

export function settleReopenedPassage(
  passage: PassageRecord,
  { outcome, gapMs, lastEvidence }: ReopenJudgement,
  tuning: PassageTuning = PASSAGE_TUNING,
): PassageRecord {
  if (outcome === 'close') {
    return { ...passage, endedAt: lastEvidence, pauses: closedAt(passage.pauses, lastEvidence) };
  }
  if (isPassagePaused(passage) || gapMs < tuning.minimumRecordedGapMs) return passage;
  const gap: PassagePause = { start: lastEvidence, end: lastEvidence + gapMs, kind: 'unobserved' };
  return { ...passage, pauses: [...passage.pauses, gap] };
}

export type KeepVerdict = { keep: true } | { keep: false; recordedMs: number };

/** Whether a passage is worth a place in the logbook. */
export function keepPassage(
  passage: PassageRecord,
  tuning: PassageTuning = PASSAGE_TUNING,
): KeepVerdict {
  const recordedMs = passageRecordedMs(passage);
  // Of a receiver that speaks seldom, all is gaps: a day's track must not be thrown away for that.
  const withGaps = { ...passage, pauses: [] };
  const isKept =
    recordedMs >= tuning.minimumDurationMs ||
    (passage.points.length >= tuning.rescueMinimumPoints &&
      passageDistanceMetres(withGaps) >= tuning.rescueDistanceM);
  return isKept ? { keep: true } : { keep: false, recordedMs };
}

export function editPassageMetadata(
  passage: PassageRecord,
  edit: PassageEdit,
  now: number,
): PassageRecord {
  const { metadata } = passage;
  const merged = { ...metadata, ...edit };
  const notes = (text: string) => cutText(text.trim(), PASSAGE_NOTES_MAX);
  const next: PassageMetadata = {
    ...merged,
    name: cutText((merged.name ?? '').trim(), PASSAGE_NAME_MAX) || null,
    captainNotes: notes(merged.captainNotes),
    weatherNotes: notes(merged.weatherNotes),
    generalNotes: notes(merged.generalNotes),
  };
  const names = Object.keys(next) as (keyof PassageMetadata)[];
  if (names.every((name) => next[name] === metadata[name])) return passage;
  return { ...passage, metadata: { ...next, updatedAt: now } };
}

/** What stays of a passage that was deleted. */
export const buryPassage = (passage: PassageRecord, now: number): PassageRecord => ({
  ...passage,
  points: [],
  pauses: [],
  deletedAt: now,
  metadata: {
    ...passage.metadata,
    name: null,
    captainNotes: '',
    weatherNotes: '',
    generalNotes: '',
    updatedAt: now,
  },
});

function apartMs(points: number): number {
  const { from, points: most, apartMs: apart } = SPARING;
  return (Math.max(0, points - from) / (most - from)) * apart;
}

/** The last moment at which anything is known of the passage. */
export function passageLastEvidence({ startedAt, points, pauses }: PassageRecord): number {
  const latest = Math.max(startedAt, points.at(-1)?.at ?? startedAt);
  return pauses.reduce((last, { start, end }) => Math.max(last, start, end ?? start), latest);
}

/** What tells the times of a passage; once it has ended, its points don't matter. */
export type PassageTimes = Pick<PassageRecord, 'startedAt' | 'endedAt' | 'pauses'> &
  Partial<Pick<PassageRecord, 'points'>>;

export const passageEnd = ({ endedAt, points, startedAt }: PassageTimes): number =>
  endedAt ?? points?.at(-1)?.at ?? startedAt;

export const passageSpanMs = (passage: PassageTimes): number =>
  Math.max(0, passageEnd(passage) - passage.startedAt);

export const passageUnobservedMs = (passage: PassageTimes, until: number): number =>
  pauseMs(
    passage.pauses.filter(({ kind }) => kind === 'unobserved'),
    until,
  );

export const passageRecordedMs = (passage: PassageTimes): number =>
  Math.max(0, passageSpanMs(passage) - pauseMs(passage.pauses, passageEnd(passage)));

/** The points in runs without a pause in them. */
export function passageSegments({ points, pauses }: PassageRecord): PassagePoint[][] {
  const segments: PassagePoint[][] = [];
  const starts = pauses.map(({ start }) => start).sort((a, b) => a - b);
  let next = 0;
  for (const [index, point] of points.entries()) {
    const before = points[index - 1];
    while (next < starts.length && before && starts[next]! < before.at) next += 1;
    const isBroken = !before || (next < starts.length && starts[next]! < point.at);
    if (isBroken) segments.push([point]);
    else segments.at(-1)!.push(point);
  }
  return segments;
}

export const passageMetresBetween = (from: Position, to: Position): number =>
  haversineMetres(from, to, ROUNDED_EARTH_RADIUS_M);

/** No boat goes so fast: the receiver was misled, or has found its place again. */
function isLeap(from: PassagePoint, to: PassagePoint): boolean {
  const { jumpAboveKnots, jumpMinimumM } = FIX_PLAUSIBILITY_TUNING;
  const metres = passageMetresBetween(from, to);
  const seconds = (to.at - from.at) / 1000;
  return metres >= jumpMinimumM && (metres / seconds) * KNOTS_PER_MPS > jumpAboveKnots;
}

/** Gaps are never counted as distance. */
export function passageDistanceMetres(passage: PassageRecord): number {
  let metres = 0;
  for (const run of passageSegments(passage))
    for (let index = 1; index < run.length; index += 1)
      metres += passageMetresBetween(run[index - 1]!, run[index]!);
  return metres;
}

export const pauseMs = (pauses: readonly PassagePause[], until: number): number =>
  pauses.reduce(
    (sum, { start, end }) => sum + Math.max(0, Math.min(end ?? until, until) - start),
    0,
  );

const closedAt = (pauses: readonly PassagePause[], at: number): PassagePause[] =>
  pauses.map((pause) =>
    pause.end === null ? { ...pause, end: Math.max(at, pause.start) } : pause,
  );

/** The silence before `until`, when it is long enough to say so; a pause that ended starts it anew. */
function unobservedGap(
  pauses: readonly PassagePause[],
  lastHeard: number,
  until: number,
  { liveGapMs }: Pick<PassageTuning, 'liveGapMs'>,
): PassagePause[] {
  const start = pauses.reduce(
    (last, { end }) => (end !== null && end <= until ? Math.max(last, end) : last),
    lastHeard,
  );
  return until - start > liveGapMs ? [{ start, end: until, kind: 'unobserved' }] : [];
}
