import { isFiniteNumber, isRecord, listOf, membersOf } from '../../lib/unknown-values.ts';
import { parsePassage } from './parse-passage.ts';
import { type AccuracySummary, accuracySummary } from './passage-figures.ts';
import { type PassageRecord, passageDistanceMetres } from './passage-model.ts';
import {
  boundsOfTrack,
  type Point,
  PREVIEW,
  previewEnds,
  type TrackBounds,
  trackPreviewPath,
} from './track-drawing.ts';

/** What the logbook lists of a passage. Its points, which may be tens of thousands, stay on the disk. */
export interface PassageSummary extends Omit<PassageRecord, 'points'> {
  readonly track: TrackFigures;
}

export interface TrackFigures {
  readonly points: number;
  readonly distanceM: number;
  readonly accuracy: AccuracySummary | null;
  readonly bounds: TrackBounds | null;
  /** The track as an SVG path in a box of the size `PREVIEW`. */
  readonly preview: string;
  readonly ends: { readonly start: Point; readonly finish: Point } | null;
}

export function summarisePassage(passage: PassageRecord): PassageSummary {
  const { points, ...words } = passage;
  const { width, height } = PREVIEW;
  return {
    ...words,
    track: {
      points: points.length,
      distanceM: passageDistanceMetres(passage),
      accuracy: accuracySummary(points),
      bounds: boundsOfTrack(points),
      preview: trackPreviewPath(passage, width, height) ?? '',
      ends: previewEnds(passage, width, height),
    },
  };
}

/** Null for one that an earlier release wrote otherwise: it is made anew. */
export function parseSummary(value: unknown): PassageSummary | null {
  const passage = parsePassage(value);
  const track = membersOf(membersOf(value).track);
  const { points: count, distanceM, preview } = track;
  if (!passage || !isFiniteNumber(count) || !isFiniteNumber(distanceM)) return null;
  if (typeof preview !== 'string') return null;
  const { points: _, ...words } = passage;
  const ends = membersOf(track.ends);
  const [start, finish] = [pointOf(ends.start), pointOf(ends.finish)];
  return {
    ...words,
    track: {
      points: count,
      distanceM,
      preview,
      accuracy: accuracyOf(track.accuracy),
      bounds: boundsOf(track.bounds),
      ends: start && finish && { start, finish },
    },
  };
}

function pointOf(value: unknown): Point | null {
  const { x, y } = membersOf(value);
  return isFiniteNumber(x) && isFiniteNumber(y) ? { x, y } : null;
}

function boundsOf(value: unknown): TrackBounds | null {
  const [west, south, east, north] = listOf(value).filter(isFiniteNumber);
  return north === undefined ? null : [west!, south!, east!, north];
}

function accuracyOf(value: unknown): AccuracySummary | null {
  if (!isRecord(value)) return null;
  const { count, best, median, worst } = value;
  const isWhole = [count, best, median, worst].every(isFiniteNumber);
  return isWhole ? ({ count, best, median, worst } as AccuracySummary) : null;
}
