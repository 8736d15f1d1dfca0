import { afterEach, expect, it, vi } from 'vitest';
import type { ChartCommand } from './chart-commands.ts';
import { type CourseCommand, courseCommand, HostCourse } from './hub-course.ts';

const points = [1, 2, 3].map((n) => ({ name: `P${n}`, latitude: n, longitude: n }));
const ROUTE = {
  v: 1,
  kind: 'route',
  key: 'route:a',
  legStartedAt: 5000,
  route: { name: 'Home', points },
  pointIndex: 0,
  next: points[0],
  previous: null,
};
afterEach(() => void vi.useRealTimers());

const pushed = (coordinates: unknown, coordinatesMeta?: unknown) => ({
  name: 'x'.repeat(70),
  feature: {
    type: 'Feature',
    geometry: { type: 'LineString', coordinates },
    properties: { coordinatesMeta },
  },
});

it('counts changes of the course, and keeps a route its id and start through all legs', () => {
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 1) });
  const course = new HostCourse();
  const changed = vi.fn();
  course.onChange(changed);
  expect(course.publish({ v: 2, kind: 'none' })).toBe(false);
  expect(course.publish({ v: 1, kind: 'none', key: 5 })).toBe(true);
  expect([course.rev(), changed.mock.calls.length]).toEqual(['0', 1]);
  course.publish(ROUTE);
  vi.setSystemTime(Date.UTC(2027, 0, 2));
  course.publish({
    ...ROUTE,
    pointIndex: 1,
    next: points[1],
    previous: { kind: 'mark', ...points[0] },
  });
  course.publish({
    ...ROUTE,
    pointIndex: 1,
    next: points[1],
    previous: { kind: 'mark', ...points[0] },
  });
  expect(course.rev()).toBe('2');
  expect(course.info()).toMatchObject({
    startTime: '2027-01-01T00:00:00Z',
    activeRoute: { href: '/resources/routes/r1', pointIndex: 1, pointTotal: 3 },
    nextPoint: { type: 'RoutePoint', name: 'P2' },
    previousPoint: { type: 'RoutePoint', name: 'P1' },
  });
  const wrong = [{ pointIndex: 3 }, { previous: undefined }, { kind: 'goto' }, { pushedId: 'R1' }];
  for (const change of wrong) expect(course.publish({ ...ROUTE, ...change })).toBe(false);
  course.publish({ ...ROUTE, key: 'route:b' });
  expect(course.info().activeRoute?.href).toBe('/resources/routes/r2');
});

it('takes a pushed route, and turns each write into one wish to the chart', () => {
  const course = new HostCourse();
  const meta = [{ name: '' }];
  const { id, href } = course.pushRoute(
    pushed(
      [
        [1, 2, 9],
        [3, 4],
      ],
      meta,
    ),
  )!;
  expect(course.routeFor(href)?.route).toMatchObject({
    name: 'x'.repeat(64),
    points: [{ name: '', latitude: 2 }, { name: 'WP2' }],
  });
  const refused = [[], Array(101).fill([1, 2]), [[181, 0]], [['1', 2]]];
  for (const coordinates of refused) expect(course.pushRoute(pushed(coordinates))).toBe(null);
  expect(course.pushRoute(pushed([[1, 2]], [{ name: 5 }]))).toBe(null);

  const command = (write: Parameters<typeof courseCommand>[0], body: unknown) =>
    courseCommand(write, body, course);
  expect(command('activeRoute/nextPoint', {})).toBe(null);
  expect(command('activeRoute', { href, pointIndex: -1 })).toMatchObject({
    kind: 'follow',
    pushedId: id,
    pointIndex: 0,
    reverse: false,
  });
  expect(command('activeRoute', { href, reverse: 'true' })).toBe(null);
  expect(command('destination', { position: { latitude: 91, longitude: 0 } })).toBe(null);
  course.publish(ROUTE);
  expect(command('activeRoute/nextPoint', { value: 2.5 })).toEqual({ kind: 'step', delta: 1 });
  expect(command('activeRoute/nextPoint', { value: 7 })).toEqual({ kind: 'jump', pointIndex: 2 });
  expect(command('activeRoute/pointIndex', { value: -3 })).toEqual({ kind: 'jump', pointIndex: 0 });
});

it('says what became of a wish, also when the chart is silent or gone', async () => {
  vi.useFakeTimers();
  const course = new HostCourse();
  const sent: ChartCommand<CourseCommand>[] = [];
  course.attach((command) => void sent.push(command));
  expect(await course.command({ kind: 'stop' })).toBe('unavailable');
  course.publish({ v: 1, kind: 'none' });
  const outcomes = ['ok', 'no', 'silent', 'gone'].map(() => course.command({ kind: 'stop' }));
  expect(sent.map(({ id }) => id)).toEqual(['c1', 'c2', 'c3', 'c4']);
  course.answer('c2', { ok: 'yes' });
  course.answer('c1', { ok: true });
  await vi.advanceTimersByTimeAsync(4999);
  course.attach(null);
  expect(await Promise.all(outcomes)).toEqual(['done', 'refused', 'unavailable', 'unavailable']);
  expect(vi.getTimerCount()).toBe(0);
});
