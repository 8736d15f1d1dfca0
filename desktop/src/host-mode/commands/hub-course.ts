import * as v from 'valibot';
import { Listeners } from '../../../../src/lib/listeners.ts';
import { isSameData } from '../../../../src/lib/same-data.ts';
import { finite, place, readerOf, record } from '../../../../src/lib/schema.ts';
import { membersOf } from '../../../../src/lib/unknown-values.ts';
import type { NamedPlace } from '../../../../src/site/navigation/leg.ts';
import {
  courseName,
  type PublishedCourse,
  publishedCourse,
} from '../../../../src/site/navigation/published-course.ts';
import type { CourseRoute } from '../../../../src/site/navigation/pushed-route.ts';
import { isoSeconds } from '../iso-time.ts';
import { ChartCommands, type CommandOutcome, type CommandSender } from './chart-commands.ts';
import { asPushedRoute, routeResource } from './route-resource.ts';

export const COURSE_PATH = '/signalk/v2/api/vessels/self/navigation/course';
export const ROUTES_PATH = '/signalk/v2/api/resources/routes';

export type CourseWrite =
  | 'destination'
  | 'activeRoute'
  | 'activeRoute/nextPoint'
  | 'activeRoute/pointIndex'
  | 'push-route'
  | 'stop';

/** What the chart is asked to do. */
export type CourseCommand =
  | { kind: 'stop' }
  | { kind: 'goto'; latitude: number; longitude: number; name: string | null }
  | {
      kind: 'follow';
      pushedId: string;
      route: CourseRoute;
      pointIndex: number;
      reverse: boolean;
    }
  /** `leg` is the start of the leg that it is meant for. */
  | { kind: 'step'; delta: 1 | -1; leg?: number }
  | { kind: 'jump'; pointIndex: number };

type Course = Exclude<PublishedCourse, { kind: 'none' }>;
export const asPublishedCourse = readerOf(publishedCourse);

interface RouteWithId {
  id: string;
  route: CourseRoute;
}

const NO_COURSE = {
  startTime: null,
  targetArrivalTime: null,
  arrivalCircle: 0,
  activeRoute: null,
  nextPoint: null,
  previousPoint: null,
} as const;

/** The boat's course, in the words of Signal K. */
export type CourseInfo = ReturnType<HostCourse['info']>;

/** Serves the course that the chart steers, and asks the chart for changes. It never steers itself. */
export class HostCourse {
  readonly #commands = new ChartCommands<CourseCommand>('c');
  readonly #listeners = new Listeners();
  #course: Course | null = null;
  #rev = 0;
  #startedAt: number | null = null;
  #isRestoring = true;
  /** Under which the followed route is served. */
  #routeId: string | null = null;
  #routeCount = 0;
  #pushed: RouteWithId | null = null;

  /** Takes the course from the chart page; false when it can't be read. */
  publish(raw: unknown): boolean {
    const published = asPublishedCourse(raw);
    if (!published) return false;
    const wasRestoring = this.#isRestoring;
    this.#isRestoring = false;
    const course = published.kind === 'none' ? null : published;
    const isNew = !isSameData(course, this.#course);
    if (isNew) this.#take(course);
    if (isNew || wasRestoring) this.#changed();
    return true;
  }

  /** Nothing can be steered until the page has said where it stands. */
  pageReloading(): void {
    if (this.#isRestoring) return;
    this.#isRestoring = true;
    this.#changed();
  }

  restoring(): boolean {
    return this.#isRestoring;
  }

  rev(): string {
    return String(this.#rev);
  }

  /** What the chart page needs to go on after it was loaded anew. */
  pushedFollow() {
    const { key, pushedId, route, pointIndex, reverse } = this.#course ?? {};
    return pushedId ? { key, pushedId, route, pointIndex, reverse } : null;
  }

  info() {
    const course = this.#course;
    if (!course) return NO_COURSE;
    const { route, pointIndex, reverse, next, previous } = course;
    return {
      ...NO_COURSE,
      startTime: isoSeconds(this.#startedAt),
      activeRoute: route && {
        href: hrefOf(this.#routeId ?? ''),
        name: route.name,
        pointIndex,
        pointTotal: route.points.length,
        reverse,
      },
      nextPoint: pointOf(route ? 'RoutePoint' : 'Location', next),
      previousPoint:
        previous &&
        (previous.kind === 'fix'
          ? pointOf('VesselPosition', { ...previous, name: '' })
          : pointOf('RoutePoint', previous)),
    };
  }

  /** The followed route as phones get it; null for any other id. */
  route(id: string): ReturnType<typeof routeResource> | null {
    const route = id === this.#routeId ? this.#course?.route : null;
    return route ? routeResource(route) : null;
  }

  pushRoute(body: unknown): { id: string; href: string } | null {
    const route = asPushedRoute(body);
    if (!route) return null;
    const id = this.#newRouteId();
    this.#pushed = { id, route };
    return { id, href: hrefOf(id) };
  }

  routeFor(href: string): RouteWithId | null {
    const [, id] = /(?:^|\/)resources\/routes\/([^/]+)$/.exec(href) ?? [];
    if (id === undefined) return null;
    if (this.#pushed?.id === id) return this.#pushed;
    const route = id === this.#routeId ? this.#course?.route : null;
    return route ? { id, route } : null;
  }

  activeRoute(): { pointIndex: number; pointTotal: number } | null {
    const { route, pointIndex } = this.#course ?? {};
    return route ? { pointIndex: pointIndex ?? 0, pointTotal: route.points.length } : null;
  }

  command(command: CourseCommand): Promise<CommandOutcome> {
    const leg = this.#course?.legStartedAt;
    const order = command.kind === 'step' ? { ...command, leg } : command;
    const outcome = this.#commands.send(order, this.#isRestoring);
    if (command.kind === 'stop') this.#pushed = null;
    return outcome;
  }

  answer(id: unknown, reply: unknown): void {
    this.#commands.answer(id, reply);
  }

  attach(sender: CommandSender<CourseCommand> | null): void {
    this.#commands.attach(sender);
  }

  readonly onChange = this.#listeners.add;

  /** A route keeps its start and its id through all of its legs. */
  #take(course: Course | null): void {
    this.#rev += 1;
    if (course?.key !== this.#course?.key) {
      const isRoute = course?.kind === 'route';
      this.#startedAt = isRoute ? Date.now() : (course?.legStartedAt ?? null);
      this.#routeId = isRoute ? (course.pushedId ?? this.#newRouteId()) : null;
    }
    this.#course = course;
    if (!course) this.#pushed = null;
  }

  #newRouteId(): string {
    this.#routeCount += 1;
    return `r${this.#routeCount}`;
  }

  #changed(): void {
    this.#listeners.tell();
  }
}

const hrefOf = (id: string): string => `/resources/routes/${id}`;

const pointOf = (type: string, { name, latitude, longitude }: NamedPlace) => ({
  type,
  position: { latitude, longitude },
  ...(name !== '' && { name }),
});

/** Null for a change that can't be made now. */
export function courseCommand(
  write: Exclude<CourseWrite, 'push-route'>,
  body: unknown,
  course: Pick<HostCourse, 'routeFor' | 'activeRoute'>,
): CourseCommand | null {
  if (write === 'stop') return { kind: 'stop' };
  if (write === 'destination') return asGoto(body);
  if (write === 'activeRoute') return asFollow(body, course);
  const active = course.activeRoute();
  if (!active) return null;
  const clamp = (index: number) => clampIndex(index, active.pointTotal);
  const { value } = membersOf(body);
  if (write === 'activeRoute/pointIndex') {
    return Number.isInteger(value) ? { kind: 'jump', pointIndex: clamp(Number(value)) } : null;
  }
  const move = Number.isInteger(value) && value !== 0 ? Number(value) : 1;
  return move === 1 || move === -1
    ? { kind: 'step', delta: move }
    : { kind: 'jump', pointIndex: clamp(active.pointIndex + move) };
}

const readGoto = readerOf(
  record({ position: record(place), name: v.optional(v.nullable(v.string()), null) }),
);

function asGoto(body: unknown): CourseCommand | null {
  const { position, name } = readGoto(body) ?? {};
  if (!position) return null;
  return { kind: 'goto', ...position, name: name == null ? null : courseName(name) };
}

const readFollow = readerOf(
  record({
    href: v.string(),
    pointIndex: v.optional(v.pipe(finite, v.integer()), 0),
    reverse: v.optional(v.boolean(), false),
  }),
);

function asFollow(body: unknown, course: Pick<HostCourse, 'routeFor'>): CourseCommand | null {
  const wish = readFollow(body);
  const found = wish && course.routeFor(wish.href);
  if (!found) return null;
  const { id: pushedId, route } = found;
  const pointIndex = clampIndex(wish.pointIndex, route.points.length);
  return { kind: 'follow', pushedId, route, pointIndex, reverse: wish.reverse };
}

const clampIndex = (index: number, total: number): number =>
  Math.max(0, Math.min(index, total - 1));
