import { beforeEach, expect, it, vi } from 'vitest';
import { HostCourse } from '../../../desktop/src/host-mode/commands/hub-course.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { CourseChannel } from './course-channel.ts';
import { Navigator } from './navigator.ts';
import { courseName } from './published-course.ts';
import { trialPlaces } from './saved-places.fixture.ts';

const NOW = 1_790_000_000_000;
const POINTS = ['Pier', 'Buoy', 'Island'].map((name, index) => ({
  name,
  latitude: 50 + index,
  longitude: -1,
}));
const ROUTE = { name: 'Round', points: POINTS };

/** Stands in for the application's end of the channel. */
let host: { said: unknown[]; order(command: object, id?: string): void };
let now: number;
let navigator: Navigator;
let places: ReturnType<typeof trialPlaces>;
let isSettled: ReturnType<typeof createValueStore<boolean>>;

beforeEach(async () => {
  const said: unknown[] = [];
  let listener: (order: unknown) => void = () => {};
  const bridge = {
    publish: (course: unknown) => said.push(course),
    answer: (id: string, { ok }: { ok: boolean }) => said.push(`${id} ${ok}`),
    onCommand: (listen: (order: unknown) => void) => {
      listener = listen;
      return () => {};
    },
    resume: async () => ({ status: 'ok' as const, value: null }),
  };
  host = { said, order: (command, id = 'c1') => listener({ id, command }) };
  const { position } = trialPosition(fixedReading({ latitude: 49, longitude: -1, at: NOW }));
  places = trialPlaces();
  now = NOW;
  navigator = new Navigator({ position, places, isHidden: () => false, now: () => now });
  navigator.start();
  isSettled = createValueStore(false);
  new CourseChannel({ bridge, navigator, isSettled }).start();
  await Promise.resolve();
  isSettled.set(true);
  await vi.waitFor(() => expect(said).toEqual([{ v: 1, kind: 'none' }]));
  said.length = 0;
});

it('goes where a device asks, and shows the new course before it answers', () => {
  host.order({ kind: 'goto', latitude: 50, longitude: -1, name: null });
  expect(host.said).toEqual([
    {
      v: 1,
      kind: 'goto',
      key: `point@${NOW}`,
      legStartedAt: NOW,
      route: null,
      pointIndex: null,
      reverse: false,
      pushedId: null,
      next: { name: 'POINT', latitude: 50, longitude: -1 },
      previous: { kind: 'fix', latitude: 49, longitude: -1 },
    },
    'c1 true',
  ]);
  host.order({ kind: 'stop' }, 'c2');
  expect(host.said.slice(2)).toEqual([{ v: 1, kind: 'none' }, 'c2 true']);
});

it('leads along a route that a device has sent', () => {
  const next = () => navigator.leg.get()?.name;
  host.order({ kind: 'follow', pushedId: 'r7', route: ROUTE, pointIndex: 0, reverse: true });
  expect([next(), navigator.leg.get()?.originKind]).toEqual(['Island', 'fix']);
  expect(host.said[0]).toMatchObject({ kind: 'route', key: 'pushed:r7', pointIndex: 0 });
  host.order({ kind: 'step', delta: 1 });
  expect([next(), navigator.leg.get()?.originName]).toEqual(['Buoy', 'Island']);
  host.order({ kind: 'step', delta: -1 });
  expect([next(), navigator.leg.get()?.originKind]).toEqual(['Island', 'fix']);
  host.order({ kind: 'jump', pointIndex: 99 });
  expect(next()).toBe('Pier');
  const leg = navigator.leg.get();
  host.order({ kind: 'step', delta: 1 }, 'c9');
  expect([navigator.leg.get() === leg, host.said.at(-1)]).toEqual([true, 'c9 true']);

  // A leg that the user begins on the chart leaves the route.
  navigator.goToPoint({ latitude: 40, longitude: 0 });
  host.order({ kind: 'step', delta: 1 }, 'c10');
  expect(host.said.at(-1)).toBe('c10 false');
});

it('passes no point by when a phone presses twice before the chart has answered', () => {
  host.order({ kind: 'follow', pushedId: 'r7', route: ROUTE, pointIndex: 0, reverse: false });
  const course = new HostCourse();
  course.publish(host.said[0]);
  const orders: object[] = [];
  course.attach(({ command }) => void orders.push(command));
  for (const delta of [1, 1] as const) void course.command({ kind: 'step', delta });
  course.attach(null);
  for (const order of orders) {
    now += 1000;
    host.order(order);
  }
  expect([orders.length, navigator.leg.get()?.name]).toEqual([2, 'Buoy']);
});

it('tells of a route that the chart follows, and steps along it', () => {
  const marks = POINTS.map(({ name, latitude: lat, longitude: lon }) => ({
    id: name,
    name,
    lat,
    lon,
  }));
  places.marks.set(marks);
  places.routes.set([{ id: 'own', name: 'Round', waypointIds: ['Pier', 'Buoy', 'Island'] }]);
  navigator.route.start('own');
  host.order({ kind: 'step', delta: 1 });
  expect(host.said.at(-2)).toMatchObject({
    kind: 'route',
    key: 'route:own',
    pointIndex: 1,
    route: ROUTE,
    previous: { kind: 'mark', name: 'Pier' },
  });
  host.order({ kind: 'step', delta: -1 });
  expect(navigator.leg.get()?.name).toBe('Pier');
  host.order({ kind: 'jump', pointIndex: 2 }, 'c2');
  expect([navigator.leg.get()?.name, host.said.at(-1)]).toEqual(['Island', 'c2 true']);
});

it.each([
  [{ kind: 'goto', latitude: 50, longitude: -1 }, 'c1'],
  [{ kind: 'goto', latitude: 95, longitude: -1, name: null }, 'c1'],
  [{ kind: 'step', delta: 2 }, 'c1'],
  [{ kind: 'follow', pushedId: 'r7', route: ROUTE, pointIndex: 3, reverse: false }, 'c1'],
  [{ kind: 'follow', pushedId: '7', route: ROUTE, pointIndex: 0, reverse: false }, 'c1'],
  [{ kind: 'anchor' }, 'c1'],
  [{ kind: 'stop' }, 'c'.repeat(33)],
])('does not obey %j from %s', (command, id) => {
  host.order(command, id);
  expect([host.said, navigator.leg.get()]).toEqual([[], null]);
});

it('cuts long names between characters', () => {
  expect(courseName(`${'x'.repeat(63)}⛵️`)).toHaveLength(64);
  expect(courseName(`${'x'.repeat(63)}🚤`)).toHaveLength(63);
});
