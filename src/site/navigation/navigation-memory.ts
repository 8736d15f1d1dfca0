import type { NavigationBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { MobMark } from '../../instruments/position-fix/live-bearing.ts';
import { elapsedMs } from '../../lib/elapsed.ts';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import { formatMobMark, latestMark, parseMobMark } from '../man-overboard/mob-mark.ts';
import type { BoatFollower } from '../own-ship/follow/boat-follower.ts';
import type { PositionReading } from '../position/position-reading.ts';
import { type KeptNavigation, keptNavigation, readKeptNavigation } from './kept-navigation.ts';
import { legKey } from './leg.ts';
import type { Navigator } from './navigator.ts';

type Bridge = Pick<NavigationBridge, 'keepNavigation' | 'resumeNavigation'>;

export interface MemoryDeps {
  bridge: Bridge | null;
  navigator: Navigator;
  position: { get(): PositionReading; subscribe(listener: () => void): () => void };
  follower: Pick<BoatFollower, 'getState' | 'subscribe' | 'toggle'>;
  mob: ValueStore<MobMark | null>;
  /** Whose chart it is. */
  userId: string;
  page?: PageLoad;
  now?(): number;
}

/** What was kept is asked for once in the life of a page, and taken by the first who wants it. */
export interface PageLoad {
  kept: Promise<KeptNavigation | null> | null;
  isTaken: boolean;
  /** The navigation that stood when the chart was left for another page. */
  left?: { kept: KeptNavigation; userId: string; at: number } | null;
}

const THIS_PAGE: PageLoad = { kept: null, isTaken: false };

/** As long as the application keeps it after a kill. */
const BACK_WITHIN_MS = 30 * 60_000;

/**
 * Goes on with the navigation after the application has reloaded a page that had failed, or was itself
 * cut short, and keeps it ready for the next time; likewise when the user is back from another page. On
 * the web, and after any other reload, there is nothing to go on with.
 */
export class NavigationMemory {
  /** What was kept is in force again, as far as it can be. */
  readonly isSettled = createValueStore(false);
  readonly #deps: MemoryDeps;
  #isAnswered = false;
  #wantsFollowing = false;
  #route: { legKey: string; routeId: string; legIndex: number } | null = null;
  #kept: KeptNavigation | null = null;
  #keptText = '';

  constructor(deps: MemoryDeps) {
    this.#deps = deps;
  }

  /** Keeps the navigation until the returned function is called. */
  start(): () => void {
    const { navigator, position, follower, mob, bridge, page = THIS_PAGE } = this.#deps;
    const { userId, now = Date.now } = this.#deps;
    const { leg, places, route } = navigator;
    const stores = [leg, places.marks, places.routes, route.follower, position, follower, mob];
    const ends = stores.map((store) => store.subscribe(this.#update));
    let isOver = false;
    page.kept ??= askKept(bridge);
    void page.kept.then((kept) => {
      if (isOver) return;
      const { left } = page;
      if (kept && !page.isTaken) this.#takeUp(kept);
      else if (left?.userId === userId && elapsedMs(left.at, now()) < BACK_WITHIN_MS)
        this.#takeUp(left.kept);
      page.isTaken = true;
      page.left = null;
      this.#isAnswered = true;
      this.#update();
    });
    return () => {
      isOver = true;
      if (this.#kept) page.left = { kept: this.#kept, userId, at: now() };
      for (const end of ends) end();
    };
  }

  #takeUp({ following, leg, route, mob }: KeptNavigation): void {
    const shown = this.#deps.mob.get();
    const latest = latestMark(shown, parseMobMark(mob ?? ''));
    if (latest !== shown) this.#deps.mob.set(latest);
    this.#wantsFollowing = following;
    if (!leg) return;
    if (route) this.#route = { legKey: legKey(leg), ...route };
    this.#deps.navigator.resume(leg);
  }

  readonly #update = (): void => {
    if (!this.#isAnswered) return;
    this.#followAgain();
    this.#adoptRoute();
    const { leg, places } = this.#deps.navigator;
    const isMarkUnread = leg.get()?.markId != null && places.marks.get() === null;
    if (this.#route !== null || isMarkUnread) places.want();
    this.isSettled.set(this.#route === null);
    this.#keep();
  };

  #followAgain(): void {
    const { follower, position } = this.#deps;
    if (!this.#wantsFollowing || !(this.#isFollowing || position.get().running)) return;
    this.#wantsFollowing = false;
    if (!this.#isFollowing) follower.toggle();
  }

  get #isFollowing(): boolean {
    return this.#deps.follower.getState() !== 'off';
  }

  #adoptRoute(): void {
    const { leg, places, route: following } = this.#deps.navigator;
    const route = this.#route;
    if (!route) return;
    const current = leg.get();
    // The user has gone elsewhere meanwhile.
    const isOver = !current || legKey(current) !== route.legKey;
    if (!isOver && !(places.marks.get() && places.routes.get())) return;
    this.#route = null;
    if (!isOver) following.adopt(route);
  }

  #keep(): void {
    const { bridge, navigator, mob } = this.#deps;
    const mark = mob.get();
    const route = navigator.route.follower.get() ?? this.#route;
    const kept = keptNavigation(
      this.#isFollowing || this.#wantsFollowing,
      navigator.leg.get(),
      route && { routeId: route.routeId, legIndex: route.legIndex },
      mark && formatMobMark(mark),
    );
    this.#kept = kept;
    const text = JSON.stringify(kept);
    if (!bridge || text === this.#keptText) return;
    this.#keptText = text;
    try {
      bridge.keepNavigation(kept);
    } catch {
      // Navigation goes on without being kept.
    }
  }
}

const askKept = async (bridge: Bridge | null): Promise<KeptNavigation | null> =>
  bridge && readKeptNavigation(await bridge.resumeNavigation().catch(() => null));
