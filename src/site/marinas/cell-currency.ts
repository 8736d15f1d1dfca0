/** What is known of the chart cell that something was read from; an empty text counts as unknown. */
export interface CellCurrency {
  cellId?: string | null;
  edition?: number | null;
  updateNumber?: number | null;
  issueDate?: string | null;
  status?: string | null;
}

/** "US5MA1AM · ED12/UPD3 · ISSUED 2024-05-01", and the status of a cell that isn't current. */
export function formatCellCurrency(cell: CellCurrency): string {
  const { cellId, edition, updateNumber, issueDate, status } = cell;
  const update = updateNumber == null ? '' : `/UPD${updateNumber}`;
  const state = status?.toUpperCase();
  return [
    cellId?.toUpperCase(),
    edition != null && `ED${edition}${update}`,
    issueDate ? `ISSUED ${issueDate.toUpperCase()}` : 'ISSUE DATE NOT STATED',
    state !== 'CURRENT' && state,
  ]
    .filter(Boolean)
    .join(' · ');
}
