/*
 * Checks what the service says about region outlines and turns it into the shapes used here. The
 * catalogue's reference to an outline is read first and says where to fetch it and which checksum
 * it must have. The fetched feature then goes through readOutlineFeature, which accepts it only
 * for the expected region and build.
 */
import * as v from 'valibot';
import { count, orNull, readerOf, record } from '../../../lib/schema.ts';
import {
  countAboveZero,
  type OutlineBox,
  outlineBox,
  type Polygon,
  polygons,
} from './catalogue-values.ts';

const OUTLINE_SCHEMA = 'zavo.offline-outline/1';
/**
 * The path is appended to the service's base address and asked for with the token, so just one
 * name may vary. '/v1/regions/ENC-bay/outline' passes; a further slash, a query or another host
 * doesn't.
 */
const OUTLINE_HREF = /^\/v1\/regions\/[\w%-]+\/outline$/;

/** Where a region's outline is to be had, and what it must be. */
export const outlineRef = v.pipe(
  record({
    schema: v.literal(OUTLINE_SCHEMA),
    href: v.pipe(v.string(), v.regex(OUTLINE_HREF)),
    bytes: countAboveZero,
    sha256: v.pipe(v.string(), v.regex(/^[\da-f]{64}$/i), v.toLowerCase()),
    bbox: v.nullable(outlineBox),
    cell_count: count,
    cells_without_coverage: count,
  }),
  v.check((ref) => ref.cells_without_coverage <= ref.cell_count),
  v.transform(({ schema: _, cell_count, cells_without_coverage, ...ref }) => ({
    ...ref,
    cellCount: cell_count,
    cellsWithoutCoverage: cells_without_coverage,
  })),
);
export type OutlineRef = v.InferOutput<typeof outlineRef>;
export const readOutlineRef = readerOf(outlineRef);

/** What a feature and its extent both have. */
const area = {
  geometry: record({ type: v.literal('MultiPolygon'), coordinates: polygons }),
  bbox: outlineBox,
};
const extent = record(area);

const properties = record({
  schema: v.literal(OUTLINE_SCHEMA),
  region: v.string(),
  build_id: v.string(),
  cells: v.array(v.unknown()),
  /** Names of cells that tell nothing of their coverage. */
  cells_without_coverage: v.array(v.string()),
  /** A coarser outline around the polygons. */
  coverage: orNull(record({ tier: v.literal('detail'), extent: orNull(extent) })),
});

const feature = { type: v.literal('Feature'), properties };
/**
 * An outline without any water has a null geometry and needs no box, while a drawn one must have
 * both polygons and box. Hence two readers, tried in turn.
 */
const readEmpty = readerOf(record({ ...feature, geometry: v.null() }));
const readDrawn = readerOf(record({ ...feature, ...area }));

/** The water that the cells of one build cover. */
export interface RegionOutline {
  region: string;
  buildId: string;
  polygons: readonly Polygon[];
  bbox: OutlineBox | null;
  /**
   * Counts all the cells of the build, including those listed as without coverage.
   */
  cellCount: number;
  cellsWithoutCoverage: readonly string[];
  extent: { polygons: readonly Polygon[]; bbox: OutlineBox } | null;
  /**
   * 'detail' as soon as the feature has a coverage member, even if the extent in it is null;
   * otherwise 'extent'.
   */
  tier: 'detail' | 'extent';
}

/** Null when it isn't the outline of this region and build. */
export function readOutlineFeature(
  value: unknown,
  region: string,
  buildId: string,
): RegionOutline | null {
  const read = readEmpty(value) ?? readDrawn(value);
  // Also catches a value that neither reader accepted, since its region is then undefined.
  if (read?.properties.region !== region || read.properties.build_id !== buildId) return null;
  const { cells, cells_without_coverage: cellsWithoutCoverage, coverage } = read.properties;
  const outline = { region, buildId, cellCount: cells.length, cellsWithoutCoverage };
  if (!read.geometry) {
    return { ...outline, polygons: [], bbox: null, extent: null, tier: 'extent' };
  }
  const extent = coverage?.extent ?? null;
  const tier = coverage ? 'detail' : 'extent';
  return { ...outline, ...drawn(read), extent: extent && drawn(extent), tier };
}

const drawn = ({ geometry, bbox }: v.InferOutput<typeof extent>) => ({
  polygons: geometry.coordinates,
  bbox,
});
