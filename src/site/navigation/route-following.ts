import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import type { NamedPlace, NavigationLeg, SavedMark } from './leg.ts';
import { markLookup, type PlanMark, planRoute, type RoutePlan } from './route-plan.ts';
import type { SavedPlaces } from './saved-places.ts';

/** The route that is followed, and the ways along it. */
export interface RouteFollower {
  routeId: string;
  routeName: string;
  legIndex: number;
  legCount: number;
  next(): void;
  previous(): void;
  /** Begins the leg with this index; false when it can't begin. */
  jump(index: number): boolean;
}

/** The part of navigation that sends the boat to a mark. */
export interface Helm {
  leg: ReadStore<NavigationLeg | null>;
  goToMark(mark: SavedMark, from?: NamedPlace): void;
  stop(): void;
}

interface Followed {
  routeId: string;
  /** The mark that this route has sent the boat to. */
  markId: string;
  legIndex: number;
}

/**
 * Leads along a route, one mark after the other, and only when asked. Legs count over the marks that
 * are on this device. To go elsewhere ends it.
 */
export class RouteFollowing {
  /** Null while no route is followed. */
  readonly follower = createValueStore<RouteFollower | null>(null);
  readonly #helm: Helm;
  readonly #places: SavedPlaces;
  #followed: Followed | null = null;

  constructor(helm: Helm, places: SavedPlaces) {
    this.#helm = helm;
    this.#places = places;
  }

  /** Follows changes of marks and routes until the returned function is called. */
  watch(): () => void {
    const { marks, routes } = this.#places;
    const ends = [this.#helm.leg, marks, routes].map((store) => store.subscribe(this.#settle));
    return () => {
      for (const end of ends) end();
    };
  }

  readonly start = (routeId: string): void => void this.#go(routeId, 0, false);

  readonly stop = (): void => {
    this.#followed = null;
    this.#helm.stop();
    this.#settle();
  };

  /** Takes up a route at a leg that is under way already; false when it can't be followed. */
  adopt({ routeId, legIndex }: { routeId: string; legIndex: number }): boolean {
    const markId = this.#planOf(routeId)?.marks[legIndex]?.id;
    if (!markId || this.#helm.leg.get()?.markId !== markId) return false;
    this.#followed = { routeId, markId, legIndex };
    this.#settle();
    return true;
  }

  #go(routeId: string, legIndex: number, isMeasuredFromMark: boolean): boolean {
    const marks = this.#planOf(routeId)?.marks ?? [];
    const mark = marks[legIndex];
    if (!mark) return false;
    const { id, name, latitude: lat, longitude: lon } = mark;
    // Known before the leg begins, which would else seem to lead elsewhere.
    this.#followed = { routeId, markId: id, legIndex };
    const from = isMeasuredFromMark ? marks[legIndex - 1] : undefined;
    this.#helm.goToMark({ id, name, lat, lon }, from);
    this.#settle();
    return true;
  }

  readonly #settle = (): void => {
    const isUnderWay = this.#followed?.markId === this.#helm.leg.get()?.markId;
    const plan = this.#followed && isUnderWay ? this.#planOf(this.#followed.routeId) : null;
    const legIndex = this.#followed && plan ? placeInRoute(plan.marks, this.#followed) : null;
    if (!this.#followed || !plan || legIndex === null) {
      this.#followed = null;
      this.follower.set(null);
      return;
    }
    this.#followed.legIndex = legIndex;
    const shown = this.follower.get();
    const { routeId, name: routeName } = plan;
    const facts = { routeId, routeName, legIndex, legCount: plan.marks.length };
    const names = Object.keys(facts) as (keyof typeof facts)[];
    if (shown && names.every((name) => shown[name] === facts[name])) return;
    this.follower.set({ ...facts, ...this.#stepsFrom(facts) });
  };

  #stepsFrom({ routeId, legIndex, legCount }: Omit<RouteFollower, 'next' | 'previous' | 'jump'>) {
    const jump = (wanted: number, isMeasuredFromMark: boolean): boolean => {
      const index = Math.max(0, Math.min(wanted, legCount - 1));
      return index === legIndex || this.#go(routeId, index, isMeasuredFromMark);
    };
    return {
      next: () => void jump(legIndex + 1, true),
      // Going back is measured from where the boat is.
      previous: () => void jump(legIndex - 1, false),
      jump: (index: number) => jump(index, true),
    };
  }

  /** Null for a route that can't be followed. */
  #planOf(routeId: string): RoutePlan | null {
    const route = this.#places.routes.get()?.find(({ id }) => id === routeId);
    const marks = this.#places.marks.get();
    return route && marks ? planRoute(route, markLookup(marks)) : null;
  }
}

/**
 * Marks before it may have come or gone, and a route may pass a mark more than once: the one nearest to
 * its old place is meant. Null when the route no longer leads there.
 */
function placeInRoute(marks: readonly PlanMark[], { markId, legIndex }: Followed): number | null {
  let nearest: number | null = null;
  for (const [index, { id }] of marks.entries()) {
    if (id !== markId) continue;
    if (nearest === null || Math.abs(index - legIndex) < Math.abs(nearest - legIndex))
      nearest = index;
  }
  return nearest;
}
