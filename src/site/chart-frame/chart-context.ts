import { isFiniteNumber } from '../../lib/unknown-values.ts';
import type { ComplexityLevel } from '../preferences/chart-detail.ts';

/** What a chart issue tells of the place that it is about. */
export type ChartContext = {
  lat?: number;
  lon?: number;
  zoom?: number;
  complexity?: ComplexityLevel;
  /** Charts from a region on the device rather than from the network. */
  offline?: boolean;
  cells?: readonly ReportedCell[];
  accuracy_m?: number;
  object?: ReportedObject;
};

type ReportedCell = {
  cell_id: string;
  edition?: number;
  update_number?: number;
  issue_date?: string;
  chart_source?: string;
};

type ReportedObject = {
  class?: string;
  name?: string;
  depth_m?: number;
};

/** The context of an inspected point: where it is and which chart cells were read there. */
export const buildReportChartContext = (
  inspected: { lat: number; lon: number; cellIds: readonly string[] },
  view: Pick<ChartContext, 'zoom' | 'complexity' | 'offline'> = {},
): ChartContext => ({
  lat: inspected.lat,
  lon: inspected.lon,
  ...view,
  cells: inspected.cellIds.map((cell_id) => ({ cell_id })),
});

/** All that a context tells, one line each, so that the sender sees what goes along. */
export function describeChartContext(context: ChartContext): string[] {
  const { complexity, offline, cells = [], object } = context;
  return [
    describePosition(context),
    ...(complexity ? [`Chart detail setting — ${complexity}`] : []),
    ...(offline === undefined
      ? []
      : [offline ? 'Charts from your offline download' : 'Charts from the network']),
    ...cells.flatMap((cell) => prefixed('Chart ', partsOf(cell)) ?? []),
    ...(object ? [describeObject(object)] : []),
  ];
}

function describePosition({ lat, lon, accuracy_m: accuracy }: ChartContext): string {
  if (!isFiniteNumber(lat) || !isFiniteNumber(lon)) return 'Position — not available';
  const radius = accuracy === undefined ? '' : ` (±${Math.round(accuracy)} m)`;
  return `Position ${lat.toFixed(5)}, ${lon.toFixed(5)}${radius}`;
}

function partsOf({ cell_id, edition, update_number, issue_date, chart_source }: ReportedCell) {
  const isIssueKnown = edition !== undefined || update_number !== undefined;
  return [
    cell_id,
    isIssueKnown && `ED${edition ?? '?'}/UPD${update_number ?? '?'}`,
    issue_date && `issued ${issue_date}`,
    chart_source,
  ];
}

const describeObject = ({ class: type, name, depth_m: depth }: ReportedObject): string =>
  prefixed('The spot you clicked — ', [type, name, depth !== undefined && `${depth} m`]) ??
  'The spot you clicked — nothing identified';

function prefixed(start: string, parts: readonly (string | false | undefined)[]): string | null {
  const known = parts.filter(Boolean);
  return known.length > 0 ? `${start}${known.join(' · ')}` : null;
}
