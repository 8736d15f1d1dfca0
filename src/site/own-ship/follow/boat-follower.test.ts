/*
 * Drives a real `BoatFollower` with value stores for the position and the user's wish, and with a
 * trial map in place of the renderer. A test sets a fix with `sail` or a view with `hold`, looks
 * at the move the follower asked for, and calls `land` to let the chart arrive. Landing fires
 * `moveend`, on which the follower may at once ask for its next move. The last table checks the
 * locate button's description by itself, without a follower.
 */
import type { EaseToOptions } from 'maplibre-gl';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { normalizeLongitude } from '../../../lib/geodesy.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import { fixedReading } from '../../position/position-reading.fixture.ts';
import type { PositionReading } from '../../position/position-reading.ts';
import { BoatFollower, type FollowedMap } from './boat-follower.ts';
import { describeLocateButton } from './locate-button.ts';

/**
 * One pixel is 0.0001 degree, so 25 px east of longitude 0 is 0.0025.
 */
const PX_PER_DEGREE = 10_000;
const WIDTH = 1000;
const HEIGHT = 800;
/**
 * The follower asks only whether `originalEvent` is there, so an empty object counts as the user's
 * hand.
 */
const BY_HAND = { originalEvent: {} };

type Listener = Parameters<FollowedMap['on']>[1];

/** A flat chart with north up. Where it is sent it arrives when it is told to land. */
class TrialMap implements FollowedMap {
  /**
   * Starts 200 px east of a boat at longitude 0, so that going to her is a real move.
   */
  center: [number, number] = [0.02, 0];
  view = { zoom: 9, bearing: 0, pitch: 0 };
  #way: { to: EaseToOptions; data: object } | null = null;
  /**
   * Holds one listener for each event; a second follower attached to the same map would replace
   * those of the first.
   */
  readonly #listeners = new Map<string, Listener>();
  /**
   * Only notes the target: `isMoving` stays true and the centre stays put until `land` or `stop`.
   */
  readonly easeTo = vi.fn((to: EaseToOptions, data: object = {}) => {
    this.#way = { to, data };
  });
  /**
   * Goes through `easeTo`, so a flight also counts as a call of that mock.
   */
  readonly flyTo = vi.fn((to: EaseToOptions) => this.easeTo(to));
  /**
   * Ends the move where the chart stands, and fires `moveend` before it returns.
   */
  readonly stop = vi.fn(() => this.#end());

  project([lon, lat]: [number, number]) {
    const [x, y] = [lon - this.center[0], this.center[1] - lat];
    return { x: WIDTH / 2 + x * PX_PER_DEGREE, y: HEIGHT / 2 + y * PX_PER_DEGREE };
  }
  getCenter = () => ({ lng: this.center[0], lat: this.center[1] });
  getZoom = () => this.view.zoom;
  getBearing = () => this.view.bearing;
  getPitch = () => this.view.pitch;
  getContainer = () => ({ clientWidth: WIDTH, clientHeight: HEIGHT });
  isMoving = () => this.#way !== null;
  on = (event: string, listener: Listener) => void this.#listeners.set(event, listener);
  off = (event: string) => void this.#listeners.delete(event);

  fire = (event: string, move = {}) => this.#listeners.get(event)?.(move);
  land(): void {
    const { center, offset, zoom, bearing, pitch } = this.#way!.to;
    const [lon, lat] = center as [number, number];
    const [right = 0] = (offset ?? []) as number[];
    // An offset to the right puts the target right of the middle, so the centre lies that far west
    // of it.
    this.center = [lon - right / PX_PER_DEGREE, lat];
    // The JSON round trip drops undefined members; otherwise a step that names no zoom would
    // overwrite the present one with undefined.
    this.view = Object.assign(this.view, JSON.parse(JSON.stringify({ zoom, bearing, pitch })));
    this.#end();
  }
  #end(): void {
    const data = this.#way?.data;
    // Cleared before the event, because a listener may start the next move from `moveend`: it has
    // to find the chart at rest, and its new move must not be wiped out.
    this.#way = null;
    this.fire('moveend', data);
  }
}

let map: TrialMap;
let position: ReturnType<typeof createValueStore<PositionReading>>;
let following: ReturnType<typeof createValueStore<boolean>>;
let follower: BoatFollower;
let trailingInset = 0;

const NORTH_UP = { bearing: 0, pitch: 0 };
const hold = (orientation: { bearing: number | null; pitch: number } = NORTH_UP, isStill = false) =>
  follower.hold({ orientation, isStill, duration: (ms) => ms });
const sail = (pixels: number, fix = {}) =>
  position.set(fixedReading({ longitude: pixels / PX_PER_DEGREE, ...fix }));

beforeEach(() => {
  trailingInset = 0;
  map = new TrialMap();
  position = createValueStore(fixedReading());
  following = createValueStore(false);
  // `coveredBy` reads the variable at each call, so a test can open a panel after this setup.
  follower = new BoatFollower({ position, following, coveredBy: () => ({ trailingInset }) });
  follower.start();
  follower.attach(map);
  hold();
});

function startFollowing(): void {
  follower.toggle();
  map.land();
  // Forgets the flight to the boat, so that the tests count only the steps that come after it.
  map.easeTo.mockClear();
}

// The zoom is raised to 12 at least but never lowered, so 14 stays.
it.each([
  [9, 12],
  [14, 14],
])('goes to the boat from zoom %d at zoom %d', (from, to) => {
  map.view.zoom = from;
  follower.toggle();
  expect(map.flyTo.mock.lastCall?.[0]).toMatchObject({ center: [0, 0], zoom: to });
  map.land();
  expect([follower.getState(), map.center]).toEqual(['following', [0, 0]]);
});

describe('while following', () => {
  beforeEach(startFollowing);

  // The edge of the circle belongs to it: 24 px off is still inside, 25 is not. At 70 the chart is
  // under way, so the fix is only marked as due; after landing at 25 the boat is 45 px off, which
  // calls for the next step.
  it('moves the chart only when the boat has left the middle', () => {
    sail(24);
    expect(map.easeTo).not.toHaveBeenCalled();
    sail(25);
    expect(map.easeTo.mock.lastCall?.[0]).toEqual({ center: [0.0025, 0], duration: 300 });
    sail(70);
    expect(map.easeTo).toHaveBeenCalledTimes(1);
    // The fix that came on the way counts when the chart has arrived.
    map.land();
    expect(map.easeTo.mock.lastCall?.[0]).toMatchObject({ center: [0.007, 0] });
  });

  it('turns with the course, in large steps on electronic paper', () => {
    map.view.bearing = 90;
    hold({ bearing: 91, pitch: 0 });
    expect(map.easeTo).not.toHaveBeenCalled();
    hold({ bearing: 92, pitch: 0 });
    expect(map.easeTo.mock.lastCall?.[0]).toMatchObject({ bearing: 92, pitch: 0 });
    map.land();
    map.easeTo.mockClear();
    hold({ bearing: 101, pitch: 0 }, true);
    // The still box reaches 250 px to either side, so 249 px is inside, and a turn from 92 to 101
    // is 9 degrees, short of the threshold of 10.
    sail(WIDTH / 4 - 1);
    expect(map.easeTo).not.toHaveBeenCalled();
    hold({ bearing: 102, pitch: 0 }, true);
    expect(map.easeTo).toHaveBeenCalledTimes(1);
  });

  it('without a course tilts the chart and leaves it turned as it is', () => {
    hold({ bearing: null, pitch: 45 });
    const [step] = map.easeTo.mock.lastCall!;
    // Tests for the key itself, since a bearing that is present but undefined would also read as
    // undefined.
    expect([step.pitch, 'bearing' in step]).toEqual([45, false]);
  });

  it('holds the boat clear of an open panel', () => {
    trailingInset = 300;
    sail(1);
    map.land();
    // A panel of 300 px leaves 700 of the 1000, and their middle is at 350.
    expect(map.project([1 / PX_PER_DEGREE, 0]).x).toBeCloseTo(350);
  });

  it('rests while there is no position, and goes on with the next one', () => {
    // Starts a step that does not land, so the stale reading has a move to stop and the boat is
    // still 40 px off when she returns.
    sail(40);
    position.set(fixedReading({}, { stale: true }));
    expect(map.stop).toHaveBeenCalledTimes(1);
    expect(follower.getState()).toBe('paused');
    sail(40);
    expect(follower.getState()).toBe('following');
    expect(map.easeTo).toHaveBeenCalledTimes(2);
  });

  // A pinch may drag without ending it, and a pitch without `originalEvent` is not the user's
  // doing.
  it.each([
    { event: 'dragstart', move: BY_HAND, ends: true },
    { event: 'dragstart', move: { originalEvent: { touches: { length: 2 } } }, ends: false },
    { event: 'rotatestart', move: BY_HAND, ends: true },
    { event: 'pitchstart', move: {}, ends: false },
  ])('$event by $move ends it: $ends', ({ event, move, ends }) => {
    map.fire(event, move);
    expect(follower.getState()).toBe(ends ? 'off' : 'following');
  });

  it.each([0, -180])(
    'at %d° ends when a zoom moves the boat away, not when it goes round her',
    (longitude) => {
      position.set(fixedReading({ longitude }));
      // At 0° the boat is already in the middle and nothing moves; at -180° the chart first has to
      // get there.
      if (map.isMoving()) map.land();
      const moveBoat = (pixels: number) => {
        map.center = [normalizeLongitude(map.center[0] - pixels / PX_PER_DEGREE), 0];
        map.fire('move', BY_HAND);
      };
      // Shifts of one gesture add up, and `moveend` discards the sum. The first 3 px are therefore
      // forgotten; the next 3 stay within the limit of 4, and 2 more make 5.
      for (const pixels of [0, 3]) moveBoat(pixels);
      map.fire('moveend', BY_HAND);
      moveBoat(3);
      expect(following.get()).toBe(true);
      moveBoat(2);
      expect(following.get()).toBe(false);
    },
  );

  it('ends with the position, or by the button', () => {
    // The next press asks for it again.
    position.set(fixedReading({}, { state: { kind: 'denied' } }));
    expect(follower.getState()).toBe('off');
    position.set(fixedReading());
    startFollowing();
    position.set(fixedReading({}, { running: false }));
    expect(follower.getState()).toBe('off');
    position.set(fixedReading());
    startFollowing();
    // Puts a step under way, which the button then has to stop.
    sail(100);
    follower.toggle();
    expect(map.stop).toHaveBeenCalled();
    expect(follower.getState()).toBe('off');
  });
});

it('waits for the first position, and for a chart', () => {
  position.set(fixedReading({}, { state: { kind: 'acquiring' }, quality: null, sample: null }));
  follower.toggle();
  expect(follower.getState()).toBe('pending');
  sail(10);
  expect(map.flyTo).toHaveBeenCalledTimes(1);
  expect(follower.getState()).toBe('following');

  // Has no map, so it stays pending although there is a fix. The shared wish is still on from the
  // first follower and is set to false first, or `toggle` would end the following instead of
  // asking for it.
  const other = new BoatFollower({ position, following, coveredBy: () => undefined });
  other.start();
  following.set(false);
  other.toggle();
  expect(other.getState()).toBe('pending');
});

// Rows without `ownSwitch` run with it on. Switched off, it changes the entry for a waiting
// position but not for one that has a fix.
it.each([
  { reading: fixedReading(), entry: 'locate' },
  { reading: fixedReading({}, { stale: true }), entry: 'locateNoFix' },
  { reading: fixedReading({}, { state: { kind: 'denied' } }), entry: 'locateStart' },
  { reading: fixedReading({}, { state: { kind: 'insecure' } }), entry: 'locateUnavailable' },
  { reading: fixedReading({}, { running: false }), entry: 'locateStart' },
  {
    reading: fixedReading({}, { state: { kind: 'waiting' } }),
    ownSwitch: 'off',
    entry: 'locateStart',
  },
  { reading: fixedReading(), ownSwitch: 'off', entry: 'locate' },
] as const)('the button is called $entry', ({ reading, entry, ...more }) => {
  expect(describeLocateButton('off', reading, more.ownSwitch ?? 'on')).toMatchObject({
    entry,
    isAvailable: entry !== 'locateUnavailable',
    turnsOn: entry === 'locateStart',
  });
});
