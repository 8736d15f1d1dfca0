import * as v from 'valibot';
import { eachOf, finite, orNull, readerOf, record } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import { accuracySummary } from './passage-figures.ts';
import { passageDistanceMetres } from './passage-model.ts';
import { type PassageRecord, type PassageWords, parsePassageWords } from './passage-record.ts';
import {
  boundsOfTrack,
  PREVIEW,
  previewEnds,
  type TrackBounds,
  trackPreviewPath,
} from './track-drawing.ts';

const PLACE = record({ x: finite, y: finite });

const TRACK = record({
  points: finite,
  distanceM: finite,
  accuracy: orNull(record(v.entriesFromList(['count', 'best', 'median', 'worst'], finite))),
  bounds: v.pipe(
    eachOf(finite),
    v.transform(([west, south, east, north]): TrackBounds | null =>
      north === undefined ? null : [west!, south!, east!, north],
    ),
  ),
  /** The track as an SVG path in a box of the size `PREVIEW`. */
  preview: v.string(),
  ends: orNull(record({ start: PLACE, finish: PLACE })),
});

/** What the logbook lists of a passage. Its points, which may be tens of thousands, stay on the disk. */
export interface PassageSummary extends PassageWords {
  readonly track: Readonly<v.InferOutput<typeof TRACK>>;
}

const readTrack = readerOf(TRACK);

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
  const words = parsePassageWords(value);
  const track = readTrack(membersOf(value).track);
  return words && track && { ...words, track };
}
