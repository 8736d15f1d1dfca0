/*
 * Leads the boat along a saved route by sending the navigator to one mark at a time. `followed`
 * holds the route and the leg, `target` holds the mark last sent or adopted, and the plan is made
 * again from the current lists. When the navigator's mark no longer matches `target`, an effect
 * ends the following. The follower and `adopt` are also offered to the navigator's places, so that
 * other users of the navigator can step along the route or take it up again.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { SavedMark } from '../boat/navigation/leg.ts';
import type { RouteFollower, SavedPlaces } from '../boat/navigation/navigator.ts';
import { markLookup, planRoute, type RoutePlan } from '../boat/navigation/route-plan.ts';
import { useLeg, useNavigator, useOfferPlaces } from '../boat/navigation/use-navigator.ts';
import { isFollowableRoute, type RouteRecord } from './route-model.ts';

export interface RouteFollow {
  /** Null while no route is followed. */
  follower: RouteFollower | null;
  /**
   * Begins at the first mark here, measured from no earlier mark. Does nothing if the route is
   * unknown, can't be followed or has no marks here.
   */
  start(routeId: string): void;
  /**
   * Stops the navigator as well, unlike an ending that comes from another mark or a lost route.
   */
  stop(): void;
}

type Known = { routes: readonly RouteRecord[]; marks: readonly SavedMark[] };

/**
 * Leads along a route, one mark after the other, and only when asked. Legs count over the marks that
 * are on this device. To go elsewhere ends it.
 */
export function useFollowRoute({ routes, marks }: Known): RouteFollow {
  const navigator = useNavigator();
  const leg = useLeg();
  const [followed, setFollowed] = useState<{ routeId: string; legIndex: number } | null>(null);
  /** The mark that this route has sent the boat to. */
  const target = useRef<string | null>(null);
  const plan = useMemo(
    () => (followed ? planOf(followed.routeId, { routes, marks }) : null),
    [followed, routes, marks],
  );
  // Lets `acts` read the newest lists without depending on them, so `start`, `stop` and `adopt`
  // stay the same functions while the navigator does.
  const latest = useRef<Known>({ routes, marks });
  useLayoutEffect(() => {
    latest.current = { routes, marks };
  });

  const activeMarkId = leg?.markId ?? null;
  // Clears just the following and leaves the leg running, since the boat may already be on its way
  // to a mark chosen elsewhere.
  useEffect(() => {
    if (followed && (!plan || activeMarkId !== target.current)) setFollowed(null);
  }, [followed, plan, activeMarkId]);

  const acts = useMemo(() => {
    // `target` is set before the navigator moves, so the effect above finds both in agreement and
    // does not end the route at once. At index 0 there is no mark before, so the leg has no origin
    // even if one is asked for.
    const go = (route: RoutePlan, index: number, isMeasuredFromMark: boolean): boolean => {
      const mark = route.marks[index];
      if (!mark) return false;
      const { id, name, latitude: lat, longitude: lon } = mark;
      target.current = id;
      const from = isMeasuredFromMark ? route.marks[index - 1] : undefined;
      navigator.goToMark({ id, name, lat, lon }, from);
      setFollowed({ routeId: route.routeId, legIndex: index });
      return true;
    };
    // Takes up a route for a leg that already runs. It does not call `goToMark`, so the leg keeps
    // its origin, and it refuses when the boat goes to another mark than the one at `legIndex`.
    const adopt: SavedPlaces['adopt'] = ({ routeId, legIndex }) => {
      const mark = planOf(routeId, latest.current)?.marks[legIndex];
      if (!mark || navigator.leg.get()?.markId !== mark.id) return false;
      target.current = mark.id;
      setFollowed({ routeId, legIndex });
      return true;
    };
    return {
      go,
      adopt,
      start(routeId: string) {
        const route = planOf(routeId, latest.current);
        if (route) go(route, 0, false);
      },
      stop() {
        navigator.stop();
        setFollowed(null);
      },
    };
  }, [navigator]);

  const follower = useMemo<RouteFollower | null>(() => {
    if (!followed || !plan || plan.marks.length === 0) return null;
    const { legIndex } = followed;
    const last = plan.marks.length - 1;
    // Cuts the wanted index to the legs there are: with three marks, 99 becomes 2 and -1 becomes
    // 0. Asking for the current leg answers true without starting it again, which would measure it
    // anew.
    const jump = (wanted: number, isMeasuredFromMark: boolean): boolean => {
      const index = Math.max(0, Math.min(wanted, last));
      return index === legIndex || acts.go(plan, index, isMeasuredFromMark);
    };
    return {
      ...{ routeId: plan.routeId, routeName: plan.name, legIndex, legCount: last + 1 },
      next: () => void jump(legIndex + 1, true),
      // Going back is measured from where the boat is.
      previous: () => void jump(legIndex - 1, false),
      jump: (index) => jump(index, true),
    };
  }, [followed, plan, acts]);
  useOfferPlaces('follower', follower);
  useOfferPlaces('adopt', acts.adopt);
  const { start, stop } = acts;
  return useMemo(() => ({ follower, start, stop }), [follower, start, stop]);
}

/** Null for a route that can't be followed. */
function planOf(routeId: string, { routes, marks }: Known): RoutePlan | null {
  const route = routes.find(({ id }) => id === routeId);
  return route && isFollowableRoute(route) ? planRoute(route, markLookup(marks)) : null;
}
