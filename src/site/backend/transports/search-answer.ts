import {
  type Fields,
  finiteOrNull,
  membersOf,
  oneOf,
  readEach,
} from '../../../lib/unknown-values.ts';
import { type Box, filledTextOrNull, readBox, textList } from './answer-values.ts';

const RESULT_KINDS = ['place', 'object'] as const;
const RESULT_RANKS = ['primary', 'secondary'] as const;
export const MATCH_KINDS = ['exact', 'prefix', 'all_words', 'substring', 'fuzzy'] as const;
export type MatchKind = (typeof MATCH_KINDS)[number];

/** A charted name that answers a search. */
export interface SearchResult {
  name: string;
  lon: number;
  lat: number;
  /** Its extent; for a point, a box without size. */
  bbox: Box;
  /** The S-57 class of the feature layer it was found on. */
  layer: string;
  kind: (typeof RESULT_KINDS)[number];
  klass: string;
  rank: (typeof RESULT_RANKS)[number];
  aliases: readonly string[];
  lnam: string;
  cellId: string;
  chartSource: string;
  edition: number | null;
  updateNumber: number | null;
  issueDate: string | null;
  scale: number | null;
  scamin: number | null;
  /** The distance from the point that the search was near to; null without one. */
  distanceM: number | null;
  bearingDeg: number | null;
  match: MatchKind;
}

/** The place searched near lies outside every chart: ranges from it would mean nothing. */
export interface SearchCoverage {
  covered: false;
  code: 'outside_coverage';
  message: string;
  chartSources: readonly string[] | null;
}

export interface SearchAnswer {
  results: readonly SearchResult[];
  totalCount: number;
  limit: number;
  offset: number;
  coverage: SearchCoverage | null;
  attribution: string | null;
  disclaimer: string | null;
}

export function readSearchAnswer(body: Fields): SearchAnswer {
  const results = readEach(body.results, readResult);
  return {
    results,
    totalCount: finiteOrNull(body.total_count) ?? results.length,
    limit: finiteOrNull(body.limit) ?? results.length,
    offset: finiteOrNull(body.offset) ?? 0,
    coverage: readCoverage(membersOf(body.coverage)),
    attribution: filledTextOrNull(body.attribution),
    disclaimer: filledTextOrNull(body.disclaimer),
  };
}

/** Tells the rows of one answer apart, and finds the same place again in another. */
export const searchResultKey = ({ chartSource, layer, name, lon, lat }: SearchResult): string =>
  [chartSource, layer, name, lon.toFixed(4), lat.toFixed(4)].join('\u0000');

function readResult(value: unknown): SearchResult | null {
  const entry = membersOf(value);
  const name = filledTextOrNull(entry.name);
  const layer = filledTextOrNull(entry.layer);
  const lon = finiteOrNull(entry.lon);
  const lat = finiteOrNull(entry.lat);
  const bbox = readBox(entry.bbox);
  if (name === null || layer === null || lon === null || lat === null || !bbox) return null;
  return {
    name,
    lon,
    lat,
    bbox,
    layer,
    kind: oneOf(RESULT_KINDS, entry.kind) ?? 'object',
    klass: filledTextOrNull(entry.class) ?? layer,
    rank: oneOf(RESULT_RANKS, entry.rank) ?? 'secondary',
    aliases: textList(entry.aliases),
    lnam: filledTextOrNull(entry.lnam) ?? '',
    cellId: filledTextOrNull(entry.cell_id) ?? '',
    chartSource: filledTextOrNull(entry.chart_source) ?? '',
    edition: finiteOrNull(entry.edition),
    updateNumber: finiteOrNull(entry.update_number),
    issueDate: filledTextOrNull(entry.issue_date),
    scale: finiteOrNull(entry.scale),
    scamin: finiteOrNull(entry.scamin),
    distanceM: finiteOrNull(entry.distance_m),
    bearingDeg: finiteOrNull(entry.bearing_deg),
    match: oneOf(MATCH_KINDS, entry.match) ?? 'fuzzy',
  };
}

function readCoverage(coverage: Fields): SearchCoverage | null {
  const message = filledTextOrNull(coverage.message);
  if (coverage.covered !== false || message === null) return null;
  const sources = coverage.chart_sources;
  return {
    covered: false,
    code: 'outside_coverage',
    message,
    chartSources: Array.isArray(sources) ? textList(sources) : null,
  };
}
