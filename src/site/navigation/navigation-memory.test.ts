/*
 * Runs NavigationMemory with a real Navigator and a stubbed bridge, to check what comes back after
 * a failed page, an ordinary reload or a visit to another page. openPage builds one chart, and
 * handing the same PageLoad to a second call plays a chart opened later in the same page. The kept
 * state arrives through a promise, so tests wait for keepNavigation or isSettled before they look.
 * The last tests feed records straight to readKeptNavigation.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { buildMobMark, type MobMark } from '../../instruments/position-fix/live-bearing.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { formatMobMark } from '../man-overboard/mob-mark.ts';
import type { FollowState } from '../own-ship/follow/boat-follower.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { keptNavigation, readKeptNavigation } from './kept-navigation.ts';
import { legToMark, legToPoint, type NavigationLeg } from './leg.ts';
import { NavigationMemory, type PageLoad } from './navigation-memory.ts';
import { Navigator } from './navigator.ts';
import { trialPlaces } from './saved-places.fixture.ts';

const NOW = 1_790_000_000_000;
const HERE = { latitude: 50, longitude: -1 };
const BUOY = { id: 'buoy', name: 'Fairway Buoy', lat: 50.1, lon: -1 };
/**
 * legToMark returns null only for a target that isn't a valid position, so the assertion holds for
 * BUOY.
 */
const LEG = legToMark(BUOY, { now: NOW, fix: HERE })!;
/**
 * legIndex counts from 0, so 3 is 'buoy', the last waypoint of ROUND and the mark that LEG leads
 * to.
 */
const ROUTE = { routeId: 'round', legIndex: 3 };
const OTHERS = ['a', 'b', 'c'].map((id) => ({ ...BUOY, id }));
const ROUND = { id: 'round', name: 'Round', waypointIds: ['a', 'b', 'c', 'buoy'] };

/** A page that was loaded just now, and the core process that has kept something for it. */
function openPage(
  kept: unknown,
  page: PageLoad = { kept: null, isTaken: false },
  shown: MobMark | null = null,
  { userId = 'me', now = NOW } = {},
) {
  const mob = createValueStore(shown);
  // Starts with the position not running, so that following has to wait until run() is called.
  const { position, set } = trialPosition(fixedReading({ ...HERE, at: NOW }, { running: false }));
  const places = trialPlaces();
  // The navigator's clock stands still at NOW, while the memory gets its own, which lets a test
  // age what was left behind without touching the leg.
  const navigator = new Navigator({ position, places, isHidden: () => false, now: () => NOW });
  const { get: getState, set: setState, subscribe } = createValueStore<FollowState>('off');
  // Any state but 'off' goes back to 'off', so one toggle too many would show up as following
  // switched off.
  const toggle = vi.fn(() => setState(getState() === 'off' ? 'pending' : 'off'));
  const follower = { getState, subscribe, toggle };
  const bridge = { keepNavigation: vi.fn(), resumeNavigation: vi.fn(async () => kept) };
  const memory = new NavigationMemory({
    ...{ bridge, navigator, position, follower, mob, page, userId },
    now: () => now,
  });
  const end = memory.start();
  const run = () => set(fixedReading({ ...HERE, at: NOW }));
  return { navigator, places, follower, mob, bridge, memory, page, run, end };
}

let opened: ReturnType<typeof openPage>;
/**
 * The first keepNavigation call comes only after the kept state has been taken up, so a test that
 * awaits this starts from there.
 */
const open = async (kept: unknown) => {
  opened = openPage(kept);
  await vi.waitFor(() => expect(opened.bridge.keepNavigation).toHaveBeenCalled());
};

describe('a page that the application has put in the place of a failed one', () => {
  // The round trip through JSON leaves plain data, as a record from another process would be.
  beforeEach(() => open(JSON.parse(JSON.stringify(keptNavigation(true, LEG, ROUTE)))));

  it('has the same leg with the same line, and stays with the boat again', () => {
    expect(opened.navigator.leg.get()).toEqual(LEG);
    const { follower, run } = opened;
    // The wish to follow is remembered, but nothing is toggled while the position isn't running.
    expect(follower.getState()).toBe('off');
    run();
    expect(follower.getState()).toBe('pending');
    // The wish was used up by the first toggle, so switching off by hand is not undone by the
    // update that follows.
    follower.toggle();
    expect(follower.getState()).toBe('off');
  });

  it('takes up the route when it can be read', () => {
    const { navigator, places, memory, bridge } = opened;
    expect([places.want.mock.calls.length > 0, memory.isSettled.get()]).toEqual([true, false]);
    // A route still waiting for its waypoints is kept as well, so a second failure in the meantime
    // wouldn't lose it.
    expect(bridge.keepNavigation.mock.lastCall?.[0]).toMatchObject({ route: ROUTE });
    // Marks alone aren't enough: the route is adopted once both lists have been read.
    places.marks.set([BUOY, ...OTHERS]);
    expect(memory.isSettled.get()).toBe(false);
    places.routes.set([ROUND]);
    expect(navigator.route.follower.get()).toMatchObject(ROUTE);
    expect(memory.isSettled.get()).toBe(true);
  });

  it('forgets the route when the user has gone elsewhere meanwhile', () => {
    const { navigator, places } = opened;
    // The clock stands still, so both legs have the same startedAt. Their keys differ only in the
    // first part, 'buoy' against 'point'.
    navigator.goToPoint(HERE);
    places.marks.set([BUOY, ...OTHERS]);
    places.routes.set([ROUND]);
    expect(navigator.route.follower.get()).toBeNull();
  });

  it('takes it back once, whoever asks again', async () => {
    // Shares the page whose kept state is already marked as taken, so this second chart gets
    // nothing back.
    const again = openPage(null, opened.page);
    await vi.waitFor(() => expect(again.memory.isSettled.get()).toBe(true));
    expect(again.navigator.leg.get()).toBeNull();
  });
});

it('leads to the latest place where somebody went over board, whatever the browser has kept', async () => {
  const at = (droppedAt: number): MobMark => ({ kind: 'timed', droppedAt, reason: 'not-located' });
  // Has the same drop time as at(2) but also a place, so the last row checks that the kept mark
  // wins a tie.
  const anew = buildMobMark(2, { ...HERE, accuracyM: 5, at: 30 }, 'ordinary');
  const kept = (mark: MobMark) => keptNavigation(false, null, null, formatMobMark(mark));
  const rows = [
    { shown: null, kept: at(2), right: at(2) },
    { shown: at(1), kept: at(2), right: at(2) },
    { shown: at(3), kept: at(2), right: at(3) },
    // Made anew right before the kill.
    { shown: at(2), kept: anew, right: anew },
  ];
  for (const row of rows) {
    const { mob, bridge } = openPage(kept(row.kept), undefined, row.shown);
    await vi.waitFor(() => expect(bridge.keepNavigation).toHaveBeenCalled());
    expect(mob.get()).toEqual(row.right);
    mob.set(null);
    // Clearing the mark has to reach the bridge too, or it would come back after the next failure.
    expect(bridge.keepNavigation.mock.lastCall?.[0]).toMatchObject({ mob: null });
  }
});

it('keeps what changes, and nothing comes back after an ordinary reload', async () => {
  await open(null);
  const { navigator, bridge } = opened;
  expect(bridge.keepNavigation.mock.calls).toEqual([
    [{ v: 1, following: false, leg: null, route: null, mob: null }],
  ]);
  opened.run();
  // The update runs again, but the record reads the same as the last one sent, so it isn't sent
  // twice.
  expect(bridge.keepNavigation).toHaveBeenCalledTimes(1);
  navigator.goToMark(BUOY);
  expect(bridge.keepNavigation.mock.lastCall?.[0]).toMatchObject({ leg: { markId: 'buoy' } });
});

it('goes on when the user is back from another page within half an hour', async () => {
  const backAfter = async (minutes: number, userId = 'me') => {
    await open(null);
    const { navigator, page, end } = opened;
    navigator.goToPoint(HERE);
    const leg = navigator.leg.get();
    // Has to come before stop(): it records the leg as left and ends the subscriptions, so the
    // stop that follows can't overwrite it with nothing.
    end();
    // The chart's features end after it.
    navigator.stop();
    const now = NOW + minutes * 60_000;
    const back = openPage(null, page, null, { userId, now });
    await vi.waitFor(() => expect(back.memory.isSettled.get()).toBe(true));
    // Compares identity, because within one page the leg is handed over as the same object and
    // never goes through JSON.
    return back.navigator.leg.get() === leg;
  };
  // The limit is 30 minutes, so 29 passes and 31 doesn't. A clock that was set back and another
  // user are refused as well.
  expect(await backAfter(29)).toBe(true);
  expect(await backAfter(31)).toBe(false);
  expect(await backAfter(-5)).toBe(false);
  expect(await backAfter(1, 'somebody else')).toBe(false);
});

const POINT = legToPoint(HERE, { now: NOW, fix: HERE }, 'Anchorage')!;
/** Of a route that a phone has sent. */
const AFTER_POINT = legToPoint(
  HERE,
  { now: NOW, fix: HERE, from: { name: '', latitude: 50.2, longitude: -1 } },
  'Bend',
)!;

// A bad name of the wrong type only falls back to POINT, whereas a broken position or origin, or a
// name of 501 characters, costs the whole leg. The last row contradicts itself: it claims a line
// from a mark but has no origin.
it.each<{ name: string; leg: unknown; read: NavigationLeg | null }>([
  { name: 'a point', leg: POINT, read: POINT },
  { name: 'a point without a name', leg: { ...POINT, name: 7 }, read: { ...POINT, name: 'POINT' } },
  { name: 'no latitude', leg: { ...LEG, latitude: '50' }, read: null },
  { name: 'half an origin', leg: { ...LEG, origin: { latitude: 50 } }, read: null },
  { name: 'no word of an origin', leg: { ...LEG, origin: undefined }, read: null },
  { name: 'an endless name', leg: { ...LEG, name: 'x'.repeat(501) }, read: null },
  { name: 'the point before it', leg: AFTER_POINT, read: AFTER_POINT },
  { name: 'no line from the mark before it', leg: { ...AFTER_POINT, origin: null }, read: null },
])('reads a leg with $name', ({ leg, read }) => {
  // ROUTE is passed each time and read as null, since none of these rows yields a leg to a saved
  // mark.
  const kept = readKeptNavigation({ v: 1, following: true, leg, route: ROUTE });
  expect(kept).toEqual({ v: 1, following: true, leg: read, route: null, mob: null });
});

it('reads nothing of another version', () => {
  expect(readKeptNavigation({ v: 2, following: true, leg: LEG, route: null })).toBeNull();
});
