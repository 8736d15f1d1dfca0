import { describe, expect, it } from 'vitest';
import {
  editPassageMetadata,
  judgeReopenGap,
  keepPassage,
  newPassage,
  PASSAGE_TUNING,
  passageDistanceMetres,
  passageLastEvidence,
  passageRecordedMs,
  passageSegments,
  pausePassage,
  recordPassageFix,
  resumePassage,
  settleReopenedPassage,
  stopPassage,
} from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';
import { readoutRecordedMs } from './recording-words.ts';

const S = 1_000;
const MIN = 60 * S;
const START = Date.UTC(2027, 0, 1);

/** A fix some time after the start, ten metres on for each second. */
const fix = (ms: number): PassagePoint => ({
  latitude: 42 + ms / 11_119_493,
  longitude: -71,
  at: START + ms,
  accuracyM: null,
  sogKnots: null,
  cogDegreesTrue: null,
});
const record = (times: readonly number[], passage: PassageRecord = newPassage('a', START)) =>
  times.reduce((kept, ms) => recordPassageFix(kept, fix(ms)), passage);
const spans = ({ pauses }: PassageRecord) =>
  pauses.map(({ start, end, kind }) => [kind, start - START, end && end - START]);

describe('fixes', () => {
  it.each([
    ['a first one from before the start', [-120 * S], 1],
    ['one from too long before', [-121 * S], 0],
    ['one that came twice', [S, S], 1],
    ['one out of order', [5 * S, 2 * S], 1],
  ])('%s', (_case, times, kept) => {
    expect(record(times).points).toHaveLength(kept);
  });

  it('that stay away for long leave a gap, which counts neither as time nor as distance', () => {
    expect(record([0, MIN]).pauses).toEqual([]);
    const silent = record([0, 10 * S, 131 * S, 141 * S]);
    expect(spans(silent)).toEqual([['unobserved', 10 * S, 131 * S]]);
    expect(passageSegments(silent).map((run) => run.length)).toEqual([2, 2]);
    expect(passageDistanceMetres(silent)).toBeCloseTo(200, 0);
    expect(passageRecordedMs(silent)).toBe(20 * S);
    // Nor does a device that wakes in the morning show the night as recorded.
    const readout = (ms: number) => readoutRecordedMs(record([0, 10 * S]), START + ms, true);
    expect([15 * S, 540 * MIN].map(readout)).toEqual([15 * S, 10 * S]);
  });

  it('are not missed while the user has paused', () => {
    const paused = pausePassage(record([0]), START + MIN);
    expect(record([2 * MIN], paused)).toBe(paused);
    const resumed = record([31 * MIN], resumePassage(paused, START + 30 * MIN));
    expect(spans(resumed)).toEqual([['paused', MIN, 30 * MIN]]);
    expect(record([15 * MIN], resumed)).toBe(resumed);
  });
});

describe('a page that comes back', () => {
  const open = record([0, 10 * S]);
  const reopened = (passage: PassageRecord, ms: number) =>
    settleReopenedPassage(passage, judgeReopenGap(passage, START + ms));

  it.each([
    ['at once', 11 * S, []],
    ['after minutes', 5 * MIN, [['unobserved', 10 * S, 5 * MIN]]],
  ])('%s goes on', (_case, ms, gaps) => {
    expect(spans(reopened(open, ms))).toEqual(gaps);
  });

  it('far from where it was, as after a flight home, takes away no more time than its absence', () => {
    const home = { ...fix(302 * MIN), latitude: 53 };
    expect(passageRecordedMs(recordPassageFix(reopened(open, 300 * MIN), home))).toBe(10 * S);
  });

  it('after half a day ends the passage where it was last heard of', () => {
    const paused = pausePassage(open, START + 20 * S);
    const closed = reopened(paused, 20 * S + 12 * 60 * MIN + 1);
    expect([closed.endedAt, spans(closed)]).toEqual([START + 20 * S, [['paused', 20 * S, 20 * S]]]);
    expect(reopened(paused, 5 * MIN)).toBe(paused);
  });
});

it.each([
  ['ten seconds and two fixes', [0, 10 * S], 10 * S, false],
  ['ten seconds, three fixes and thirty metres', [0, S, 10 * S], 10 * S, true],
  ['fifteen seconds and one fix', [0], 15 * S, true],
  ['no fix for a moment', [], 20 * S, true],
  ['no fix at all', [], 10 * MIN, false],
  ['a fix every three minutes', [0, 3 * MIN, 6 * MIN], 6 * MIN, true],
])('%s: kept %4$s', (_case, times, stopMs, keep) => {
  expect(keepPassage(stopPassage(record(times), START + stopMs)).keep).toBe(keep);
});

it('goes on for weeks of a GPS that speaks so seldom that each fix ends a gap', () => {
  const gap = (_: unknown, n: number) =>
    ({ start: START + n * S, end: START + (n + 1) * S, kind: 'unobserved' }) as const;
  const long = { ...record([0]), pauses: Array.from({ length: 600_000 }, gap) };
  expect(passageLastEvidence(long)).toBe(START + 600_000 * S);
  expect(stopPassage(long, START + 600_001 * S).pauses).toHaveLength(600_000);
});

it('takes fewer fixes of an ocean crossing, whose end a browser could not store, and sees no gaps in them', () => {
  const points = Array<PassagePoint>(1_000_000).fill(fix(0));
  const instruments = { ...PASSAGE_TUNING, liveGapMs: 6 * S };
  let passage: PassageRecord = { ...newPassage('a', START), points };
  for (let ms = S; ms <= MIN; ms += S) passage = recordPassageFix(passage, fix(ms), instruments);
  expect(passage.points.length).toBeLessThanOrEqual(1_000_015);
  expect(passage.pauses).toEqual([]);
});

it('ends with the silence before its end, and never before it began', () => {
  const stopped = stopPassage(record([0]), START + 10 * MIN);
  expect(spans(stopped)).toEqual([['unobserved', 0, 10 * MIN]]);
  expect(stopPassage(newPassage('a', START), START - MIN).endedAt).toBe(START);
});

it('keeps words that say the same as they are, and cuts long ones', () => {
  const passage = newPassage('a', START);
  expect(editPassageMetadata(passage, { name: '  ', captainNotes: ' ' }, 5)).toBe(passage);
  const named = editPassageMetadata(passage, { name: `${'x'.repeat(119)}⛵🚤` }, 5);
  expect(named.metadata).toMatchObject({ name: `${'x'.repeat(119)}⛵`, updatedAt: 5 });
});
