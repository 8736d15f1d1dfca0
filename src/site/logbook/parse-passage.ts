import {
  finiteOrNull,
  isFiniteNumber,
  isRecord,
  membersOf,
  readEach,
  textOrNull,
} from '../../lib/unknown-values.ts';
import type { PassagePause, PassagePoint, PassageRecord } from './passage-model.ts';

export function parsePassage(value: unknown): PassageRecord | null {
  if (!isRecord(value)) return null;
  const { id, startedAt } = value;
  if (typeof id !== 'string' || id === '' || !isFiniteNumber(startedAt)) return null;
  const words = membersOf(value.metadata);
  return {
    id,
    startedAt,
    endedAt: finiteOrNull(value.endedAt),
    points: parsePoints(value.points),
    pauses: readEach(value.pauses, parsePause),
    startTimeZone: textOrNull(value.startTimeZone),
    deletedAt: finiteOrNull(value.deletedAt),
    metadata: {
      name: textOrNull(words.name),
      captainNotes: textOrNull(words.captainNotes) ?? '',
      weatherNotes: textOrNull(words.weatherNotes) ?? '',
      generalNotes: textOrNull(words.generalNotes) ?? '',
      boatId: textOrNull(words.boatId),
      boatName: textOrNull(words.boatName),
      updatedAt: finiteOrNull(words.updatedAt) ?? startedAt,
    },
  };
}

export const parsePoints = (value: unknown): PassagePoint[] => readEach(value, parsePoint);

/** A long track is taken as it is read, not copied point by point. */
function parsePoint(value: unknown): PassagePoint | null {
  if (isPoint(value)) return value;
  const { latitude, longitude, at, accuracyM, sogKnots, cogDegreesTrue } = membersOf(value);
  if (!isFiniteNumber(latitude) || !isFiniteNumber(longitude) || !isFiniteNumber(at)) return null;
  return {
    latitude,
    longitude,
    at,
    accuracyM: finiteOrNull(accuracyM),
    sogKnots: finiteOrNull(sogKnots),
    cogDegreesTrue: finiteOrNull(cogDegreesTrue),
  };
}

const isNumberOrNull = (value: unknown) => value === null || isFiniteNumber(value);

const isPoint = (value: unknown): value is PassagePoint =>
  isRecord(value) &&
  isFiniteNumber(value.latitude) &&
  isFiniteNumber(value.longitude) &&
  isFiniteNumber(value.at) &&
  isNumberOrNull(value.accuracyM) &&
  isNumberOrNull(value.sogKnots) &&
  isNumberOrNull(value.cogDegreesTrue);

export function parsePause(value: unknown): PassagePause | null {
  const { start, end, kind } = membersOf(value);
  if (!isFiniteNumber(start) || (kind !== 'paused' && kind !== 'unobserved')) return null;
  return { start, end: finiteOrNull(end), kind };
}
