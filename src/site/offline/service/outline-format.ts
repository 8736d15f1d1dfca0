import { isRecord, membersOf } from '../../../lib/unknown-values.ts';
import {
  countAboveZero,
  isCount,
  type OutlineBox,
  type Polygon,
  readBbox,
  readPolygons,
} from './catalogue-values.ts';

const OUTLINE_SCHEMA = 'zavo.offline-outline/1';
const OUTLINE_HREF = /^\/v1\/regions\/[\w%-]+\/outline$/;

/** Where a region's outline is to be had, and what it must be. */
export interface OutlineRef {
  href: string;
  bytes: number;
  /** 64 lower-case hexadecimal digits. */
  sha256: string;
  bbox: OutlineBox | null;
  cellCount: number;
  cellsWithoutCoverage: number;
}

/** The water that the cells of one build cover. */
export interface RegionOutline {
  region: string;
  buildId: string;
  polygons: readonly Polygon[];
  bbox: OutlineBox | null;
  cellCount: number;
  /** Names of cells that tell nothing of their coverage. */
  cellsWithoutCoverage: readonly string[];
  /** A coarser outline around the polygons. */
  extent: { polygons: readonly Polygon[]; bbox: OutlineBox } | null;
  tier: 'detail' | 'extent';
}

export function readOutlineRef(value: unknown): OutlineRef | null {
  if (!isRecord(value) || value.schema !== OUTLINE_SCHEMA) return null;
  const { href, sha256, cell_count: cellCount, cells_without_coverage: without } = value;
  const bytes = countAboveZero(value.bytes);
  const bbox = readBbox(value.bbox);
  const isSound =
    typeof href === 'string' &&
    OUTLINE_HREF.test(href) &&
    bytes !== null &&
    typeof sha256 === 'string' &&
    /^[\da-f]{64}$/i.test(sha256) &&
    (bbox !== null || value.bbox === null) &&
    isCount(cellCount) &&
    isCount(without) &&
    without <= cellCount;
  if (!isSound) return null;
  const digest = sha256.toLowerCase();
  return { href, bytes, sha256: digest, bbox, cellCount, cellsWithoutCoverage: without };
}

/** Null when it isn't the outline of this region and build. */
export function readOutlineFeature(
  value: unknown,
  region: string,
  buildId: string,
): RegionOutline | null {
  if (!isRecord(value) || value.type !== 'Feature' || !('geometry' in value)) return null;
  const {
    schema,
    cells,
    cells_without_coverage: without,
    coverage,
    ...names
  } = membersOf(value.properties);
  const isOurs = schema === OUTLINE_SCHEMA && names.region === region && names.build_id === buildId;
  if (!isOurs || !Array.isArray(cells) || !isTextList(without)) return null;
  const outline = { region, buildId, cellCount: cells.length, cellsWithoutCoverage: without };
  if (value.geometry === null) {
    return { ...outline, polygons: [], bbox: null, extent: null, tier: 'extent' };
  }
  const area = readArea(value);
  if (!area) return null;
  const { tier, extent } = membersOf(coverage);
  return tier === 'detail'
    ? { ...outline, ...area, extent: readArea(extent), tier }
    : { ...outline, ...area, extent: null, tier: 'extent' };
}

/** The members `geometry` and `bbox` that a feature and its extent both have. */
function readArea(value: unknown): { polygons: Polygon[]; bbox: OutlineBox } | null {
  const { geometry, bbox: given } = membersOf(value);
  const { type, coordinates } = membersOf(geometry);
  const polygons = type === 'MultiPolygon' ? readPolygons(coordinates) : null;
  const bbox = readBbox(given);
  return polygons && polygons.length > 0 && bbox ? { polygons, bbox } : null;
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string');
