import { describe, expect, it } from 'vitest';
import type { MobMark } from '../../instruments/position-fix/live-bearing.ts';
import { correctedMark, formatMobMark, moveMark, parseMobMark } from './mob-mark.ts';
import { mobLimitLines, mobLimitNotes } from './mob-words.ts';

type Positioned = Extract<MobMark, { kind: 'positioned' }>;

const MARK: Positioned = {
  kind: 'positioned',
  latitude: 47.60621,
  longitude: -122.33207,
  droppedAt: 1.79e12,
  fixAt: 1.79e12 - 1000,
  accuracyM: 12.5,
  tier: 'degraded',
};

it.each<MobMark>([
  MARK,
  { ...MARK, latitude: 1e-7, accuracyM: null },
  { kind: 'timed', droppedAt: 1.79e12, reason: 'not-located' },
])('keeps %j', (mark) => {
  expect(parseMobMark(formatMobMark(mark))).toEqual(mark);
});

it('is kept in a form that earlier tabs can read', () => {
  expect(formatMobMark(MARK)).toBe(
    'p,47.60621,-122.33207,1790000000000,1789999999000,12.5,degraded',
  );
  expect(parseMobMark('p,1,2,3,4, 12 ,ordinary')).toMatchObject({ accuracyM: 12 });
});

it.each([
  'p,1,2,3,4,5',
  'p,1,2,3,4,5,ordinary,',
  'p,1,2,3,4,5,Ordinary',
  'p,90.5,2,3,4,5,ordinary',
  'p,1,2,3,4,abc,ordinary',
  'p,1,,3,4,5,ordinary',
  't,3,lost',
  '',
])('does not read "%s"', (text) => {
  expect(parseMobMark(text)).toBeNull();
});

describe('what the mark is worth', () => {
  const UNSTATED = 'How far out that position could be was not s';
  const notes = (changes: Partial<Positioned>) =>
    mobLimitNotes({ ...MARK, ...changes }, 'metric').map((note) => note.slice(0, 44));
  it.each<[Partial<Positioned>, lines: string[], notes: string[]]>([
    [{ tier: 'ordinary' }, [], []],
    [{ tier: 'ordinary', fixAt: MARK.droppedAt - 10_000 }, [], []],
    [
      { tier: 'degraded', fixAt: MARK.droppedAt - 12_000 },
      ['MARK FROM A FIX 12 S OLD', 'MARK ±13 M'],
      [
        'Taken from a fix 12 s old — the boat moved i',
        'That position was stated to ±13 m. The mark ',
      ],
    ],
    [
      { tier: 'unusable', accuracyM: 900 },
      ['MARK ±900 M'],
      ['That position was stated to ±900 m — wide en'],
    ],
    [{ tier: 'unusable', accuracyM: null }, ['MARK UNCERTAIN'], [UNSTATED]],
    [{ tier: 'ordinary', accuracyM: null }, [], [UNSTATED]],
  ])('%j', (changes, lines, said) => {
    expect(mobLimitLines({ ...MARK, ...changes }, 'metric')).toEqual(lines);
    expect(notes(changes)).toEqual(said);
  });
});

it('moves with a clock that is set back, and the age of its fix stays', () => {
  expect(moveMark(MARK, -3_600_000)).toMatchObject({
    droppedAt: MARK.droppedAt - 3_600_000,
    fixAt: MARK.fixAt - 3_600_000,
  });
});

it('keeps an old position rather than one too rough to be shown, which a phone that wakes has first', () => {
  const old = { ...MARK, fixAt: MARK.droppedAt - 600_000 };
  const rough: Positioned = { ...MARK, accuracyM: 1500, tier: 'unusable' };
  expect(correctedMark(old, rough)).toBe(old);
});
