/*
 * Gathers coverage, named places, marinas and issue dates from a stream of chart features in a
 * single pass. The features are sorted into lists first, and `placesOf` turns them into places
 * once the stream has ended.
 */
import type { ChartedFeature } from '../../charts/charted-features.ts';
import { type Box, boxOf } from './box.ts';
import { type ChartedPlace, codesOf, placesOf } from './places.ts';

/** What the backend knows of the charts, to answer questions about places. */
export interface ChartIndex {
  /** Where there are charts. */
  coverage: readonly { bbox: Box; source: string }[];
  named: readonly ChartedPlace[];
  marinas: readonly ChartedPlace[];
  /** The newest issue date of all charts. */
  issueDate: string | null;
  attribution: string;
  disclaimer: string;
}

/** The harbour facility's category for yachts. */
const YACHT_HARBOUR = '5';

export async function readChartIndex(features: AsyncIterable<ChartedFeature>): Promise<ChartIndex> {
  const coverage: { bbox: Box; source: string }[] = [];
  const named: ChartedFeature[] = [];
  const marinas: ChartedFeature[] = [];
  const dates = new Set<string>();
  for await (const feature of features) {
    const { class: layer, properties, cell } = feature;
    if (cell.issue_date !== null) dates.add(cell.issue_date);
    // `Number` lets the code match whether it is stored as a number or as text.
    if (layer === 'M_COVR' && Number(properties.CATCOV) === 1) {
      coverage.push({ bbox: boxOf(feature.geometry), source: cell.chart_source });
    }
    // Not exclusive: a yacht harbour with a name lands in both lists.
    if (properties.OBJNAM) named.push(feature);
    const isFacility = layer.toUpperCase() === 'HRBFAC';
    if (isFacility && codesOf(properties.CATHAF).includes(YACHT_HARBOUR)) marinas.push(feature);
  }
  return {
    coverage,
    named: placesOf(named),
    marinas: placesOf(marinas),
    issueDate: [...dates].sort().at(-1) ?? null,
    attribution: [...new Set(coverage.map(({ source }) => source))].join(' · '),
    disclaimer: 'Not for navigation.',
  };
}
