import * as v from 'valibot';
import { eachOf, filledText, finite, orNull, readerOf, record } from '../../lib/schema.ts';
import { isFiniteNumber, isRecord, listOf, membersOf } from '../../lib/unknown-values.ts';

/** `at` is the fix's own time. */
const PLACED = ['latitude', 'longitude', 'at'] as const;
const FIGURES = ['accuracyM', 'sogKnots', 'cogDegreesTrue'] as const;

const POINT = record({
  ...v.entriesFromList(PLACED, finite),
  ...v.entriesFromList(FIGURES, orNull(finite)),
});

const PAUSE = record({
  start: finite,
  /** Null while the user's pause lasts. */
  end: orNull(finite),
  kind: v.picklist(['paused', 'unobserved']),
});

const notes = v.fallback(v.string(), '');

const METADATA = record({
  name: orNull(v.string()),
  captainNotes: notes,
  weatherNotes: notes,
  generalNotes: notes,
  boatId: orNull(v.string()),
  boatName: orNull(v.string()),
  updatedAt: orNull(finite),
});

/** What is kept of a passage beside its points. */
const WORDS = record({
  id: filledText,
  startedAt: finite,
  /** Null while the passage is open. */
  endedAt: orNull(finite),
  pauses: v.pipe(eachOf(PAUSE), v.readonly()),
  /** Dates and clock times of the passage are shown in it. */
  startTimeZone: orNull(v.string()),
  deletedAt: orNull(finite),
  metadata: v.optional(v.pipe(v.unknown(), v.transform(membersOf), METADATA), {}),
});

export type PassagePoint = Readonly<v.InferOutput<typeof POINT>>;
export type PassagePause = Readonly<v.InferOutput<typeof PAUSE>>;
export type PassageMetadata = Readonly<v.InferOutput<typeof METADATA> & { updatedAt: number }>;

/** A passage as its lists and titles need it. */
export type PassageWords = Readonly<
  Omit<v.InferOutput<typeof WORDS>, 'metadata'> & { metadata: PassageMetadata }
>;

/** The recorded track of one outing, with the spans in which nothing was recorded. */
export interface PassageRecord extends PassageWords {
  /** In strictly increasing time. */
  readonly points: readonly PassagePoint[];
}

const readWords = readerOf(WORDS);
const readPoint = readerOf(POINT);

export function parsePassageWords(value: unknown): PassageWords | null {
  const read = readWords(value);
  if (!read) return null;
  const { metadata, startedAt } = read;
  return { ...read, metadata: { ...metadata, updatedAt: metadata.updatedAt ?? startedAt } };
}

export function parsePassage(value: unknown): PassageRecord | null {
  const words = parsePassageWords(value);
  return words && { ...words, points: parsePoints(membersOf(value).points) };
}

export const parsePause: (value: unknown) => PassagePause | null = readerOf(PAUSE);

/** A long track is taken as it is read, not copied point by point. */
export function parsePoints(value: unknown): readonly PassagePoint[] {
  const entries = listOf(value);
  return entries.every(isPoint) ? entries : entries.flatMap((entry) => readPoint(entry) ?? []);
}

const isPoint = (value: unknown): value is PassagePoint =>
  isRecord(value) &&
  PLACED.every((name) => isFiniteNumber(value[name])) &&
  FIGURES.every((name) => value[name] === null || isFiniteNumber(value[name]));
