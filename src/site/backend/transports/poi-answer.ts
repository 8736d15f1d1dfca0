import {
  asRecord,
  type Fields,
  finiteOrNull,
  membersOf,
  oneOf,
  readEach,
} from '../../../lib/unknown-values.ts';
import { type Box, filledTextOrNull, readBox, textList } from './answer-values.ts';

const COVERAGE_STATES = ['covered', 'partial', 'none'] as const;

/** How much of the asked box has charts, in the service's own words. */
export interface PoiCoverage {
  state: (typeof COVERAGE_STATES)[number];
  message: string;
  chartSources: readonly string[] | null;
}

/** A point of interest as the charts record it, under the wire's own names. */
export interface ChartedPoi {
  id: string;
  lon: number;
  lat: number;
  bbox: Box;
  name: string | null;
  category: string;
  layer: string;
  cell_id: string;
  chart_source: string;
  edition: number | null;
  update_number: number | null;
  issue_date: string | null;
  /** How many charted features it stands for. */
  members: number;
  distance_m: number | null;
}

export interface PoiDataset {
  source: 'ENC';
  derived_from: string;
  categories: readonly string[];
  updated_at: string | null;
}

export interface PoiAnswer {
  coverage: PoiCoverage;
  pois: readonly ChartedPoi[];
  totalCount: number;
  limit: number;
  offset: number;
  dataset: PoiDataset | null;
  attribution: string | null;
  disclaimer: string | null;
}

export class PoiWireError extends Error {
  override name = 'PoiWireError';
}

/** An answer that does not say what the charts cover cannot say that nothing is charted: it fails. */
export function readPoiAnswer(value: unknown): PoiAnswer {
  const body = asRecord(value);
  if (!body) throw new PoiWireError('The POI answer was not an object.');
  const coverage = readCoverage(body.coverage);
  if (!Array.isArray(body.pois)) throw new PoiWireError('The POI answer carried no list.');
  const pois = readEach(body.pois, readPoi);
  return {
    coverage,
    pois,
    totalCount: finiteOrNull(body.total_count) ?? pois.length,
    limit: finiteOrNull(body.limit) ?? pois.length,
    offset: finiteOrNull(body.offset) ?? 0,
    dataset: readDataset(asRecord(body.dataset)),
    attribution: filledTextOrNull(body.attribution),
    disclaimer: filledTextOrNull(body.disclaimer),
  };
}

export const poiAnswerTruncated = ({ totalCount, pois }: PoiAnswer): boolean =>
  totalCount > pois.length;

function readCoverage(value: unknown): PoiCoverage {
  const coverage = asRecord(value);
  if (!coverage) throw new PoiWireError('The POI answer carried no coverage state.');
  const state = oneOf(COVERAGE_STATES, coverage.state);
  if (!state) {
    throw new PoiWireError(`The POI answer's coverage state was unreadable: ${coverage.state}`);
  }
  const message = filledTextOrNull(coverage.message);
  if (message === null) {
    throw new PoiWireError("The POI answer's coverage state carried no message.");
  }
  const sources = coverage.chart_sources;
  return { state, message, chartSources: Array.isArray(sources) ? textList(sources) : null };
}

function readPoi(value: unknown): ChartedPoi | null {
  const entry = membersOf(value);
  const id = filledTextOrNull(entry.id);
  const lon = finiteOrNull(entry.lon);
  const lat = finiteOrNull(entry.lat);
  const bbox = readBox(entry.bbox);
  if (id === null || lon === null || lat === null || !bbox) return null;
  return {
    id,
    lon,
    lat,
    bbox,
    name: filledTextOrNull(entry.name),
    category: filledTextOrNull(entry.category) ?? '',
    layer: filledTextOrNull(entry.layer) ?? '',
    cell_id: filledTextOrNull(entry.cell_id) ?? '',
    chart_source: filledTextOrNull(entry.chart_source) ?? '',
    edition: finiteOrNull(entry.edition),
    update_number: finiteOrNull(entry.update_number),
    issue_date: filledTextOrNull(entry.issue_date),
    members: finiteOrNull(entry.members) ?? 1,
    distance_m: finiteOrNull(entry.distance_m),
  };
}

const readDataset = (dataset: Fields | null): PoiDataset | null =>
  dataset && {
    source: 'ENC',
    derived_from: filledTextOrNull(dataset.derived_from) ?? '',
    categories: textList(dataset.categories),
    updated_at: filledTextOrNull(dataset.updated_at),
  };
