/** Which marks are selected, and from where a range is stretched. An order is a list of ids. */
export interface MarkSelection {
  readonly ids: ReadonlySet<string>;
  readonly anchor: string | null;
}

/** The keys that were down when a mark was picked. */
export interface PickModifiers {
  /** Cmd or Ctrl was held: adds to the selection or takes from it. */
  additive: boolean;
  /** Shift was held: selects everything up to this row. */
  range: boolean;
}

export const modifiersOf = (event: {
  metaKey: boolean;
  ctrlKey: boolean;
  shiftKey: boolean;
}): PickModifiers => ({ additive: event.metaKey || event.ctrlKey, range: event.shiftKey });

export const EMPTY_SELECTION: MarkSelection = { ids: new Set(), anchor: null };

type Order = readonly string[];

export function pickMark(
  selection: MarkSelection,
  id: string,
  { additive, range }: PickModifiers,
  order: Order,
): MarkSelection {
  if (range) return selectRange(selection, id, order);
  return additive ? toggleInSelection(selection, id) : selectOnly(id);
}

const selectOnly = (id: string): MarkSelection => ({ ids: new Set([id]), anchor: id });

function toggleInSelection({ ids }: MarkSelection, id: string): MarkSelection {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return { ids: next, anchor: id };
}

function selectRange({ anchor }: MarkSelection, id: string, order: Order): MarkSelection {
  const [from, to] = [anchor === null ? -1 : order.indexOf(anchor), order.indexOf(id)];
  if (from < 0 || to < 0) return selectOnly(id);
  const range = order.slice(Math.min(from, to), Math.max(from, to) + 1);
  return { ids: new Set(range), anchor };
}

export function selectAll(order: Order, anchor: string | null): MarkSelection {
  const [first] = order;
  if (first === undefined) return EMPTY_SELECTION;
  return { ids: new Set(order), anchor: anchor && order.includes(anchor) ? anchor : first };
}

/** Drops marks that are gone; answers the very same selection when there are none. */
export function pruneSelection(
  selection: MarkSelection,
  existing: ReadonlySet<string>,
): MarkSelection {
  const ids = [...selection.ids].filter((id) => existing.has(id));
  const anchor = selection.anchor && existing.has(selection.anchor) ? selection.anchor : null;
  return ids.length === selection.ids.size && anchor === selection.anchor
    ? selection
    : { ids: new Set(ids), anchor };
}

export const selectedInOrder = ({ ids }: MarkSelection, order: Order): string[] =>
  order.filter((id) => ids.has(id));
