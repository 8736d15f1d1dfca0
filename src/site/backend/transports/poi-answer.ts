/*
 * Reads the answer to a question about charted points of interest and fails with `PoiWireError`
 * when its frame cannot be relied on. The body must be an object with a known coverage state, a
 * message and a list. Past that the reading is lenient: counts, dataset and notes may be missing.
 * Coverage is read before the list, so an empty list never stands without word of what the charts
 * cover.
 */
import * as v from 'valibot';
import {
  box,
  eachOfList,
  finite,
  orNull,
  readerOf,
  record,
  writtenText,
} from '../../../lib/schema.ts';
import { asRecord, oneOf, readEach } from '../../../lib/unknown-values.ts';
import { numberOrNull, texts, wordsOrNone, wordsOrNull } from './answer-values.ts';

/**
 * Both the type of `state` and the check in `readCoverage` come from this list, so a new state is
 * added here alone.
 */
const COVERAGE_STATES = ['covered', 'partial', 'none'] as const;

/** How much of the asked box has charts, in the service's own words. */
export interface PoiCoverage {
  state: (typeof COVERAGE_STATES)[number];
  message: string;
  chartSources: readonly string[] | null;
}

/** A point of interest as the charts record it, under the wire's own names. */
const chartedPoi = record({
  id: writtenText,
  lon: finite,
  lat: finite,
  bbox: box,
  name: wordsOrNull,
  category: wordsOrNone,
  layer: wordsOrNone,
  cell_id: wordsOrNone,
  chart_source: wordsOrNone,
  edition: numberOrNull,
  update_number: numberOrNull,
  issue_date: wordsOrNull,
  /** How many charted features it stands for. */
  members: v.fallback(finite, 1),
  distance_m: numberOrNull,
});
export type ChartedPoi = v.InferOutput<typeof chartedPoi>;

/**
 * `source` is set here and not read from the answer.
 */
const poiDataset = v.pipe(
  record({ derived_from: wordsOrNone, categories: texts, updated_at: wordsOrNull }),
  v.transform((dataset) => ({ source: 'ENC' as const, ...dataset })),
);

const rest = record({
  total_count: numberOrNull,
  limit: numberOrNull,
  offset: v.fallback(finite, 0),
  dataset: orNull(poiDataset),
  attribution: wordsOrNull,
  disclaimer: wordsOrNull,
});

/**
 * The two counts may be null on the wire; they are taken out here and declared again as plain
 * numbers, which `readPoiAnswer` fills in.
 */
export interface PoiAnswer extends Omit<v.InferOutput<typeof rest>, 'total_count' | 'limit'> {
  coverage: PoiCoverage;
  pois: readonly ChartedPoi[];
  totalCount: number;
  limit: number;
}

/**
 * A class of its own lets callers tell an unreadable answer from other errors.
 */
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
  // A missing count or limit is replaced by the length of the list that was read, so later code
  // need not deal with null.
  const { total_count: totalCount, limit, ...others } = v.parse(rest, body);
  return {
    ...others,
    coverage,
    pois,
    totalCount: totalCount ?? pois.length,
    limit: limit ?? pois.length,
  };
}

const readPoi = readerOf(chartedPoi);

/**
 * A total of 40 with 25 points is truncated. Without a total from the service both numbers are
 * equal, and the answer counts as whole.
 */
export const poiAnswerTruncated = ({ totalCount, pois }: PoiAnswer): boolean =>
  totalCount > pois.length;

function readCoverage(value: unknown): PoiCoverage {
  const coverage = asRecord(value);
  if (!coverage) throw new PoiWireError('The POI answer carried no coverage state.');
  const state = oneOf(COVERAGE_STATES, coverage.state);
  if (!state) {
    throw new PoiWireError(`The POI answer's coverage state was unreadable: ${coverage.state}`);
  }
  // The message is required for 'covered' as well, since `PoiCoverage` promises a text for any
  // state.
  const message = v.parse(wordsOrNull, coverage.message);
  if (message === null) {
    throw new PoiWireError("The POI answer's coverage state carried no message.");
  }
  return { state, message, chartSources: v.parse(chartSources, coverage.chart_sources) };
}

/**
 * Missing sources give null and do not fail the answer, unlike a missing state or message.
 */
const chartSources = orNull(eachOfList(v.string()));
