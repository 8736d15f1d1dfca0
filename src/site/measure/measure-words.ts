/*
 * Builds the words of the measuring tool: labels, captions, accessible names and spoken sentences.
 * Single spans are worded through rangeOf and bearingOf and sums through totalText, so the same
 * span reads alike on the chart, the card and the chip. Two points are described by range and
 * bearing, more than two by their total.
 */
import {
  formatBearingTrue,
  formatRange,
  NO_VALUE,
} from '../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { type MeasuredSpan, MOST_POINTS, totalMetres } from './measurement.ts';

const NOTHING_UNDER_IT = 'NOT A COURSE — NOTHING HERE DESCRIBES WHAT IS UNDER THE LINE.' as const;
const PICK_SECOND = 'Pick the second point on the chart, or use the button below.';

/**
 * The entries add and takeAway are bare signs. Their buttons take an accessible name from addName
 * and takeAwayName, or from full and keepsEnds when they are disabled.
 */
export const MEASURE_WORDS = {
  name: 'MEASURE',
  notACourse: 'NOT A COURSE',
  range: 'RNG',
  bearing: 'BRG',
  total: 'TOTAL',
  pickSecond: PICK_SECOND,
  placeSecond: 'Place the second point',
  remove: 'Remove measurement',
  add: '+',
  takeAway: '−',
  full: `The measurement is full at ${MOST_POINTS} points.`,
  keepsEnds: 'Nothing to remove — a measurement keeps its two ends.',
  grip: 'Move the measure card. Arrow keys move it; Shift moves it further.',
  collapse: 'Collapse MEASURE panel',
  saidRemoved: 'Measurement removed. The line is off the chart.',
  saidFirst: `First point placed. ${PICK_SECOND}`,
} as const;

/**
 * The reasons full, notLocating and noFix begin with a small letter and have no full stop, because
 * the menu sets them behind a label and a dash, as in 'Measure from my position — turn on Locate
 * first'.
 */
export const MEASURE_MENU_WORDS = {
  finish: 'Measure to here',
  start: 'Measure from here',
  startAgain: 'Measure from here instead',
  add: 'Add a point here',
  full: `the measurement is full at ${MOST_POINTS} points`,
  fromPosition: 'Measure from my position',
  notLocating: 'turn on Locate first',
  noFix: 'no position fix on this device',
} as const;

/**
 * Up to two points read 'BETWEEN TWO PLACED POINTS', which includes the single point of a
 * measurement still being placed; three read 'BETWEEN PLACED POINTS'.
 */
export const measureCaption = (points: number): string =>
  `STRAIGHT-LINE GEOMETRY BETWEEN ${points > 2 ? '' : 'TWO '}PLACED POINTS. ${NOTHING_UNDER_IT}`;

export const pointCountText = (points: number): string => `${points} POINTS`;

export const addName = (points: number): string =>
  `Add a point to the measurement. ${points} placed.`;

/**
 * The index counts from 0 and the spoken number from 1: index 1 of 3 gives 'point 2 of 3'.
 */
export const takeAwayName = (index: number, points: number): string =>
  `Remove the selected point, point ${index + 1} of ${points}.`;

/**
 * Takes undefined, so that a caller can pass the first entry of an empty list.
 */
export const rangeOf = (span: MeasuredSpan | undefined, units: DistanceUnits): string =>
  formatRange(span?.metres ?? null, units);

export const bearingOf = (span: MeasuredSpan | undefined): string =>
  formatBearingTrue(span?.bearingDegreesTrue ?? null);

/**
 * Without spans there is no total, and a formatted zero would read like a measured distance.
 */
export const totalText = (spans: readonly MeasuredSpan[], units: DistanceUnits): string =>
  spans.length > 0 ? formatRange(totalMetres(spans), units) : NO_VALUE;

/** What an end or a point between them is called, with the span that leads to it. */
export function pointName(
  index: number,
  spans: readonly MeasuredSpan[],
  units: DistanceUnits,
): string {
  const points = spans.length + 1;
  if (points <= 2) return index === 0 ? 'First point' : 'Second point';
  const name = `Point ${index + 1} of ${points}.`;
  // The first point has index 0, and spans[-1] is undefined, so it gets its name alone. For index
  // 2 of three points, the span is the one from point 2 to point 3, and the index itself is
  // already the spoken number of the point before.
  const span = spans[index - 1];
  return span ? `${name} ${spanText(span, units)} from point ${index}.` : name;
}

/** Null while there is nothing measured. */
export function saidMeasured(spans: readonly MeasuredSpan[], units: DistanceUnits): string | null {
  const [only] = spans;
  if (!only) return null;
  const points = spans.length + 1;
  const figures =
    points > 2
      ? `${totalText(spans, units)} total across ${points} placed points, ${spans.length} spans`
      : spanText(only, units);
  // MeasureProvider compares this whole text with the last one said, so a move too small to change
  // the formatted figures is not announced.
  return `${figures}. ${measureCaption(points)}`;
}

export function chipName(spans: readonly MeasuredSpan[], units: DistanceUnits): string {
  const [only] = spans;
  // Three points give the total across 3 points, two give range and bearing, and with no spans the
  // name begins 'MEASURE, collapsed.'
  const summary =
    spans.length > 1
      ? `, ${totalText(spans, units)} across ${spans.length + 1} points`
      : only
        ? `, ${spanText(only, units)}`
        : '';
  return `MEASURE${summary}, collapsed. Show the measure card.`;
}

const spanText = (span: MeasuredSpan, units: DistanceUnits): string =>
  `${rangeOf(span, units)}, ${bearingOf(span)}`;
