import { describe, expect, it } from 'vitest';
import { destinationPoint } from '../../lib/geodesy.ts';
import { groundVelocity, type Moving, meetsAlarmLimits, solveEncounter } from './encounter.ts';

const moving = (
  latitude: number,
  longitude: number,
  sogKnots: number | null,
  cogDegreesTrue: number | null,
): Moving => ({ latitude, longitude, sogKnots, cogDegreesTrue });

const LIMITS = { cpaMetres: 926, tcpaSeconds: 600 };

describe('an encounter', () => {
  it.each([
    [
      'a ship that steams at a still boat',
      moving(0, 0, 0, null),
      moving(0, 0.1, 10, 270),
      [11119.5, 90, 0, 2161.5],
    ],
    [
      'crossing courses',
      moving(50, -5, 6, 90),
      moving(50.05, -4.95, 12, 225),
      [6608.3, 32.7, 2991.1, 682.4],
    ],
    [
      'across the date line',
      moving(0, 179.95, 0, null),
      moving(0, -179.95, 10, 270),
      [11119.5, 90, 0, 2161.5],
    ],
  ])('%s closes', (_case, own, target, [range, bearing, cpa, tcpa]) => {
    const met = solveEncounter(own, target);
    expect(met.motion).toBe('closing');
    if (met.motion !== 'closing') return;
    expect(met.rangeMetres).toBeCloseTo(range!, 0);
    expect(met.bearingDegreesTrue).toBeCloseTo(bearing!, 1);
    expect(met.cpaMetres).toBeCloseTo(cpa!, 0);
    expect(met.tcpaSeconds).toBeCloseTo(tcpa!, 0);
  });

  it('is exact near a pole, where north turns from one vessel to the other', () => {
    const own = moving(89.5, 0, 0, null);
    const target = { ...destinationPoint(own, 90, 5000), sogKnots: 10 };
    const back = { ...target, cogDegreesTrue: 270 + target.longitude };
    expect(solveEncounter(own, back)).toMatchObject({ motion: 'closing' });
    expect(solveEncounter(own, back)).toHaveProperty('cpaMetres', expect.closeTo(0, -1.5));
  });

  it.each([
    ['a ship that steams away', moving(0, 0, 0, null), moving(0, 0.1, 10, 90), 'opening'],
    ['two that keep together', moving(0, 0, 10, 90), moving(0, 0.1, 10.09, 90), 'steady'],
    [
      'a boat that makes way without a course',
      moving(0, 0, 1, null),
      moving(0, 0.1, 10, 270),
      'unknown',
    ],
    ['a target without a speed', moving(0, 0, 5, 0), moving(0, 0.1, null, 270), 'unknown'],
  ])('%s never raises the alarm', (_case, own, target, motion) => {
    const met = solveEncounter(own, target);
    expect(met.motion).toBe(motion);
    expect(meetsAlarmLimits(met, { cpaMetres: 1e9, tcpaSeconds: 1e9 })).toBe(false);
  });

  it('meets the limits from the second on at which it is near enough', () => {
    const own = moving(0, 0, 0, null);
    const at = (seconds: number) =>
      solveEncounter(own, {
        ...destinationPoint(own, 90, (seconds * 18520) / 3600),
        sogKnots: 10,
        cogDegreesTrue: 270,
      });
    expect(meetsAlarmLimits(at(599), LIMITS)).toBe(true);
    expect(meetsAlarmLimits(at(601), LIMITS)).toBe(false);
  });
});

it('takes a boat without a course for still, unless she makes way', () => {
  expect(groundVelocity({ sogKnots: 0.5, cogDegreesTrue: null })).toEqual({ east: 0, north: 0 });
  expect(groundVelocity({ sogKnots: 1, cogDegreesTrue: null })).toBeNull();
  expect(groundVelocity({ sogKnots: -1, cogDegreesTrue: 90 })).toBeNull();
});
