import type { HostNavBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { ValueStore } from '../../lib/value-store.ts';
import { type CourseCommand, parseCourseCommand } from './course-commands.ts';
import type { Navigator } from './navigator.ts';
import { buildPublishedCourse } from './published-course.ts';
import {
  isPushedLeg,
  type PushedRoute,
  parsePushedFollow,
  pushedPointsInOrder,
} from './pushed-route.ts';
import { markLookup, planRoute } from './route-plan.ts';

/** So many answers to orders are kept; devices no longer wait for older ones. */
const MOST_ANSWERS = 32;

export interface CourseChannelDeps {
  bridge: HostNavBridge;
  navigator: Navigator;
  /** Before the navigation of an earlier page is in force again, nothing true can be told. */
  isSettled: Pick<ValueStore<boolean>, 'get' | 'subscribe'>;
}

/** Shares the course with the devices that are paired with the boat, and steers by what they ask. */
export class CourseChannel {
  readonly #deps: CourseChannelDeps;
  #pushed: PushedRoute | null = null;
  #isResumed = false;
  #publishedText = '';
  #answers: { id: string; ok: boolean }[] = [];

  constructor(deps: CourseChannelDeps) {
    this.#deps = deps;
  }

  /** Publishes the course and takes orders until the returned function is called. */
  start(): () => void {
    const { bridge, navigator, isSettled } = this.#deps;
    const { leg, places, route } = navigator;
    const stores = [leg, places.marks, places.routes, route.follower, isSettled];
    const ends = stores.map((store) => store.subscribe(this.#publish));
    ends.push(bridge.onCommand((order) => this.#obey(order)));
    let isOver = false;
    const resume = (pushed: PushedRoute | null) => {
      if (isOver) return;
      this.#pushed ??= pushed;
      this.#isResumed = true;
      this.#publish();
    };
    bridge.resume().then(
      (answer) => resume(answer.status === 'ok' ? parsePushedFollow(answer.value) : null),
      () => resume(null),
    );
    return () => {
      isOver = true;
      for (const end of ends) end();
    };
  }

  #obey(order: unknown): void {
    const read = parseCourseCommand(order);
    if (!read) return;
    const ok = this.#run(read.command);
    this.#answers = [...this.#answers, { id: read.id, ok }].slice(-MOST_ANSWERS);
    this.#publish();
  }

  /** Carries out an order; false when there was nothing to do. */
  #run(command: CourseCommand): boolean {
    const { navigator } = this.#deps;
    switch (command.kind) {
      case 'goto':
        this.#pushed = null;
        navigator.goToPoint(command.point, { name: command.name ?? undefined });
        return true;
      case 'follow':
        this.#goToPushed(command.pushed, command.pushed.index > 0);
        return true;
      case 'stop':
        this.#pushed = null;
        navigator.stop();
        return true;
      default:
        return this.#move(command);
    }
  }

  /** Along the pushed route when the boat is on it, else along the one that the chart follows. */
  #move(command: Extract<CourseCommand, { kind: 'step' | 'jump' }>): boolean {
    const { navigator } = this.#deps;
    const pushed = this.#pushed;
    const leg = navigator.leg.get();
    const meant = command.kind === 'step' ? command.leg : undefined;
    // An order that comes twice, or late, must not pass a point by.
    if (meant !== undefined && meant !== leg?.startedAt) return true;
    if (isPushedLeg(leg, pushed)) {
      const wanted = command.kind === 'step' ? pushed.index + command.delta : command.pointIndex;
      const index = Math.max(0, Math.min(wanted, pushed.route.points.length - 1));
      const isFromMark = index > 0 && !(command.kind === 'step' && command.delta === -1);
      if (index !== pushed.index) this.#goToPushed({ ...pushed, index }, isFromMark);
      return true;
    }
    const follower = navigator.route.follower.get();
    if (!follower) return false;
    if (command.kind === 'jump') return follower.jump(command.pointIndex);
    if (command.delta === 1) follower.next();
    else follower.previous();
    return true;
  }

  #goToPushed(pushed: PushedRoute, isFromMark: boolean): void {
    const points = pushedPointsInOrder(pushed);
    const point = points[pushed.index]!;
    this.#pushed = pushed;
    const from = isFromMark ? points[pushed.index - 1] : undefined;
    this.#deps.navigator.goToPoint(point, { name: point.name, from });
  }

  /** Devices see the new course before they hear that their order was carried out. */
  readonly #publish = (): void => {
    const { bridge, navigator, isSettled } = this.#deps;
    if (!this.#isResumed || !isSettled.get()) return;
    const course = buildPublishedCourse(navigator.leg.get(), this.#pushed, this.#followedRoute());
    const text = JSON.stringify(course);
    try {
      if (text !== this.#publishedText) bridge.publish(course);
      this.#publishedText = text;
      for (const { id, ok } of this.#answers.splice(0)) bridge.answer(id, { ok });
    } catch {
      // What could not be published is tried again with the next change.
    }
  };

  #followedRoute() {
    const { places, route: following } = this.#deps.navigator;
    const follower = following.follower.get();
    const marks = places.marks.get();
    const route = places.routes.get()?.find(({ id }) => id === follower?.routeId);
    if (!follower || !route || !marks) return null;
    return { plan: planRoute(route, markLookup(marks)), legIndex: follower.legIndex };
  }
}
