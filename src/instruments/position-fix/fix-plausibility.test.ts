import { describe, expect, it } from 'vitest';
import { destinationPoint } from '../../lib/geodesy.ts';
import { FixPlausibilityGate } from './fix-plausibility.ts';
import type { FixSample } from './fix-sample.ts';

const HARBOUR = { latitude: 54, longitude: 10 };

/** A fix at a second, so many metres north of the harbour. */
const fix = (second: number, north: number, accuracyM: number | null = 10): FixSample => ({
  ...destinationPoint(HARBOUR, 0, north),
  accuracyM,
  speedMps: null,
  courseDegreesTrue: null,
  at: second * 1000,
});
const unstated = (second: number, north: number, tier: 'ordinary' | 'degraded'): FixSample => ({
  ...fix(second, north, null),
  unstated: { tier, basis: 'HDOP' },
});

const verdictsOf = (fixes: readonly FixSample[], gate = new FixPlausibilityGate()) =>
  fixes.map((sample) => gate.consider(sample));

describe('a boat', () => {
  it.each([
    { does: 'moves 90 m in a second', fixes: [fix(0, 0), fix(1, 90)] },
    { does: 'goes 58 knots', fixes: [fix(0, 0), fix(10, 300)] },
    { does: 'is found sharply after a poor fix', fixes: [fix(0, 0, 1000), fix(1, 5000)] },
    { does: 'moves within the stated accuracy', fixes: [fix(0, 0, 400), fix(1, 800, 450)] },
    { does: 'has a clock that stands still', fixes: [fix(5, 0), fix(5, 9000)] },
    { does: 'has a clock that is set back', fixes: [fix(3600, 0), fix(5, 9000)] },
    {
      does: 'has a receiver that states no metres',
      fixes: [unstated(0, 0, 'degraded'), unstated(1, 5, 'ordinary')],
    },
  ])('that $does is believed', ({ fixes }) => {
    expect(verdictsOf(fixes)).toEqual(fixes.map(() => ({ kind: 'accepted' })));
  });

  it('that jumps 2 km is held until three sharp fixes agree', () => {
    const gate = new FixPlausibilityGate();
    const fixes = [fix(0, 0), fix(1, 2000), fix(2, 2005), fix(3, 2010), fix(4, 2015)];
    const verdicts = verdictsOf(fixes, gate);
    expect(verdicts).toMatchObject([
      { kind: 'accepted' },
      {
        kind: 'quarantined',
        heldMs: 1000,
        ignored: { reason: 'jump', seconds: 1, impliedKnots: expect.closeTo(3887.7, 1) },
      },
      { kind: 'quarantined', heldMs: 2000 },
      { kind: 'reacquired', heldMs: 3000, ignored: { reason: 'jump' } },
      { kind: 'accepted' },
    ]);
    expect(gate.lastAccepted).toBe(fixes[4]);
  });

  it('that seems to jump and is back again was held for a single bad fix', () => {
    expect(verdictsOf([fix(0, 0), fix(1, 2000), fix(2, 0)])).toMatchObject([
      { kind: 'accepted' },
      { kind: 'quarantined' },
      { kind: 'acceptedAfterHold', heldMs: 2000, ignored: { reason: 'jump' } },
    ]);
  });

  it.each([
    { fixes: 'wide', next: (second: number) => fix(second, 20_000, 40) },
    { fixes: 'poorly graded', next: (second: number) => unstated(second, 20_000, 'degraded') },
    { fixes: 'scattered', next: (second: number) => fix(second, 20_000 + (second % 2) * 9000) },
  ])('with $fixes fixes elsewhere is held for 45 s', ({ next }) => {
    const seconds = [0, 1, 2, 3, 4, 5, 6, 7];
    const gate = new FixPlausibilityGate();
    gate.consider(fix(0, 0));
    const held = verdictsOf(
      seconds.map((second) => next(37.5 + second)),
      gate,
    );
    expect(new Set(held.map(({ kind }) => kind))).toEqual(new Set(['quarantined']));
    expect(gate.consider(next(45))).toMatchObject({ kind: 'reacquired', heldMs: 45_000 });
  });
});

describe('an accuracy', () => {
  it('that collapses is held against the best of the last two minutes', () => {
    const gate = new FixPlausibilityGate();
    verdictsOf([fix(0, 0, 5), fix(60, 0, 150)], gate);
    expect(gate.consider(fix(61, 0, 450))).toEqual({ kind: 'accepted' });
    expect(gate.consider(fix(62, 0, 600))).toMatchObject({
      kind: 'quarantined',
      ignored: { reason: 'accuracy', currentM: 600, baselineM: 5 },
    });
    expect(gate.isHolding).toBe(true);
    expect(gate.consider(fix(121, 0, 600))).toMatchObject({ kind: 'acceptedAfterHold' });
  });

  it('that is not stated is never believed, and holds the boat only where there was a fix', () => {
    const gate = new FixPlausibilityGate();
    const ignored = { reason: 'noStatedAccuracy' };
    const zero = { ...unstated(0, 0, 'ordinary'), accuracyM: 0 };
    expect(gate.consider(fix(0, 0, null))).toEqual({ kind: 'quarantined', heldMs: 0, ignored });
    expect(gate.consider(zero)).toEqual({ kind: 'quarantined', heldMs: 0, ignored });
    expect([gate.isHolding, gate.lastAccepted]).toEqual([false, null]);

    gate.consider(fix(1, 0));
    expect(gate.consider(fix(99, 0, null))).toMatchObject({ kind: 'quarantined', ignored });
    expect(gate.consider(fix(100, 0))).toMatchObject({ kind: 'acceptedAfterHold', ignored });
  });
});
