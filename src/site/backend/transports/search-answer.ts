import * as v from 'valibot';
import {
  box,
  eachOf,
  eachOfList,
  finite,
  orNull,
  record,
  writtenText,
} from '../../../lib/schema.ts';
import type { Fields } from '../../../lib/unknown-values.ts';
import { numberOrNull, texts, wordsOrNone, wordsOrNull } from './answer-values.ts';

export const MATCH_KINDS = ['exact', 'prefix', 'all_words', 'substring', 'fuzzy'] as const;
export type MatchKind = (typeof MATCH_KINDS)[number];

/** A charted name that answers a search. */
const searchResult = v.pipe(
  record({
    name: writtenText,
    lon: finite,
    lat: finite,
    /** Its extent; for a point, a box without size. */
    bbox: box,
    /** The S-57 class of the feature layer it was found on. */
    layer: writtenText,
    kind: v.fallback(v.picklist(['place', 'object']), 'object'),
    class: wordsOrNull,
    rank: v.fallback(v.picklist(['primary', 'secondary']), 'secondary'),
    aliases: texts,
    lnam: wordsOrNone,
    cell_id: wordsOrNone,
    chart_source: wordsOrNone,
    edition: numberOrNull,
    update_number: numberOrNull,
    issue_date: wordsOrNull,
    scale: numberOrNull,
    scamin: numberOrNull,
    /** The distance from the point that the search was near to; null without one. */
    distance_m: numberOrNull,
    bearing_deg: numberOrNull,
    match: v.fallback(v.picklist(MATCH_KINDS), 'fuzzy'),
  }),
  v.transform(
    ({
      class: klass,
      cell_id: cellId,
      chart_source: chartSource,
      update_number: updateNumber,
      issue_date: issueDate,
      distance_m: distanceM,
      bearing_deg: bearingDeg,
      ...result
    }) => ({
      ...result,
      klass: klass ?? result.layer,
      ...{ cellId, chartSource, updateNumber, issueDate, distanceM, bearingDeg },
    }),
  ),
);
export type SearchResult = v.InferOutput<typeof searchResult>;

/** The place searched near lies outside every chart: ranges from it would mean nothing. */
const searchCoverage = v.pipe(
  record({
    covered: v.literal(false),
    message: writtenText,
    chart_sources: orNull(eachOfList(v.string())),
  }),
  v.transform(({ chart_sources: chartSources, ...coverage }) => ({
    ...coverage,
    code: 'outside_coverage' as const,
    chartSources,
  })),
);

const searchAnswer = v.pipe(
  record({
    results: eachOf(searchResult),
    total_count: numberOrNull,
    limit: numberOrNull,
    offset: v.fallback(finite, 0),
    coverage: orNull(searchCoverage),
    attribution: wordsOrNull,
    disclaimer: wordsOrNull,
  }),
  v.transform(({ total_count: totalCount, limit, ...answer }) => ({
    ...answer,
    totalCount: totalCount ?? answer.results.length,
    limit: limit ?? answer.results.length,
  })),
);
export type SearchAnswer = v.InferOutput<typeof searchAnswer>;

export const readSearchAnswer = (body: Fields): SearchAnswer => v.parse(searchAnswer, body);

/** Tells the rows of one answer apart, and finds the same place again in another. */
export const searchResultKey = ({ chartSource, layer, name, lon, lat }: SearchResult): string =>
  [chartSource, layer, name, lon.toFixed(4), lat.toFixed(4)].join('\u0000');
