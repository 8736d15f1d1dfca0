/** A leg that has been lifted out of its list, and the place where it would land. */
export interface LegLift {
  from: number;
  at: number;
}

/** The very lift it was given when nothing changes. */
export function liftToSlot(lift: LegLift, slot: number, count: number): LegLift {
  const at = Math.max(0, Math.min(slot, count - 1));
  return at === lift.at ? lift : { from: lift.from, at };
}

/** Where an entry stands once another one, or itself, has moved. */
export function selectionAfterMove(index: number, from: number, to: number): number {
  if (index === from) return to;
  if (from < index && index <= to) return index - 1;
  if (to <= index && index < from) return index + 1;
  return index;
}

export const applyLift = <Item>(list: readonly Item[], { from, at }: LegLift): readonly Item[] =>
  at === from || from >= list.length
    ? list
    : list.toSpliced(from, 1).toSpliced(at, 0, ...list.slice(from, from + 1));

/** The rows of the list as they stood when the leg was lifted, from the top of the list. */
export interface LegRows {
  top: number;
  tops: readonly number[];
  heights: readonly number[];
}

/** The slot at a height: the first row whose middle lies below it, or else the last one. */
export function slotAtOffset(offset: number, { tops, heights }: LegRows): number {
  const slot = tops.findIndex((top, row) => offset < top + (heights[row] ?? 0) / 2);
  return slot < 0 ? Math.max(0, tops.length - 1) : slot;
}

/**
 * How far a row is to be moved from where its list puts it while a leg is lifted. The row that comes
 * first has a note under it, which goes from row to row and pushes down those after it.
 */
export function rowShift(row: number, lift: LegLift, rows: LegRows): number {
  const place = selectionAfterMove(row, lift.from, lift.at);
  const [first = 0, pitch = first] = rows.heights;
  return (place - row) * pitch + (place > 0 ? first - pitch : 0) - pushedBy(row, lift, rows);
}

/** How far the lifted row itself is shifted while it stays with the pointer. */
export const draggedShift = (dy: number, lift: LegLift, rows: LegRows): number =>
  dy + pushedBy(lift.from, { from: 0, at: 0 }, rows) - pushedBy(lift.from, lift, rows);

/** What the note adds above a row of the list. */
function pushedBy(row: number, { from, at }: LegLift, { heights }: LegRows): number {
  const [first = 0, pitch = first] = heights;
  return selectionAfterMove(0, at, from) < row ? first - pitch : 0;
}
