/** The rows of a long list that are drawn; `last` is the first one that isn't. */
export interface ListWindow {
  first: number;
  last: number;
}

export const LIST_WINDOWING = {
  /** Up to this many rows, all of them are drawn. */
  thresholdRows: 150,
  overscanRows: 12,
  unmeasuredRows: 40,
  estimatedRowPx: 50,
} as const;

/** What is seen of the list, from its own top. */
export interface ListView {
  topPx: number;
  heightPx: number;
  rowPx: number;
}

/** Null for the view while nothing has been measured. Pinned rows are always drawn. */
export function listWindow(
  count: number,
  view: ListView | null,
  pinned: readonly number[] = [],
): ListWindow {
  const { thresholdRows, overscanRows, unmeasuredRows } = LIST_WINDOWING;
  if (count <= thresholdRows) return { first: 0, last: count };
  if (!view) return { first: 0, last: unmeasuredRows };
  const from = Math.floor(view.topPx / view.rowPx) - overscanRows;
  const to = Math.ceil((view.topPx + view.heightPx) / view.rowPx) + overscanRows;
  const kept = pinned.filter((row) => row >= 0 && row < count);
  const last = Math.min(count, Math.max(to, 0, ...kept.map((row) => row + 1)));
  return { first: Math.max(0, Math.min(from, last - 1, ...kept)), last };
}
