import { CELLS, SAMPLE_EDITION } from '../../sample-harbour/cells.ts';
import { type ChartFeature, readFeatureFile } from '../../tiling/feature-files.ts';
import { chartSourceOf } from './producers.ts';

/** The chart cell that a feature stands in; null is what its file doesn't tell. */
export interface ChartCell {
  cell_id: string;
  edition: number | null;
  update_number: number | null;
  /** ISO 8601. */
  issue_date: string | null;
  /** Denominator of the scale that it is drawn for. */
  scale: number | null;
  /** Whose chart it is, as a user reads it. */
  chart_source: string;
}

export interface ChartedFeature extends ChartFeature {
  cell: ChartCell;
}

/** Every feature of the charts in the files, one cell after another; land and world aren't charted. */
export async function* readChartedFeatures(
  featureFiles: readonly string[],
): AsyncGenerator<ChartedFeature> {
  const cells = new Map<string, ChartCell>();
  for (const file of featureFiles) {
    for (const feature of await readFeatureFile(file)) {
      const { _cell_id: id } = feature.properties;
      if (typeof id !== 'string') continue;
      const cell = cells.get(id) ?? describeCell(id);
      cells.set(id, cell);
      yield { ...feature, cell };
    }
  }
}

function describeCell(id: string): ChartCell {
  const sample = CELLS.find(({ name }) => name === id);
  return {
    cell_id: id,
    ...(sample
      ? { ...SAMPLE_EDITION, scale: sample.scale }
      : { edition: null, update_number: null, issue_date: null, scale: null }),
    chart_source: chartSourceOf(id),
  };
}
