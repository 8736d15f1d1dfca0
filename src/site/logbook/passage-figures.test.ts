import { describe, expect, it } from 'vitest';
import {
  accuracySummary,
  accuracyText,
  formatClockDuration,
  formatPassageNm,
  formatShortDuration,
  notesPreview,
  passageStatsLine,
  passageTimeline,
  passageTitle,
  timelineEnds,
} from './passage-figures.ts';
import { newPassage } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import { summarisePassage } from './passage-summary.ts';
import { passageFlagPath, previewEnds, trackPreviewPath } from './track-drawing.ts';

const START = Date.UTC(2027, 0, 5, 19, 5);
const passage = (change: Partial<PassageRecord> = {}): PassageRecord => ({
  ...newPassage('a', START, 'America/New_York'),
  ...change,
});
const points = (accuracies: (number | null)[]) =>
  accuracies.map((accuracyM, index) => ({
    latitude: 42 + index / 100,
    longitude: -71,
    at: START + index * 60_000,
    accuracyM,
    sogKnots: null,
    cogDegreesTrue: null,
  }));

describe('a passage in words', () => {
  it('has the times of the place where it began', () => {
    expect(passageTitle(passage())).toBe('Jan 5, 14:05');
    const sailed = passage({ points: points([5, 5]), endedAt: START + 3_725_000 });
    expect(passageStatsLine(summarisePassage(sailed))).toBe('JAN 5, 14:05  ·  1:02:05  ·  0.60 NM');
    expect(timelineEnds(sailed)).toEqual({ start: '14:05 EST', end: '15:07' });
    expect(timelineEnds(passage({ startTimeZone: 'Nowhere/Else' })).start).toMatch(/^\d\d:\d\d$/);
  });

  it('names the zone again when the clocks have changed meanwhile', () => {
    const startedAt = Date.UTC(2027, 2, 14, 6);
    expect(timelineEnds(passage({ startedAt, endedAt: startedAt + 7_200_000 }))).toEqual({
      start: '01:00 EST',
      end: '04:00 EDT',
    });
  });

  it('joins its notes', () => {
    const metadata = { ...passage().metadata, captainNotes: ' calm\nsea ', generalNotes: 'fog' };
    expect(notesPreview(passage({ metadata }))).toBe('calm sea · fog');
  });
});

it.each([
  [59_000, '00:59', '59s'],
  [90_000, '01:30', '1m 30s'],
  [3_600_000, '1:00:00', '1h'],
  [7_500_999, '2:05:00', '2h 5m'],
])('%s ms is %s, or %s', (ms, clock, short) => {
  expect([formatClockDuration(ms), formatShortDuration(ms)]).toEqual([clock, short]);
});

it.each([
  [[5, 5, 5], '±5 M'],
  [[20, 3, null, 8], 'MEDIAN ±8 M  ·  WIDEST ±20 M'],
  [[8, 2, 4, 6], 'MEDIAN ±4 M  ·  WIDEST ±8 M'],
])('accuracies of %j m: %s', (accuracies, text) => {
  expect(accuracyText(accuracySummary(points(accuracies))!, 'metric')).toBe(text);
});

it('tells what was recorded from what was not', () => {
  const at = (part: number) => START + part * 100_000;
  const pauses = [
    { start: at(5), end: at(6), kind: 'unobserved' },
    { start: at(1), end: at(2), kind: 'paused' },
  ] as const;
  const timeline = passageTimeline(passage({ pauses, endedAt: at(10) }));
  expect(timeline.map(({ kind, to }) => `${kind} ${to}`)).toEqual([
    ...['recorded 0.1', 'paused 0.2', 'recorded 0.5', 'unobserved 0.6', 'recorded 1'],
  ]);
});

it('draws a track without joining its gaps, and flags that can be told apart', () => {
  const sailed = passage({ points: points([1, 1, 1, 1]) });
  expect(trackPreviewPath(sailed, 380, 200)).toBe('M190 186L190 128.7L190 71.3L190 14');
  const pauses = [
    { start: sailed.points[1]!.at, end: sailed.points[2]!.at, kind: 'paused' },
  ] as const;
  expect(trackPreviewPath({ ...sailed, pauses }, 380, 200)).toBe(
    'M190 186L190 128.7M190 71.3L190 14',
  );
  expect(previewEnds(passage({ points: points([1]) }), 380, 200)).toBeNull();
  expect(passageFlagPath('start', { x: 0, y: 0 }, 5)).toBeNull();
  expect(passageFlagPath('finish', { x: 0, y: 0 }, 20)?.chequer?.[0]).toMatchObject({
    w: 5.6,
    h: 4.6,
  });
});

it('writes a short distance finer than a long one', () => {
  expect([0.25, 1].map(formatPassageNm)).toEqual(['0.25 NM', '1.0 NM']);
});
