import { describe, expect, it } from 'vitest';
import { NMEA_FIX_QUALITY_TUNING } from '../nmea/nmea-tuning.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';
import { FIX_QUALITY_TUNING, FixQualityClassifier } from './fix-quality.ts';
import type { FixSample } from './fix-sample.ts';

const fix = (accuracyM: number | null, more: Partial<FixSample> = {}): FixSample => ({
  latitude: 54,
  longitude: 10,
  accuracyM,
  speedMps: null,
  courseDegreesTrue: null,
  at: 0,
  ...more,
});

it.each([
  { metres: [20, 40, 20, 14], tiers: ['ordinary', 'degraded', 'degraded', 'ordinary'] },
  { metres: [600, 300, 240, 15], tiers: ['unusable', 'unusable', 'degraded', 'ordinary'] },
])('grades $metres m without flicker', ({ metres, tiers }) => {
  const classifier = new FixQualityClassifier();
  const seen = metres.map((accuracyM) => {
    classifier.ingest(fix(accuracyM));
    return classifier.quality()?.tier;
  });
  expect(seen).toEqual(tiers);
});

it('takes the grade of a source that states no metres, and goes on with metres afterwards', () => {
  const classifier = new FixQualityClassifier();
  const unstated = { tier: 'degraded', basis: 'NO HDOP' } as const;
  classifier.ingest(fix(5));
  classifier.ingest(fix(null, { unstated }));
  expect(classifier.quality()).toEqual({ tier: 'degraded', accuracyM: null, basis: 'NO HDOP' });
  classifier.ingest(fix(5));
  expect(classifier.quality()).toEqual({ tier: 'ordinary', accuracyM: 5 });
});

it('passes over fixes that say nothing of their accuracy', () => {
  const classifier = new FixQualityClassifier();
  for (const accuracyM of [null, 0, -5, Number.NaN, Number.POSITIVE_INFINITY])
    classifier.ingest(fix(accuracyM));
  expect(classifier.quality()).toBeNull();
  expect(classifier.isStale(1e9)).toBe(false);
});

describe('silence', () => {
  const SILENT_S = SILENT_AFTER_MS / 1000;
  const streams = {
    instrument: NMEA_FIX_QUALITY_TUNING,
    device: FIX_QUALITY_TUNING,
  };
  type Told = { at: number; hidden?: boolean; speedMps?: number };
  const fixes = (...times: number[]): Told[] => times.map((at) => ({ at }));
  const hidden = (from: number, to?: number): Told[] => [
    { at: from, hidden: true },
    ...(to === undefined ? [] : [{ at: to, hidden: false }]),
  ];

  it.each<{ case: string; stream: keyof typeof streams; told: Told[]; staleFrom: number }>([
    { case: 'after one fix', stream: 'instrument', told: fixes(1), staleFrom: 1 + SILENT_S },
    {
      case: 'while hidden',
      stream: 'instrument',
      told: [...fixes(0, 1), ...hidden(2)],
      staleFrom: 1 + SILENT_S,
    },
    {
      case: 'after the clock was set back',
      stream: 'instrument',
      told: fixes(3600, 10),
      staleFrom: 10 + SILENT_S,
    },
    { case: 'after a stream', stream: 'device', told: fixes(0, 15, 30), staleFrom: 120 },
    {
      case: 'with 60 s hidden',
      stream: 'device',
      told: [...fixes(0, 15, 30), ...hidden(40, 100)],
      staleFrom: 180,
    },
    {
      case: 'with time hidden before the last fix',
      stream: 'device',
      told: [...hidden(0, 60), ...fixes(60, 75), ...hidden(80), ...fixes(90), ...hidden(95, 100)],
      staleFrom: 190,
    },
    {
      case: 'after two fixes',
      stream: 'device',
      told: fixes(0, 60),
      staleFrom: Number.POSITIVE_INFINITY,
    },
    {
      case: 'after a burst',
      stream: 'device',
      told: fixes(0, 1, 29),
      staleFrom: Number.POSITIVE_INFINITY,
    },
    {
      case: 'after one fix under way',
      stream: 'device',
      told: [{ at: 1, speedMps: 3 }],
      staleFrom: 91,
    },
    {
      case: 'under way, with an hour hidden',
      stream: 'device',
      told: [{ at: 1, speedMps: 3 }, ...hidden(2, 3600)],
      staleFrom: 3610,
    },
  ])('of the $stream $case is told from second $staleFrom on', ({ stream, told, staleFrom }) => {
    const classifier = new FixQualityClassifier(streams[stream]);
    for (const { at, hidden, speedMps = null } of told) {
      if (hidden === undefined) classifier.ingest(fix(5, { at: at * 1000, speedMps }));
      else classifier.note(hidden, at * 1000);
    }
    const last = Math.min(staleFrom, 100_000) * 1000;
    expect(classifier.isStale(last - 1)).toBe(false);
    expect(classifier.isStale(last)).toBe(Number.isFinite(staleFrom));
  });

  it('of an instrument is told after six seconds', () => {
    expect(NMEA_FIX_QUALITY_TUNING.staleAfterMs).toBe(6000);
  });

  it('is not hidden by a clock that is set back', () => {
    const classifier = new FixQualityClassifier(NMEA_FIX_QUALITY_TUNING);
    classifier.ingest(fix(5, { at: 3_600_000 }));
    const ages = (...times: number[]) => times.map((at) => classifier.isStale(at * 1000));
    expect(ages(3602, 0, SILENT_S - 3, SILENT_S - 2)).toEqual([false, false, false, true]);
    expect(ages(0, 3600)).toEqual([true, true]);
    classifier.ingest(fix(5, { at: 0 }));
    expect(ages(0)).toEqual([false]);
  });
});
