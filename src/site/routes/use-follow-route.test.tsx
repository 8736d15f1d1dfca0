// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Navigator } from '../boat/navigation/navigator.ts';
import { NavigatorProvider } from '../boat/navigation/use-navigator.ts';
import { fixedReading, trialPosition } from '../boat/position/position-reading.fixture.ts';
import type { RouteRecord } from './route-model.ts';
import { type RouteFollow, useFollowRoute } from './use-follow-route.ts';

// React warns about state updates in `act` unless the environment declares that it supports it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * The index serves as the latitude: a lies at 0, b at 1 and c at 2, all on longitude 0.
 */
const marks = ['a', 'b', 'c'].map((id, lat) => ({ id, name: id.toUpperCase(), lat, lon: 0 }));
const synced = { createdAt: 1, updatedAt: 1, deletedAt: null, rev: 1, deviceId: '', syncedRev: 1 };
/**
 * No mark has the id `elsewhere`, so the plan has three legs and leg 0 leads to a, although a is
 * the second entry here.
 */
const ROUTE: RouteRecord = {
  ...{ ...synced, id: 'run', name: 'Run', waypointIds: ['elsewhere', 'a', 'b', 'c'] },
};

let root: Root;
let navigator: Navigator;
let follow: RouteFollow;

/**
 * Hands the hook's newest result to the tests, so they must read `follow` again after each `act`.
 */
function Chart({ routes }: { routes: RouteRecord[] }) {
  follow = useFollowRoute({ routes, marks });
  return null;
}
const show = (routes: RouteRecord[]) =>
  act(() =>
    root.render(
      <NavigatorProvider value={navigator}>
        <Chart routes={routes} />
      </NavigatorProvider>,
    ),
  );

// `show` comes last because it renders into the new root with the new navigator.
beforeEach(() => {
  const { position } = trialPosition(fixedReading({ at: Date.now() }));
  navigator = new Navigator({ position, isHidden: () => false });
  root = createRoot(document.createElement('div'));
  show([ROUTE]);
});
afterEach(() => act(() => root.unmount()));

/**
 * Carries the answer out of the `act` callback, so that the state updates it caused are applied
 * before the test goes on.
 */
function answerOf(ask: () => boolean | undefined): boolean | undefined {
  let answer: boolean | undefined;
  act(() => {
    answer = ask();
  });
  return answer;
}
/**
 * Puts the navigator's leg beside the follower's index, since the leg can outlast the follower.
 */
const state = () => {
  const leg = navigator.leg.get();
  return [leg?.name, leg?.originName, follow.follower?.legIndex ?? null];
};

it('leads from mark to mark when asked, over the marks that are here', () => {
  act(() => follow.start('run'));
  expect([...state(), follow.follower?.legCount]).toEqual(['A', null, 0, 3]);
  act(() => follow.follower?.next());
  expect(state()).toEqual(['B', 'A', 1]);
  act(() => follow.follower?.previous());
  expect(state()).toEqual(['A', null, 0]);
  act(() => follow.follower?.previous());
  expect(answerOf(() => follow.follower?.jump(99))).toBe(true);
  // Asking for leg 99 was cut to the last index, 2. The next step asks for 3, which is cut to 2 as
  // well, so no new leg starts and the very same object must remain.
  const last = navigator.leg.get();
  expect(state()).toEqual(['C', 'B', 2]);
  act(() => follow.follower?.next());
  expect(navigator.leg.get()).toBe(last);
});

// Going to c while the route's target is a ends the following. With the route list empty the plan
// is null, which ends it too, but the navigator is not stopped and still leads to A.
it('ends when the boat goes elsewhere, or the route is gone; the leg goes on', () => {
  act(() => follow.start('run'));
  act(() => navigator.goToMark(marks[2]!));
  expect(state()).toEqual(['C', null, null]);
  act(() => follow.start('run'));
  show([]);
  expect(state()).toEqual(['A', null, null]);
});

// The boat goes to b, which is leg 1, so leg 0 is refused. Adopting does not send the boat again,
// hence the origin stays null.
it('takes up a route only at the mark that the boat goes to', () => {
  act(() => navigator.goToMark(marks[1]!));
  const adopt = (legIndex: number) =>
    answerOf(() => navigator.places.get().adopt?.({ routeId: 'run', legIndex }));
  expect(adopt(0)).toBe(false);
  expect(adopt(1)).toBe(true);
  expect(state()).toEqual(['B', null, 1]);
});
