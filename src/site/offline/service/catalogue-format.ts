import { isRecord, listOf, membersOf, readEach } from '../../../lib/unknown-values.ts';
import {
  type CellCount,
  countAboveZero,
  filledText,
  isCount,
  type OutlineBox,
  readBbox,
  readCells,
} from './catalogue-values.ts';
import { type OutlineRef, readOutlineRef } from './outline-format.ts';

/** The land base is drawn from chart features of others; it is no chart. */
const LAND_SOURCE = 'ZAVO_LAND';

export interface RegionEntry {
  region: string;
  buildId: string;
  buildTag: string;
  /** Null when the build isn't there in the browser format. */
  pmtilesBytes: number | null;
  mbtilesBytes: number;
  outline: OutlineRef | null;
}

/** One pack on offer: all charts of a producer, or an area's share of them. */
export interface CatalogueBundle extends RegionEntry {
  /** The tile set that the pack serves. */
  source: string;
  kind: 'producer' | 'area';
  area: string | null;
  dataClass: 'chart' | 'derived-basemap';
  name: string | null;
  group: string | null;
  bbox: OutlineBox | null;
  cells: CellCount | null;
}

/** Bundles of one stretch of coast that are taken along together. */
export interface CatalogueArea {
  area: string;
  name: string | null;
  group: string | null;
  areaRev: number | null;
  members: readonly string[];
  sources: readonly string[];
  bytes: { mbtiles: number; pmtiles: number | null };
  outlines: readonly OutlineRef[];
}

export interface OfflineCatalogue {
  regions: readonly RegionEntry[];
  bundles: readonly CatalogueBundle[];
  areas: readonly CatalogueArea[];
}

/** Where a pack is to be had now, and what it must be. */
export interface BundleAnswer {
  signedUrl: string;
  bytes: number;
  sha256: string | null;
  buildId: string;
  buildTag: string;
  source: string | null;
}

/** What can't be read is left out; the rest still counts. */
export function readCatalogue(value: unknown): OfflineCatalogue {
  const answer = membersOf(value);
  const regions = readEach(answer.regions, readRegionEntry);
  if (!Array.isArray(answer.bundles)) {
    return { regions, bundles: readEach(answer.regions, producerBundleOf), areas: [] };
  }
  const bundles = readEach(answer.bundles, readBundle);
  const known = new Map(bundles.map((bundle) => [bundle.region, bundle]));
  const areas = new Map<string, CatalogueArea>();
  for (const area of readEach(answer.areas, (entry) => readAreaEntry(entry, known))) {
    if (!areas.has(area.area)) areas.set(area.area, area);
  }
  return { regions, bundles, areas: [...areas.values()] };
}

export function readRegionEntry(value: unknown): RegionEntry | null {
  const entry = membersOf(value);
  const region = filledText(entry.region);
  const buildId = filledText(entry.build_id);
  const { mbtiles, pmtiles } = membersOf(entry.formats);
  const mbtilesBytes = [entry.mbtiles_bytes, entry.total_bytes, membersOf(mbtiles).bytes].find(
    (bytes) => Number.isFinite(bytes),
  ) as number | undefined;
  if (region === null || buildId === null || mbtilesBytes === undefined) return null;
  const { bytes } = membersOf(pmtiles);
  return {
    region,
    buildId,
    buildTag: filledText(entry.build_tag) ?? buildId,
    pmtilesBytes: isSize(bytes) ? bytes : null,
    mbtilesBytes,
    outline: readOutlineRef(entry.outline),
  };
}

/** An entry of the older answers, which know whole producers only. */
function producerBundleOf(value: unknown): CatalogueBundle | null {
  const entry = readRegionEntry(value);
  if (!entry) return null;
  return { ...entry, source: entry.region, ...NO_AREA, ...describe(value, entry.region) };
}

const NO_AREA = { kind: 'producer', area: null, group: null } as const;

function readBundle(value: unknown): CatalogueBundle | null {
  if (!isRecord(value)) return null;
  const bundle = filledText(value.bundle);
  const region = filledText(value.region);
  if (bundle && region && bundle !== region) return null;
  const entry = readRegionEntry({ ...value, region: bundle ?? region });
  const source = filledText(value.source);
  if (!entry || !source) return null;
  const { kind = null } = value;
  const described = { ...entry, source, ...describe(value, source) };
  if (kind === 'area') {
    return { ...described, kind, area: filledText(value.area), group: filledText(value.group) };
  }
  const isProducer = kind === null || kind === 'producer';
  return isProducer && source === entry.region ? { ...described, ...NO_AREA } : null;
}

function describe(value: unknown, source: string) {
  const { name, bbox, cells, data_class: dataClass } = membersOf(value);
  const isDerived = dataClass === 'derived-basemap' || source === LAND_SOURCE;
  return {
    dataClass: isDerived ? ('derived-basemap' as const) : ('chart' as const),
    name: filledText(name),
    bbox: readBbox(bbox),
    cells: readCells(cells),
  };
}

export function readAreaEntry(
  value: unknown,
  bundles: ReadonlyMap<string, CatalogueBundle>,
): CatalogueArea | null {
  if (!isRecord(value)) return null;
  const area = filledText(value.area);
  const named = listOf(value.members);
  const members = named.flatMap((member) => bundles.get(member as string) ?? []);
  const isSound =
    area !== null &&
    members.length > 0 &&
    members.length === named.length &&
    new Set(members).size === members.length &&
    members.every((member) => member.kind === 'area' && member.area === area) &&
    members.some(({ dataClass }) => dataClass === 'chart') &&
    agrees(value.sources, members);
  const { mbtiles, pmtiles } = membersOf(value.bytes);
  const mbtilesBytes = countAboveZero(mbtiles);
  if (!isSound || mbtilesBytes === null) return null;
  const inBrowsers = members.every(({ pmtilesBytes }) => pmtilesBytes !== null);
  return {
    area,
    name: filledText(value.name),
    group: filledText(value.group),
    areaRev: isCount(value.area_rev) ? value.area_rev : null,
    members: members.map(({ region }) => region),
    sources: members.map(({ source }) => source),
    bytes: { mbtiles: mbtilesBytes, pmtiles: inBrowsers ? countAboveZero(pmtiles) : null },
    outlines: readEach(value.outlines, readOutlineRef),
  };
}

/** A list of sources repeats those of the members; there may be none. */
const agrees = (sources: unknown, members: readonly CatalogueBundle[]): boolean =>
  !Array.isArray(sources) ||
  (sources.length === members.length && members.every(({ source }, i) => source === sources[i]));

export function readBundleAnswer(value: unknown): BundleAnswer | null {
  const answer = membersOf(value);
  const signedUrl = filledText(answer.signed_url);
  const buildId = filledText(answer.build_id);
  if (signedUrl === null || buildId === null || !isSize(answer.bytes)) return null;
  return {
    signedUrl,
    bytes: answer.bytes,
    sha256: filledText(answer.sha256),
    buildId,
    buildTag: filledText(answer.build_tag) ?? buildId,
    source: filledText(answer.source),
  };
}

const isSize = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;
