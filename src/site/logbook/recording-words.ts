/*
 * Holds the recorder's words and works out two things from a passage: how long it has recorded,
 * and a sentence that tells its state aloud. The time is counted from the start to a chosen end,
 * less the pauses up to that same end. The spoken summary does not compute it but takes it
 * ready-made among its facts.
 */
import { type DistanceUnits, formatDistanceWords } from '../../lib/units.ts';
import { hostWords } from '../device/host-words.ts';
import { formatClockDuration } from './passage-figures.ts';
import { isPassagePaused, PASSAGE_TUNING, passageLastEvidence, pauseMs } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';

export const RECORDING_WORDS = {
  startName: `Start recording a passage. Kept in ${hostWords.thisHost} only.`,
  record: 'REC',
  start: 'START PASSAGE',
  pause: 'Pause recording',
  resume: 'Resume recording',
  stop: 'STOP',
  paused: 'PAUSED',
  noFix: 'NO FIX',
  notSaved: 'NOT SAVED',
  noRoom: 'Storage may be full. The passage is kept on this page until it fits.',
  makeRoom: 'Downloaded charts',
  discard: 'Discard',
  discardQuestion: 'Discard this passage?',
  discardNote: 'What is not stored yet can never be brought back.',
  cannotRecord: `${hostWords.ThisHost} can't store anything now, so no passage can be recorded. Its storage may be full.`,
  stopQuestion: 'Stop and save this passage?',
  tooShort: 'Stop — this is too short to save',
  tooShortNote:
    'It has recorded less than 15 s and covered less than 30 m, so nothing will be added to the logbook.',
  keep: 'Keep recording',
  stopAndSave: 'Stop & save',
  stopAndDiscard: 'Stop & discard',
} as const;

/**
 * The recorded time: it runs while fixes arrive, and stops at the last one when they don't. A silence
 * that the passage will count as unobserved, as of a device that slept, never adds to it.
 */
export function readoutRecordedMs(
  passage: PassageRecord,
  now: number,
  isReceiving: boolean,
): number {
  // The moment up to which the passage has something to show for itself; the readout falls back to
  // it when fixes stop.
  const evidence = passageLastEvidence(passage);
  // A pause runs on without fixes, since its own length is taken off below. Otherwise fixes must
  // be arriving and the silence must not exceed `liveGapMs`.
  const runs =
    isPassagePaused(passage) || (isReceiving && now - evidence <= PASSAGE_TUNING.liveGapMs);
  // Evidence may be later than `now`, and the time must not go back behind it.
  const until = runs ? Math.max(now, evidence) : evidence;
  // Started at 0, last evidence at 60 s, now 65 s, no fixes arriving and 10 s of pauses: `until`
  // is 60 s and the result 50 s. It never falls below zero.
  return Math.max(0, until - passage.startedAt - pauseMs(passage.pauses, until));
}

export interface RecordingFacts {
  isPaused: boolean;
  recordedMs: number;
  distanceNm: number;
  hasFix: boolean;
  isSaved: boolean;
  accuracyM: number | null;
  units: DistanceUnits;
}

/**
 * The cases go from the gravest down, and the first that applies is told: a failure to store
 * outranks a pause, and a pause outranks a missing fix. The figures are told in each case.
 */
export function recordingSpokenSummary(facts: RecordingFacts): string {
  const clock = formatClockDuration(facts.recordedMs);
  const figures = `${clock} recorded, ${facts.distanceNm.toFixed(1)} nautical miles. Kept in ${hostWords.thisHost} only.`;
  if (!facts.isSaved)
    return `${hostWords.ThisHost} could not store the latest fixes, so nothing is being recorded right now. ${figures}`;
  if (facts.isPaused) return `Passage paused. ${figures}`;
  if (!facts.hasFix)
    return `Recording a passage, but no fix is arriving, so nothing is being recorded right now. ${figures}`;
  // Brings its own leading space, so that an unknown accuracy leaves no double space in the
  // sentence.
  const accuracy =
    facts.accuracyM === null
      ? ''
      : ` The locator states this position could be up to ${formatDistanceWords(facts.accuracyM, facts.units)} out.`;
  return `Recording a passage.${accuracy} ${figures}`;
}
