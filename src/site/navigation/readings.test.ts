/*
 * Checks the calculations behind navigation without a Navigator: legs, their readings, the time to
 * the target and route plans. The cases share a fixed clock, a boat at HERE and a buoy 0.1 degree
 * due north of it. The default leg therefore runs along a meridian with bearing 0, which makes
 * expected courses and offsets easy to work out by hand.
 */
import { describe, expect, it } from 'vitest';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { destinationPoint, KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import {
  fillLegOrigin,
  legKey,
  legToMark,
  legToPoint,
  markDrift,
  type NavigationLeg,
  redropLeg,
  type SavedMark,
  stopKindOf,
} from './leg.ts';
import { solveLeg } from './navigation-solution.ts';
import { markLookup, planRoute, routeLeg, routeLength } from './route-plan.ts';
import {
  addSogSample,
  averageSog,
  estimateTimeToWaypoint,
  type SogSample,
} from './speed-average.ts';

const NOW = 1_790_000_000_000;
const HERE = { latitude: 50, longitude: -1 };
const BUOY: SavedMark = { id: 'buoy', name: 'Fairway Buoy', lat: 50.1, lon: -1 };
const fixAt = (place = HERE, changes: Partial<FixSample> = {}): FixSample => ({
  ...place,
  accuracyM: 5,
  speedMps: 3,
  courseDegreesTrue: 0,
  at: NOW,
  ...changes,
});
/**
 * Starts at HERE unless changed, so a case states just the field that matters to it.
 */
const leg = (changes: Partial<NavigationLeg> = {}): NavigationLeg => ({
  ...legToMark(BUOY, { now: NOW, fix: HERE })!,
  ...changes,
});

describe('a leg', () => {
  it('begins where the boat is, or at the mark before it', () => {
    expect(legToMark(BUOY, { now: NOW, fix: HERE })).toEqual({
      markId: 'buoy',
      name: 'Fairway Buoy',
      latitude: 50.1,
      longitude: -1,
      startedAt: NOW,
      origin: { ...HERE, startedAt: NOW },
      originKind: 'fix',
      originName: null,
    });
    const from = { name: 'Pier', latitude: 49.9, longitude: -1 };
    expect(legToPoint(HERE, { now: NOW, fix: null, from })).toMatchObject({
      markId: null,
      name: 'POINT',
      originKind: 'mark',
      originName: 'Pier',
      origin: { latitude: 49.9 },
    });
    // A latitude beyond 90 gives no leg at all.
    expect(legToPoint({ latitude: 91, longitude: 0 }, { now: NOW, fix: HERE })).toBeNull();
  });

  it('gets its line with the first position, and a new one on demand, but stays the same leg', () => {
    const blind = legToMark(BUOY, { now: NOW, fix: null })!;
    // Without an origin there is no line to be off, hence null and not 0.
    expect(solveLeg(blind, fixAt(), NOW, []).crossTrackMeters).toBeNull();
    // The origin has its own start time, here five seconds after that of the leg.
    const filled = fillLegOrigin(blind, HERE, NOW + 5000);
    expect(filled.origin).toEqual({ ...HERE, startedAt: NOW + 5000 });
    // Once there is an origin, a later position must not move it; toBe checks that the very same
    // object comes back.
    expect(fillLegOrigin(filled, destinationPoint(HERE, 90, 500), NOW)).toBe(filled);
    const off = destinationPoint(HERE, 90, 500);
    expect(solveLeg(filled, fixAt(off), NOW, []).crossTrackMeters).toBeCloseTo(500, 0);
    const redropped = redropLeg(filled, off, NOW + 9000);
    // The boat hasn't moved, but the line now begins where she is, so the 500 m offset is gone.
    expect(solveLeg(redropped, fixAt(off), NOW, []).crossTrackMeters).toBeCloseTo(0);
    expect(legKey(redropped)).toBe(legKey(blind));
    // With no position to lay a new line from, the old one stays.
    expect(redropLeg(filled, null, NOW)).toBe(filled);
  });

  // Coordinates are compared exactly, so even 1e-12 of a degree counts as moved, and moved takes
  // precedence over renamed.
  it.each([
    [[BUOY], null],
    [[{ ...BUOY, name: 'Outer Buoy' }], 'renamed'],
    [[{ ...BUOY, name: 'Outer Buoy', lat: 50.1 + 1e-12 }], 'moved'],
    [[], 'gone'],
  ])('knows of marks %j that its own is %s', (marks, drift) => {
    expect(markDrift(leg(), marks)).toBe(drift);
    expect(markDrift(leg({ markId: null }), marks)).toBeNull();
  });

  it('is stopped as what it is', () => {
    const kinds = [stopKindOf(leg(), false), stopKindOf(leg(), true)];
    expect([...kinds, stopKindOf(leg({ markId: null }), false)]).toEqual([
      'mark',
      'route',
      'point',
    ]);
  });
});

describe('its readings', () => {
  // The bearing to the buoy is 0, so 45 degrees to either side is still on course and 46 is off.
  // Course 315 is 45 to port, which shows that the difference wraps at 360.
  it.each([
    { course: 45, isOff: false },
    { course: 46, isOff: true },
    { course: 315, isOff: false },
    { course: 314, isOff: true },
    { course: null, isOff: false },
  ])('on course $course the boat is off it: $isOff', ({ course, isOff }) => {
    const readings = solveLeg(leg(), fixAt(HERE, { courseDegreesTrue: course }), NOW, []);
    expect(readings.isOffCourse).toBe(isOff);
  });

  it('stop with the position', () => {
    // Course 180 would be off course and the speed sample is fresh, yet a fix this old silences
    // both.
    const old = fixAt(HERE, { at: NOW - 30_001, courseDegreesTrue: 180 });
    expect(solveLeg(leg(), old, NOW, [{ at: NOW, knots: 5 }])).toEqual({
      bearingDegreesTrue: null,
      distanceMeters: null,
      crossTrackMeters: null,
      live: { kind: 'stopped', fixAgeMs: 30_001 },
      timeToWaypoint: { kind: 'no-fix' },
      isOffCourse: false,
    });
  });

  it.each([
    { side: 90, metres: 100 },
    { side: 270, metres: -100 },
  ])('give the side of the line: $metres', ({ side, metres }) => {
    // The boat is put 5 km along the line and then 100 m aside: east, to starboard, is positive
    // and west negative.
    const ahead = destinationPoint(HERE, 0, 5000);
    const boat = fixAt(destinationPoint(ahead, side, 100));
    expect(solveLeg(leg(), boat, NOW, []).crossTrackMeters).toBeCloseTo(metres, 0);
  });
});

describe('the time to the target', () => {
  // Adds one sample a second from second 0 on, so the samples offered span exactly the given
  // seconds.
  const record = (seconds: number, knots: number | null): readonly SogSample[] => {
    let samples: readonly SogSample[] = [];
    for (let second = 0; second <= seconds; second += 1)
      samples = addSogSample(samples, knots && knots / KNOTS_PER_MPS, NOW + second * 1000);
    return samples;
  };

  // The target is 1852 m, one nautical mile, away: 600 s at 6 knots and 7200 s at 0.5. A span of
  // 19 s is short of the 20 s warm-up, and 0.5 knots itself is not below the floor.
  it.each([
    { seconds: 19, knots: 6, time: { kind: 'warming-up' } },
    { seconds: 20, knots: 6, time: { kind: 'value', seconds: 600 } },
    { seconds: 300, knots: 0.5, time: { kind: 'value', seconds: 7200 } },
    { seconds: 300, knots: 0.49, time: { kind: 'below-floor' } },
    { seconds: 300, knots: null, time: { kind: 'no-speed' } },
  ])('after $seconds s at $knots kn is $time', ({ seconds, knots, time }) => {
    const samples = record(seconds, knots);
    // The 45 s window includes both its ends, which makes 46 samples at one a second.
    expect(samples.length).toBeLessThanOrEqual(46);
    const result = estimateTimeToWaypoint(samples, 1852, NOW + seconds * 1000);
    expect(result.kind).toBe(time.kind);
    if (result.kind === 'value') expect(result.seconds).toBeCloseTo(time.seconds!, 5);
  });

  it('begins anew after a night in port, and when the clock is set back', () => {
    const sailed = record(60, 8);
    expect(averageSog(sailed, NOW + 60_000)).toBeCloseTo(8);
    expect(addSogSample(sailed, 1, NOW + 60_000)).toBe(sailed);
    // The last sample is at 60 s, so this gap is 90,001 ms, one more than is allowed.
    expect(addSogSample(sailed, 1, NOW + 150_001)).toHaveLength(1);
    expect(addSogSample(sailed, 1, NOW - 3_600_000)).toHaveLength(1);
    // Samples older than 90 s are left out, and none remain to average.
    expect(averageSog(sailed, NOW + 8 * 3_600_000)).toBeNull();
  });
});

it('plans a route over the marks that are here', () => {
  const marks = [0, 1, 2].map((index) => ({ id: `m${index}`, name: 'Mark', lat: index, lon: 0 }));
  const route = { id: 'r', name: 'Round', waypointIds: ['m0', 'lost', 'm2', 'm0'] };
  const plan = planRoute(route, markLookup(marks));
  expect(plan.marks.map(({ id }) => id)).toEqual(['m0', 'm2', 'm0']);
  // The index is the place in the saved route, not among the marks that were found.
  expect(plan.unresolved).toEqual([{ index: 1, waypointId: 'lost' }]);
  // Two degrees north and two back at about 60 nautical miles each make 240, give or take 5.
  expect(routeLength(plan) / 1852).toBeCloseTo(240, -1);
  expect(routeLeg(plan, 0)).toMatchObject({ from: null, distanceMeters: null });
  // The third leg runs from m2 back to m0, due south.
  expect(routeLeg(plan, 2)?.bearingDegreesTrue).toBeCloseTo(180);
  expect(routeLeg(plan, 3)).toBeNull();
});
