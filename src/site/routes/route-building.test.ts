/*
 * Checks the pure rules behind building a route: what a press on a mark does, how a search matches
 * a route, and where rows stand while a leg is dragged. Nothing is stored or drawn; rows are given
 * as plain numbers for tops and heights.
 */
import { describe, expect, it } from 'vitest';
import {
  applyLift,
  draggedShift,
  liftToSlot,
  rowShift,
  selectionAfterMove,
  slotAtOffset,
} from './leg-lift.ts';
import { decideAppendMark, planOrdinals, routeSearchMatch } from './route-builder.ts';

describe('a press on a mark', () => {
  const full = Array.from({ length: 100 }, (_, index) => `m${index}`);
  // "a" stands at 0 and 2. With 0 selected the next press gives 2, with 2 selected it wraps round
  // to 0, and a selection on another mark starts at the first place. A full route still lets its
  // own marks be selected.
  it.each([
    ['a', ['a', 'b', 'a'], null, { kind: 'select', index: 0 }],
    ['a', ['a', 'b', 'a'], 0, { kind: 'select', index: 2 }],
    ['a', ['a', 'b', 'a'], 2, { kind: 'select', index: 0 }],
    ['b', ['a', 'b', 'a'], 0, { kind: 'select', index: 1 }],
    ['c', ['a', 'b', 'a'], 0, { kind: 'append', markId: 'c' }],
    ['c', full, null, { kind: 'ignored', reason: 'route-is-full' }],
    ['m7', full, null, { kind: 'select', index: 7 }],
  ] as const)('%s in %j with %s selected', (mark, entries, selected, decision) => {
    expect(decideAppendMark(mark, entries, selected)).toEqual(decision);
  });
  it('shows every place that a mark has in the route', () => {
    expect([...planOrdinals(['a', 'b', 'a'])]).toEqual([
      ['a', '1·3'],
      ['b', '2'],
    ]);
  });
});

// "FAIR " also fits the mark "Fairway Buoy", but the route's own name is tried first.
it.each([
  ['Sunday', '  ', { kind: 'unfiltered' }],
  ['Sunday', 'fair', { kind: 'mark-name', markName: 'Fairway Buoy' }],
  ['Fairweather', 'FAIR ', { kind: 'plan-name' }],
  ['Sunday', 'reef', null],
])('a search of %s for "%s"', (route, text, match) => {
  expect(routeSearchMatch(route, ['Harbour', 'Fairway Buoy'], text)).toEqual(match);
});

describe('a lifted leg', () => {
  it.each([
    [2, 0, 2, 1],
    [0, 0, 2, 2],
    [1, 2, 0, 2],
    [3, 0, 2, 3],
  ])('entry %i after a move from %i to %i', (index, from, to, after) => {
    expect(selectionAfterMove(index, from, to)).toBe(after);
    const list = ['a', 'b', 'c', 'd'];
    // Ties the two functions together: the index worked out for an entry must be where the moved
    // list really has it.
    expect(applyLift(list, { from, at: to })[after]).toBe(list[index]);
  });
  it('stays in its list, under the pointer', () => {
    const last = { from: 0, at: 2 };
    // `toBe`, since an unchanged slot must give back the same object; slot 3 of 3 is clamped to 2.
    expect(liftToSlot(last, 3, 3)).toBe(last);
    expect(liftToSlot(last, -5, 3)).toEqual({ from: 0, at: 0 });
    // The middles lie at 25, 75 and 125, so 24 is still row 0 and 26 is row 1.
    const rows = { top: 0, tops: [0, 50, 100], heights: [50, 50, 50] };
    expect([-9, 24, 26, 99, 500].map((offset) => slotAtOffset(offset, rows))).toEqual([
      0, 0, 1, 2, 2,
    ]);
    // The first row is 20 px higher for its note, which the new first row takes over.
    const noted = { top: 0, tops: [0, 70, 120], heights: [70, 50, 50] };
    const shifts = (lift: { from: number; at: number }) =>
      [0, 1, 2].map((row) => rowShift(row, lift, noted));
    // With the note now under row 1, the rows lie at 0, 50 and 120 and have to appear at 120, 0
    // and 70.
    expect(shifts({ from: 0, at: 2 })).toEqual([120, -50, -50]);
    expect(shifts({ from: 2, at: 0 })).toEqual([70, 70, -100]);
    // Losing the note above it lifts the row from 120 to 100, so 20 of the 90 px are made up
    // already.
    expect(draggedShift(-90, { from: 2, at: 0 }, noted)).toBe(-70);
  });
});
