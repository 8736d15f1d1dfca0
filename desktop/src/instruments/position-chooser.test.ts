import { describe, expect, it } from 'vitest';
import { SILENT_AFTER_MS } from '../../../src/instruments/silent-after.ts';
import { destinationPoint } from '../../../src/lib/geodesy.ts';
import {
  type AisCandidate,
  type ChooserMemory,
  chooseAis,
  choosePosition,
  ineligibility,
  NO_CHOICE,
  type PositionCandidate,
} from './position-chooser.ts';
import type { JudgedFix, SourceReaderState } from './source-reader.ts';

const NOW = 1_000_000;

const fixed = (fix: Partial<JudgedFix> = {}): JudgedFix => ({
  at: NOW,
  latitude: 42,
  longitude: -71,
  speedMps: null,
  courseDegreesTrue: null,
  tier: 'ordinary',
  accuracyM: null,
  basis: null,
  ...fix,
});
const reading = (state: Partial<SourceReaderState> = {}): SourceReaderState => ({
  lastFix: fixed(),
  lastRefusal: null,
  holdingSince: null,
  fixesPerSecond: 1,
  ...state,
});
const source = (
  id: string,
  fix: Partial<JudgedFix> = {},
  others: Partial<Omit<PositionCandidate, 'fix'>> & { fixesPerSecond?: number } = {},
): PositionCandidate => {
  const { fixesPerSecond = 1, ...candidate } = others;
  return {
    id,
    tier: 'network',
    order: 0,
    fix: reading({ lastFix: fixed(fix), fixesPerSecond }),
    ...candidate,
  };
};
const wired = { tier: 'wired' } as const;
const chosen = (id: string): ChooserMemory => ({ chosen: id });

it.each<[Partial<SourceReaderState>, string | null]>([
  [{ lastFix: null }, 'stopped'],
  [{ lastFix: fixed({ at: NOW - SILENT_AFTER_MS }) }, null],
  [{ lastFix: fixed({ at: NOW - SILENT_AFTER_MS - 1 }) }, 'stopped'],
  [{ lastRefusal: { at: NOW, said: 'simulated' }, holdingSince: NOW }, 'noFix'],
  [{ holdingSince: NOW }, 'held'],
  [{ lastFix: fixed({ tier: 'unusable' }) }, 'unusable'],
])('%j can’t give the position: %s', (state, why) => {
  expect(ineligibility(reading(state), NOW)).toBe(why);
});

it.each([
  ['plugged in', source('b', { tier: 'degraded' }, wired), source('a', { accuracyM: 1 })],
  ['of better quality', source('b'), source('a', { tier: 'degraded', accuracyM: 1 })],
  [
    'telling speed and course',
    source('b', { speedMps: 3, courseDegreesTrue: 90, tier: 'degraded' }),
    source('a', { accuracyM: 1, speedMps: 3 }),
  ],
  ['stating its accuracy', source('b', { accuracyM: 20 }), source('a')],
  ['finer', source('b', { accuracyM: 2 }), source('a', { accuracyM: 3 })],
  ['faster', source('b', {}, { fixesPerSecond: 5 }), source('a')],
  ['known longer', source('b'), source('a', {}, { order: 1 })],
])('chooses the source that is %s', (_what, better, other) => {
  const { memory, event } = choosePosition([other, better], NO_CHOICE, NOW);
  expect([memory, event]).toEqual([chosen('b'), { kind: 'chose', to: 'b' }]);
});

describe('once a source is chosen', () => {
  it('replaces one that fails at once, by whatever is left', () => {
    const stale = source('gps', { at: NOW - SILENT_AFTER_MS - 1 }, wired);
    const left = source('tcp', { tier: 'degraded' });
    const switched = { kind: 'switched', from: 'gps', to: 'tcp', why: 'stopped' };
    expect(choosePosition([stale, left], chosen('gps'), NOW).event).toEqual(switched);
    expect(choosePosition([left], chosen('gps'), NOW).event).toEqual(switched);
    expect(choosePosition([stale], chosen('gps'), NOW)).toEqual({
      memory: NO_CHOICE,
      event: { kind: 'lost', from: 'gps', why: 'stopped' },
      disagreement: null,
    });
  });

  it('never leaves it for one that is only finer or faster', () => {
    const finer = source('finer', { accuracyM: 1 }, { fixesPerSecond: 10 });
    const { memory, event } = choosePosition([source('old'), finer], chosen('old'), NOW);
    expect([memory, event]).toEqual([chosen('old'), null]);
  });

  it('leaves a dot without course for a boat that is seen to move', () => {
    const sources = (at: number) => [
      source('dot', { at, speedMps: 3 }),
      source('boat', { at, speedMps: 3, courseDegreesTrue: 90 }),
    ];
    const { memory } = choosePosition(sources(NOW), chosen('dot'), NOW);
    const later = NOW + 10_000;
    expect(choosePosition(sources(later), memory, later).memory).toEqual(chosen('boat'));
  });

  it('leaves it for the better of two that take turns in accuracy', () => {
    let memory = chosen('dot');
    for (let second = 0; second <= 10; second += 1) {
      const at = NOW + second * 1000;
      const moving = { at, speedMps: 3, courseDegreesTrue: 90 };
      const sources = [
        source('dot', { at, speedMps: 3 }),
        source('a', { ...moving, accuracyM: second % 8 < 4 ? 3 : 9 }),
        source('b', { ...moving, accuracyM: 6 }),
      ];
      ({ memory } = choosePosition(sources, memory, at));
    }
    expect(memory).toEqual(chosen('a'));
  });

  it('comes back to a better one that had jumped away only once both agree', () => {
    const sources = (at: number, gps: Partial<SourceReaderState>) => [
      source('ais', { at, tier: 'degraded' }, wired),
      { ...source('gps', {}, wired), fix: reading(gps) },
    ];
    let { memory } = choosePosition(sources(NOW, { holdingSince: NOW }), chosen('gps'), NOW);
    const endsOn = (from: number, place: Partial<JudgedFix>) => {
      for (let second = from; second <= from + 10; second++) {
        const at = NOW + second * 1000;
        const lastFix = fixed({ at, ...place });
        ({ memory } = choosePosition(sources(at, { lastFix }), memory, at));
      }
      return memory.chosen;
    };
    expect(endsOn(3, { latitude: 42.2 })).toBe('ais');
    expect(endsOn(14, {})).toBe('gps');
  });

  it.each([
    { betterAt: [0, 9], endsOn: 'tcp' },
    { betterAt: [0, 5, 9, 10], endsOn: 'gps' },
    { betterAt: [0, 9, 10], worseAt: [5], endsOn: 'tcp' },
  ])('leaves it for a better kind that lasts: $betterAt, $worseAt', (seen) => {
    let memory = chosen('tcp');
    const { betterAt, worseAt = [], endsOn } = seen;
    for (const second of [...betterAt, ...worseAt].sort((a, b) => a - b)) {
      const at = NOW + second * 1000;
      const gps = source('gps', { at }, betterAt.includes(second) ? wired : {});
      ({ memory } = choosePosition([source('tcp', { at }), gps], memory, at));
    }
    expect(memory.chosen).toBe(endsOn);
  });
});

it.each([
  { apartM: 120, stated: [10, 10], said: 120 },
  { apartM: 60, stated: [10, 20], said: 60 },
  { apartM: 40, stated: [null, null], said: null },
  { apartM: 100, stated: [60, 50], said: null },
  // At 30 knots, the one that has just stopped lies behind.
  { apartM: 75, stated: [5, 5], speedMps: 15, ageMs: 5000, said: null },
  { apartM: 60, stated: [5, 5], speedMps: 10, ageMs: 5000, said: null },
  { apartM: 110, stated: [5, 5], speedMps: 10, ageMs: 5000, said: 110 },
  { apartM: 60, stated: [null, null], ageMs: 5000, said: null },
])('two sources $apartM m apart disagree by $said', (row) => {
  const { apartM, stated, speedMps = null, ageMs = 0, said } = row;
  const [here = null, there = null] = stated;
  const away = destinationPoint({ latitude: 42, longitude: -71 }, 90, apartM);
  const other = source('other', { ...away, accuracyM: there, at: NOW - ageMs });
  const close = source('close', { accuracyM: there });
  const sources = [source('used', { accuracyM: here, speedMps }), close, other];
  const { disagreement } = choosePosition(sources, chosen('used'), NOW);
  expect(disagreement && { ...disagreement, metres: Math.round(disagreement.metres) }).toEqual(
    said && { with: 'other', metres: said },
  );
});

describe('other vessels come from', () => {
  const heard = (
    id: string,
    secondsAgo: number | null,
    tier: AisCandidate['tier'] = 'network',
  ) => ({
    id,
    tier,
    order: 0,
    aisHeardAt: secondsAgo === null ? null : NOW - secondsAgo * 1000,
  });
  it.each([
    ['a receiver plugged in', [heard('tcp', 0), heard('usb', 30, 'wired')], 'usb'],
    ['the network when that is silent', [heard('tcp', 0), heard('usb', 61, 'wired')], 'tcp'],
    ['the source of the position', [heard('first', 0), heard('tcp', 0)], 'tcp'],
    ['the one in use, through any silence', [heard('usb', 600, 'wired'), heard('ais', 600)], 'ais'],
    ['another that is heard meanwhile', [heard('usb', 5, 'wired'), heard('ais', 600)], 'usb'],
    ['nowhere', [heard('tcp', null), heard('ais', null)], null],
  ])('%s', (_where, candidates, expected) => {
    expect(chooseAis(candidates, { position: 'tcp', ais: 'ais' }, NOW)).toBe(expected);
  });
});
