/*
 * Holds the ruler's state as plain values and makes each change a function from one state to the
 * next. A measurement goes from off through one placed end to a line of two to twelve points, of
 * which one is active. Each change checks its own preconditions and returns the same object when
 * they fail, so callers may compare by identity. Spans are not stored but worked out from the
 * points.
 */
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import {
  destinationPoint,
  haversineMetres,
  initialBearing,
  type Position,
} from '../../lib/geodesy.ts';

/** A ruler on the chart. Whatever can't be done to it leaves it as it is. */
export type MeasureState =
  | { kind: 'off' }
  /** One end is down, the other is awaited. */
  | { kind: 'placing'; from: Position }
  | { kind: 'placed'; points: readonly Position[]; active: number };

export const OFF: MeasureState = { kind: 'off' };

const LEAST_POINTS = 2;
export const MOST_POINTS = 12;

export const canAddPoint = (state: MeasureState): boolean =>
  state.kind === 'placed' && state.points.length < MOST_POINTS;
export const canRemovePoint = (state: MeasureState): boolean =>
  state.kind === 'placed' && state.points.length > LEAST_POINTS;

/**
 * Works from any state, so starting anew drops a measurement that was already placed.
 */
export const startAt = (state: MeasureState, from: Position): MeasureState =>
  isValidPosition(from) ? { kind: 'placing', from } : state;

export const finishAt = (state: MeasureState, to: Position): MeasureState =>
  state.kind === 'placing' ? placeSpan(state, state.from, to) : state;

/**
 * Replaces whatever was there with two points, the second of them active. Both ends must be valid,
 * or nothing changes.
 */
export const placeSpan = (state: MeasureState, from: Position, to: Position): MeasureState =>
  isValidPosition(from) && isValidPosition(to)
    ? { kind: 'placed', points: [from, to], active: 1 }
    : state;

export function movePoint(state: MeasureState, index: number, to: Position): MeasureState {
  if (!isValidPosition(to)) return state;
  if (state.kind === 'placing') return index === 0 ? { kind: 'placing', from: to } : state;
  // An index without a point must stop here, because `with` throws a RangeError for one out of
  // range.
  if (state.kind === 'off' || !state.points[index]) return state;
  // `with` copies the list, so the earlier state keeps its points. The moved point becomes the
  // active one.
  return { kind: 'placed', points: state.points.with(index, to), active: index };
}

export const selectPoint = (state: MeasureState, active: number): MeasureState =>
  state.kind === 'placed' && state.points[active] ? { ...state, active } : state;

/**
 * The old length is the index of the new point, which thus becomes active.
 */
export const appendAt = (state: MeasureState, point: Position): MeasureState =>
  state.kind === 'placed' && canAddPoint(state) && isValidPosition(point)
    ? { kind: 'placed', points: [...state.points, point], active: state.points.length }
    : state;

/**
 * Up to this distance two points count as one place, since a bearing between them would mean
 * nothing.
 */
const COINCIDENT_M = 1;
const EAST = 90;

/** Adds a point in the direction of the last span, at most as far on as that was long. */
export function addPoint(state: MeasureState, distanceM: number): MeasureState {
  // Written as `!(distanceM > 0)` so that NaN is refused along with zero and negative distances.
  if (state.kind !== 'placed' || !(distanceM > 0) || !Number.isFinite(distanceM)) return state;
  const [previous, last] = state.points.slice(-2);
  if (!previous || !last) return state;
  const length = haversineMetres(previous, last);
  // After a span of 300 m, a wish for 500 m gives 300 m. After coincident points the full 500 m is
  // used, as their length would hold the new point in the same place.
  const next =
    length <= COINCIDENT_M
      ? destinationPoint(last, EAST, distanceM)
      : destinationPoint(last, initialBearing(previous, last), Math.min(length, distanceM));
  // The limit of twelve points is enforced in `appendAt`, not here.
  return appendAt(state, next);
}

export function removePoint(state: MeasureState, index?: number): MeasureState {
  if (state.kind !== 'placed' || !canRemovePoint(state)) return state;
  // `??` rather than `||`, so that index 0 means the first point and not the active one.
  const removed = index ?? state.active;
  if (!state.points[removed]) return state;
  const points = state.points.toSpliced(removed, 1);
  // The point before the removed one becomes active, whichever was active until now; after the
  // first, it is the new first.
  return { kind: 'placed', points, active: Math.max(0, removed - 1) };
}

export interface MeasuredSpan {
  metres: number;
  bearingDegreesTrue: number;
}

/** From each point to the next. */
export const measuredSpans = (points: readonly Position[]): MeasuredSpan[] =>
  points.slice(1).map((to, index) => {
    // The list was cut by one at the front, so the same index in `points` is the point before
    // `to`. Fewer than two points give no spans.
    const from = points[index]!;
    return { metres: haversineMetres(from, to), bearingDegreesTrue: initialBearing(from, to) };
  });

export const totalMetres = (spans: readonly MeasuredSpan[]): number =>
  spans.reduce((sum, { metres }) => sum + metres, 0);

/**
 * A part of the shorter side. `spanAcross` lays this length to both sides of the middle, so a new
 * ruler takes up to 0.36 of that side.
 */
const SPAN_PART = 0.18;
const LEAST_SIDE_PX = 60;

/** A distance on the screen that is easy to take hold of; null on a screen too small for it. */
export function handyLengthPx(width: number, height: number): number | null {
  const side = Math.min(width, height);
  return Number.isFinite(width + height) && side > LEAST_SIDE_PX ? SPAN_PART * side : null;
}
