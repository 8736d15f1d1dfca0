import { describe, expect, it } from 'vitest';
import {
  buildMobMark,
  type LiveOptions,
  liveBearingAndRange,
  mobFixAgeMs,
  solveMob,
} from './live-bearing.ts';

const NOW = 1_000_000;
const fix = { latitude: 0, longitude: 0, accuracyM: 5, at: NOW - 30_000 };
const EAST = { latitude: 0, longitude: 1 };

it('gives bearing and range from a fix of up to 30 seconds', () => {
  expect(liveBearingAndRange(EAST, fix, NOW)).toEqual({
    bearingDegreesTrue: 90,
    distanceMeters: expect.closeTo(111_195, 0),
    live: { kind: 'live', fixAgeMs: 30_000 },
  });
  const ahead = liveBearingAndRange(EAST, { ...fix, at: NOW + 500 }, NOW);
  expect(ahead.live).toEqual({ kind: 'live', fixAgeMs: 0 });
});

it.each<{ why: object; from?: object | null; to?: object; options?: LiveOptions }>([
  { why: { kind: 'hidden' }, options: { hidden: true, locating: false } },
  { why: { kind: 'not-locating' }, from: null, options: { locating: false } },
  { why: { kind: 'no-fix-yet' }, from: null },
  { why: { kind: 'no-fix-yet' }, from: { latitude: 91 } },
  { why: { kind: 'no-fix-yet' }, to: { latitude: Number.NaN } },
  { why: { kind: 'stopped', fixAgeMs: 30_001 }, from: { at: NOW - 30_001 } },
  { why: { kind: 'stopped', fixAgeMs: 3_600_000 }, from: { at: NOW + 3_600_000 } },
])('gives none and says $why', ({ why, from, to, options }) => {
  const boat = from === null ? null : { ...fix, ...from };
  expect(liveBearingAndRange({ ...EAST, ...to }, boat, NOW, options)).toEqual({
    bearingDegreesTrue: null,
    distanceMeters: null,
    live: why,
  });
});

describe('a mark of a person over board', () => {
  it('keeps its fix, and the way back to it', () => {
    const mark = buildMobMark(NOW, fix, 'degraded');
    const { latitude, longitude, accuracyM, at } = fix;
    const place = { latitude, longitude, accuracyM, tier: 'degraded' };
    expect(mark).toEqual({ kind: 'positioned', ...place, droppedAt: NOW, fixAt: at });
    expect(mark.kind === 'positioned' && mobFixAgeMs(mark)).toBe(30_000);
    expect(solveMob(mark, { ...EAST, at: NOW + 1500 }, NOW + 1500)).toMatchObject({
      elapsedSeconds: 1.5,
      bearingDegreesTrue: 270,
      live: { kind: 'live' },
    });
  });

  it.each([
    [null, 'ordinary' as const],
    [fix, null],
    [{ ...fix, longitude: 181 }, 'ordinary' as const],
  ])('is a time alone for fix %j of tier %s', (from, tier) => {
    const mark = buildMobMark(NOW, from, tier);
    expect(mark).toEqual({ kind: 'timed', droppedAt: NOW, reason: 'not-located' });
    expect(solveMob(mark, fix, NOW - 5, { hidden: true })).toEqual({
      elapsedSeconds: 0,
      bearingDegreesTrue: null,
      distanceMeters: null,
      live: { kind: 'no-mark-position' },
    });
  });
});
