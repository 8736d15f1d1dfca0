import type { Position } from '../../../lib/geodesy.ts';
import { createValueStore, type ValueStore } from '../../../lib/value-store.ts';
import type { FixSample } from '../../veverer/position/fix-sample.ts';
import { liveBearingAndRange } from '../../veverer/position/live-bearing.ts';
import type { PositionReading } from '../position/position-reading.ts';
import {
  fillLegOrigin,
  legToMark,
  legToPoint,
  type NamedPlace,
  type NavigationLeg,
  redropLeg,
  type SavedMark,
} from './leg.ts';
import { type LegReadings, readLeg } from './leg-readings.ts';
import type { SavedRoute } from './route-plan.ts';
import { addSpeed, type SpeedSample } from './speed-average.ts';

/** Leads along a saved route, one leg after the other. */
export interface RouteFollower {
  routeId: string;
  routeName: string;
  legIndex: number;
  legCount: number;
  next(): void;
  previous(): void;
  /** Whether that leg began. */
  jump(index: number): boolean;
}

/** What the boat can be led to. Marks and routes hand themselves in; null until they have been read. */
export interface SavedPlaces {
  marks: readonly SavedMark[] | null;
  routes: readonly SavedRoute[] | null;
  /** While a route is followed. */
  follower: RouteFollower | null;
  /** Takes up a route at a leg that is under way already; false when it can't be followed. */
  adopt: ((route: { routeId: string; legIndex: number }) => boolean) | null;
}

export interface NavigatorDeps {
  position: { get(): PositionReading; subscribe(listener: () => void): () => void };
  isHidden(): boolean;
  now?(): number;
}

/** Knows where the boat is to go. One leg at a time. */
export class Navigator {
  readonly leg: ValueStore<NavigationLeg | null> = createValueStore<NavigationLeg | null>(null);
  readonly places: ValueStore<SavedPlaces> = createValueStore<SavedPlaces>({
    ...{ marks: null, routes: null, follower: null, adopt: null },
  });
  /** A leg that was kept waits for marks and routes: they are to be read though nobody looks at them. */
  readonly wantsRecords = createValueStore(false);
  readonly #deps: NavigatorDeps;
  readonly #now: () => number;
  /** Kept up without a leg too, so that the next one has a time at once. */
  #speeds: readonly SpeedSample[] = [];

  constructor(deps: NavigatorDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  /** Until the returned function is called. */
  start(): () => void {
    this.#hear();
    return this.#deps.position.subscribe(() => this.#hear());
  }

  /** Hands in what a feature knows; returns the end. */
  offer(places: Partial<SavedPlaces>): () => void {
    this.places.set({ ...this.places.get(), ...places });
    return () => {
      const gone = Object.fromEntries(Object.keys(places).map((name) => [name, null]));
      this.places.set({ ...this.places.get(), ...gone });
    };
  }

  goToMark(mark: SavedMark, from?: NamedPlace): void {
    const target = { latitude: mark.lat, longitude: mark.lon };
    this.leg.set(legToMark(mark, { now: this.#now(), fix: this.#liveFix(target), from }));
  }

  goToPoint(point: Position, { name, from }: { name?: string; from?: NamedPlace } = {}): void {
    const start = { now: this.#now(), fix: this.#liveFix(point), from };
    this.leg.set(legToPoint(point, start, name));
  }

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

  read(leg: NavigationLeg, now: number): LegReadings {
    const { sample, running } = this.#deps.position.get();
    const options = { hidden: this.#deps.isHidden(), locating: running };
    return readLeg(leg, sample, now, this.#speeds, options);
  }

  #hear(): void {
    const { sample } = this.#deps.position.get();
    if (sample) this.#speeds = addSpeed(this.#speeds, sample.speedMps, sample.at);
    const leg = this.leg.get();
    if (leg) this.leg.set(fillLegOrigin(leg, this.#liveFix(leg), this.#now()));
  }

  /** The boat's position, when a line may begin there. */
  #liveFix(target: Position): FixSample | null {
    const { sample, running } = this.#deps.position.get();
    const options = { hidden: this.#deps.isHidden(), locating: running };
    const { live } = liveBearingAndRange(target, sample, this.#now(), options);
    return live.kind === 'live' ? sample : null;
  }
}
