/*
 * Keeps the boat's current leg in one store and feeds it from position readings. After start, a
 * position notification runs through #hear, which adds a speed sample and gives a leg without an
 * origin its starting point once the fix is live. RouteFollowing uses this object as its helm: it
 * sets legs through goToMark and watches the same store to see whether the boat went elsewhere.
 */
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { liveBearingAndRange } from '../../instruments/position-fix/live-bearing.ts';
import { type Position, positionOf } from '../../lib/geodesy.ts';
import { createValueStore, type ValueStore } from '../../lib/value-store.ts';
import { measuringPoint, type PositionReading } from '../position/position-reading.ts';
import {
  fillLegOrigin,
  legToMark,
  legToPoint,
  type NamedPlace,
  type NavigationLeg,
  redropLeg,
  type SavedMark,
} from './leg.ts';
import { type NavigationSolution, solveLeg } from './navigation-solution.ts';
import { RouteFollowing } from './route-following.ts';
import type { SavedPlaces } from './saved-places.ts';
import { addSogSample, type SogSample } from './speed-average.ts';

export interface NavigatorDeps {
  position: { get(): PositionReading; subscribe(listener: () => void): () => void };
  places: SavedPlaces;
  isHidden(): boolean;
  now?(): number;
}

/** Knows where the boat is to go. One leg at a time. */
export class Navigator {
  readonly leg: ValueStore<NavigationLeg | null> = createValueStore<NavigationLeg | null>(null);
  readonly places: SavedPlaces;
  readonly route: RouteFollowing;
  readonly #deps: NavigatorDeps;
  readonly #now: () => number;
  /** Kept up without a leg too, so that the next one has a time at once. */
  #speeds: readonly SogSample[] = [];

  constructor(deps: NavigatorDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
    this.places = deps.places;
    // RouteFollowing only stores the navigator here and subscribes later, in watch, so it may get
    // it half built.
    this.route = new RouteFollowing(this, deps.places);
  }

  /** Watches the boat's position until the returned function is called. */
  start(): () => void {
    this.#hear();
    const ends = [this.route.watch(), this.#deps.position.subscribe(() => this.#hear())];
    return () => {
      for (const end of ends) end();
    };
  }

  goToMark(mark: SavedMark, from?: NamedPlace): void {
    const target = positionOf(mark);
    this.leg.set(legToMark(mark, { now: this.#now(), fix: this.#liveFix(target), from }));
  }

  /**
   * A point that legToPoint refuses, such as latitude 91, yields null and leaves the boat without
   * a leg.
   */
  goToPoint(point: Position, { name, from }: { name?: string; from?: NamedPlace } = {}): void {
    const start = { now: this.#now(), fix: this.#liveFix(point), from };
    this.leg.set(legToPoint(point, start, name));
  }

  /**
   * Keeps the leg's own start time and origin; an origin is filled in only where it has none and
   * the fix is live.
   */
  resume(leg: NavigationLeg): void {
    this.leg.set(leg);
    this.#hear();
  }

  stop(): void {
    this.leg.set(null);
  }

  /** Lays the line anew from where the boat is. */
  redrop(): void {
    const leg = this.leg.get();
    if (leg) this.leg.set(redropLeg(leg, this.#liveFix(leg), this.#now()));
  }

  /**
   * Position, visibility and speeds are read at the time of the call, so a caller that caches the
   * result must ask again when the position changes.
   */
  read(leg: NavigationLeg, now: number): NavigationSolution {
    const { fix, ...standing } = measuringPoint(this.#deps.position.get());
    return solveLeg(leg, fix, now, this.#speeds, { hidden: this.#deps.isHidden(), ...standing });
  }

  #hear(): void {
    const { sample } = this.#deps.position.get();
    // A sample heard twice counts once, since addSogSample returns the list unchanged for a
    // repeated time.
    if (sample) this.#speeds = addSogSample(this.#speeds, sample.speedMps, sample.at);
    const leg = this.leg.get();
    if (leg) this.leg.set(fillLegOrigin(leg, this.#liveFix(leg), this.#now()));
  }

  /** The boat's position, when a line may begin there. */
  #liveFix(target: Position): FixSample | null {
    const { fix, ...standing } = measuringPoint(this.#deps.position.get());
    const options = { hidden: this.#deps.isHidden(), ...standing };
    const { live } = liveBearingAndRange(target, fix, this.#now(), options);
    return live.kind === 'live' ? fix : null;
  }
}
