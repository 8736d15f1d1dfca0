import type { ChartedPoi } from '../backend/transports/poi-answer.ts';
import { formatCellCurrency } from './cell-currency.ts';
import { MARINA_WORDS } from './marina-words.ts';

/** A charted marina as the card of a place tells of it. */
export interface ChartedFacility {
  id: string;
  name: string;
  isNamed: boolean;
  source: string;
  /** Which chart cell says so, and how new it is. */
  currency: string;
  membersNote: string | null;
  distanceMetres: number;
}

export function toChartedFacility(poi: ChartedPoi, distanceMetres: number): ChartedFacility {
  const { id, name, chart_source, cell_id, edition, update_number, issue_date, members } = poi;
  return {
    id,
    name: name ?? MARINA_WORDS.unnamed,
    isNamed: name !== null,
    source: chart_source || MARINA_WORDS.noSource,
    currency: formatCellCurrency({
      cellId: cell_id,
      edition,
      updateNumber: update_number,
      issueDate: issue_date,
    }),
    membersNote: members > 1 ? MARINA_WORDS.members(members) : null,
    distanceMetres,
  };
}
