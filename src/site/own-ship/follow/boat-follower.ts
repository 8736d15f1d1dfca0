import type { EaseToOptions, FlyToOptions } from 'maplibre-gl';
import type { FixSample } from '../../../instruments/position-fix/fix-sample.ts';
import { longitudeNear, type Position } from '../../../lib/geodesy.ts';
import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import { membersOf } from '../../../lib/unknown-values.ts';
import { createValueStore, type ValueStore } from '../../../lib/value-store.ts';
import type { OrientationTarget } from '../../chart-frame/controls/orientation.ts';
import { cameraOffsetForInsets, type PanelInsets } from '../../map/canvas/map-camera.ts';
import { currentFix, type PositionReading } from '../../position/position-reading.ts';
import { deadZoneFor, planFollowStep } from './follow-step.ts';

/** "pending" waits for the first position, "paused" for the next one. */
export type FollowState = 'off' | 'pending' | 'paused' | 'following';

type Place = [longitude: number, latitude: number];

/** What an event of the map tells: whether the user's hand caused it, and which step of ours it ends. */
interface MapMove {
  originalEvent?: unknown;
  zavoFollowTick?: unknown;
}

/** The part of the renderer that following needs. */
export interface FollowedMap {
  project(place: Place): ScreenPoint;
  getCenter(): { lng: number; lat: number };
  getZoom(): number;
  getBearing(): number;
  getPitch(): number;
  getContainer(): { clientWidth: number; clientHeight: number };
  isMoving(): boolean;
  stop(): unknown;
  easeTo(to: EaseToOptions, data: MapMove): unknown;
  flyTo(to: FlyToOptions): unknown;
  on(event: MoveEvent, listener: (move: MapMove) => void): unknown;
  off(event: MoveEvent, listener: (move: MapMove) => void): unknown;
}

type MoveEvent = 'dragstart' | 'rotatestart' | 'pitchstart' | 'move' | 'moveend';

export interface FollowerDeps {
  position: { get(): PositionReading; subscribe(listener: () => void): () => void };
  /** The user's wish, which others may end as well. */
  following: ValueStore<boolean>;
  coveredBy(): PanelInsets | undefined;
}

/** How the chart is to be held. */
export interface FollowView {
  orientation: OrientationTarget;
  isStill: boolean;
  duration(ms: number): number;
}

const LEAST_ZOOM = 12;
const STEP_MS = 300;
const USER_SHIFT_PX = 4;

/** The boat may be across the date line from the middle of the chart. */
const onChartSide = (map: Pick<FollowedMap, 'getCenter'>, boat: Position): Place => [
  longitudeNear(boat.longitude, map.getCenter().lng),
  boat.latitude,
];

/** Keeps the chart with the boat until the user moves it away. */
export class BoatFollower {
  readonly #deps: FollowerDeps;
  readonly #state = createValueStore<FollowState>('off');
  #map: FollowedMap | null = null;
  #view: FollowView = {
    orientation: { bearing: null, pitch: 0 },
    isStill: false,
    duration: (ms) => ms,
  };
  #isPending = false;
  /** Names the latest step, so that its own end is recognised. */
  #tick = 0;
  #isStepping = false;
  /** Something changed while the chart was on its way. */
  #isDue = false;
  /** Where the boat was last seen on the screen. */
  #seen: ScreenPoint | null = null;
  /** How far the user has moved the boat on the screen; null while the user leaves the chart alone. */
  #shiftPx: number | null = null;

  constructor(deps: FollowerDeps) {
    this.#deps = deps;
  }

  readonly getState = (): FollowState => this.#state.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#state.subscribe(listener);

  /** Follows the boat until the returned function is called. */
  start(): () => void {
    const { position, following } = this.#deps;
    const ends = [position.subscribe(this.#update), following.subscribe(this.#update)];
    return () => {
      for (const end of ends) end();
    };
  }

  attach(map: FollowedMap): () => void {
    this.#map = map;
    this.#shiftPx = null;
    this.#isStepping = false;
    map.on('dragstart', this.#onDrag);
    map.on('rotatestart', this.#onTurn);
    map.on('pitchstart', this.#onTurn);
    map.on('move', this.#onMove);
    map.on('moveend', this.#onMoveEnd);
    this.#update();
    return () => {
      map.off('dragstart', this.#onDrag);
      map.off('rotatestart', this.#onTurn);
      map.off('pitchstart', this.#onTurn);
      map.off('move', this.#onMove);
      map.off('moveend', this.#onMoveEnd);
      this.#map = null;
      this.#update();
    };
  }

  hold(view: FollowView): void {
    this.#view = view;
    this.#update();
  }

  readonly toggle = (): void => {
    const { following } = this.#deps;
    if (following.get()) {
      this.#endStep();
      following.set(false);
    } else {
      this.#isPending = true;
      following.set(true);
    }
  };

  readonly #update = (): void => {
    const { position, following } = this.#deps;
    const reading = position.get();
    const isRefused = reading.state.kind === 'denied';
    if (following.get() && (!reading.running || isRefused)) following.set(false);
    const fix = this.#map ? currentFix(reading) : null;
    if (following.get()) this.#follow(fix);
    else this.#isPending = false;
    const state = this.#isPending ? 'pending' : fix ? 'following' : 'paused';
    this.#state.set(following.get() ? state : 'off');
    this.#see(reading.sample);
  };

  #follow(fix: FixSample | null): void {
    const map = this.#map;
    if (!map) return;
    if (!fix) {
      if (this.#shiftPx === null) this.#endStep();
    } else if (this.#isPending) {
      this.#isPending = false;
      this.#flyTo(map, fix);
    } else if (map.isMoving()) {
      this.#isDue = true;
    } else {
      this.#step(map, fix);
    }
  }

  #flyTo(map: FollowedMap, { longitude, latitude }: FixSample): void {
    const { orientation, duration } = this.#view;
    const { bearing, pitch } = orientation;
    map.flyTo({
      center: [longitude, latitude],
      zoom: Math.max(map.getZoom(), LEAST_ZOOM),
      pitch,
      ...(bearing !== null && { bearing }),
      ...this.#offset(),
      essential: true,
      ...(duration(STEP_MS) === 0 && { duration: 0 }),
    });
  }

  #step(map: FollowedMap, { longitude, latitude }: FixSample): void {
    const { orientation, isStill, duration } = this.#view;
    const offset = this.#offset();
    const { clientWidth: width, clientHeight: height } = map.getContainer();
    const { lng, lat } = map.getCenter();
    const middle = map.project([lng, lat]);
    const [right, down] = offset?.offset ?? [0, 0];
    const step = planFollowStep({
      boat: map.project(onChartSide(map, { longitude, latitude })),
      anchor: { x: middle.x + right, y: middle.y + down },
      zone: deadZoneFor({ width, height }, isStill),
      current: { bearing: map.getBearing(), pitch: map.getPitch() },
      wanted: orientation,
    });
    if (!step) return;
    this.#tick += 1;
    this.#isStepping = true;
    map.easeTo(
      { center: [longitude, latitude], ...step, ...offset, duration: duration(STEP_MS) },
      { zavoFollowTick: this.#tick },
    );
  }

  /** How far from the middle the boat stands, to be clear of an open panel. */
  #offset(): { offset: [number, number] } | null {
    const offset = cameraOffsetForInsets(this.#deps.coveredBy());
    return offset && { offset };
  }

  #endStep(): void {
    if (!this.#isStepping) return;
    this.#isStepping = false;
    this.#map?.stop();
  }

  readonly #onDrag = ({ originalEvent }: MapMove): void => {
    // Two fingers that zoom drag a little as well: how far they move the boat decides.
    const { touches } = membersOf(originalEvent);
    const isPinch = Number(membersOf(touches).length) > 1;
    if (originalEvent && !isPinch) this.#deps.following.set(false);
  };

  readonly #onTurn = ({ originalEvent }: MapMove): void => {
    if (originalEvent) this.#deps.following.set(false);
  };

  readonly #onMove = ({ originalEvent }: MapMove): void => {
    const { position, following } = this.#deps;
    if (!originalEvent || !following.get()) return;
    const before = this.#seen;
    const now = this.#see(position.get().sample);
    const shift = before && now ? Math.hypot(now.x - before.x, now.y - before.y) : 0;
    this.#shiftPx = (this.#shiftPx ?? 0) + shift;
    if (!now || this.#shiftPx > USER_SHIFT_PX) following.set(false);
  };

  #see(fix: FixSample | null) {
    if (!fix || !this.#map) return null;
    const { x, y } = this.#map.project(onChartSide(this.#map, fix));
    this.#seen = Number.isFinite(x + y) ? { x, y } : null;
    return this.#seen;
  }

  readonly #onMoveEnd = ({ zavoFollowTick }: MapMove): void => {
    this.#shiftPx = null;
    this.#see(this.#deps.position.get().sample);
    if (zavoFollowTick === this.#tick) this.#isStepping = false;
    if (!this.#isDue) return;
    this.#isDue = false;
    this.#update();
  };
}
