/*
 * Drives a real Navigator with trial places and a fixed reading, and checks how a followed route
 * reacts to steps, other targets and edits. Marks A to E lie a degree apart on one meridian. The
 * route begins with an id that has no mark, so legs count from A.
 */
import { beforeEach, expect, it } from 'vitest';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { Navigator } from './navigator.ts';
import { trialPlaces } from './saved-places.fixture.ts';

const marks = ['a', 'b', 'c', 'd', 'e'].map((id, lat) => ({
  id,
  name: id.toUpperCase(),
  lat,
  lon: 0,
}));

let places: ReturnType<typeof trialPlaces>;
let navigator: Navigator;
const lead = (...waypointIds: string[]) =>
  places.routes.set([{ id: 'run', name: 'Run', waypointIds }]);
const follower = () => navigator.route.follower.get();
/**
 * The target, the mark its line starts from (null when it starts at the boat) and the leg index,
 * null when no route is followed.
 */
const state = () => {
  const leg = navigator.leg.get();
  return [leg?.name, leg?.originName, follower()?.legIndex ?? null];
};

beforeEach(() => {
  places = trialPlaces();
  const { position } = trialPosition(fixedReading({ at: Date.now() }));
  navigator = new Navigator({ position, places, isHidden: () => false });
  navigator.start();
  places.marks.set(marks);
  lead('elsewhere', 'a', 'b', 'c');
});

it('leads from mark to mark when asked, over the marks that are here', () => {
  navigator.route.start('run');
  expect([...state(), follower()?.legCount]).toEqual(['A', null, 0, 3]);
  follower()?.next();
  expect(state()).toEqual(['B', 'A', 1]);
  follower()?.previous();
  expect(state()).toEqual(['A', null, 0]);
  // Already at the first leg, so the index is clamped to 0 and nothing changes.
  follower()?.previous();
  expect(follower()?.jump(99)).toBe(true);
  const last = navigator.leg.get();
  expect(state()).toEqual(['C', 'B', 2]);
  follower()?.next();
  // Stepping past the end keeps the same leg object; its line isn't laid anew.
  expect(navigator.leg.get()).toBe(last);
});

it('ends when the boat goes elsewhere, or the route is gone; the leg goes on', () => {
  navigator.route.start('run');
  navigator.goToMark(marks[2]!);
  expect(state()).toEqual(['C', null, null]);
  navigator.route.start('run');
  places.routes.set([]);
  expect(state()).toEqual(['A', null, null]);
});

it('takes up a route only at the mark that the boat goes to', () => {
  navigator.goToMark(marks[1]!);
  // Leg 0 leads to A while the boat goes to B.
  expect(navigator.route.adopt({ routeId: 'run', legIndex: 0 })).toBe(false);
  expect(navigator.route.adopt({ routeId: 'run', legIndex: 1 })).toBe(true);
  expect(state()).toEqual(['B', null, 1]);
});

// The occurrence nearest the old place wins: in cabcde, C is at 0 and 3, and 3 is closer to 2.
it.each([
  { change: 'a mark before it is taken out', route: 'bcde', leg: 1, next: 'D' },
  { change: 'a mark comes before it', route: 'eabcde', leg: 3, next: 'D' },
  { change: 'the route is turned round', route: 'edcba', leg: 2, next: 'B' },
  { change: 'the route passes it once more', route: 'cabcde', leg: 3, next: 'D' },
  { change: 'it is taken out itself', route: 'abde', leg: null, next: 'C' },
])('goes on from the mark it steers to when $change', ({ route, leg, next }) => {
  lead(...'abcde');
  navigator.route.start('run');
  // The line starts at B, the mark before C in the route, although the boat was going to A.
  follower()?.jump(2);
  lead(...route);
  expect(state()).toEqual(['C', 'B', leg]);
  follower()?.next();
  expect(navigator.leg.get()?.name).toBe(next);
});
