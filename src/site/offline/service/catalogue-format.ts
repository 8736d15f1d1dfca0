import * as v from 'valibot';
import { eachOf, filledText, finite, orNull, readerOf, record } from '../../../lib/schema.ts';
import { membersOf, readEach } from '../../../lib/unknown-values.ts';
import {
  type CellCount,
  cellCount,
  countAboveZero,
  type OutlineBox,
  outlineBox,
  wholeCount,
} from './catalogue-values.ts';
import { type OutlineRef, outlineRef } from './outline-format.ts';

/** The land base is drawn from chart features of others; it is no chart. */
const LAND_SOURCE = 'ZAVO_LAND';

const textOrNull = orNull(filledText);
const bytesAboveZero = v.pipe(finite, v.gtValue(0));
const sized = v.fallback(record({ bytes: orNull(finite) }), { bytes: null });
const NO_FORMATS = { mbtiles: { bytes: null }, pmtiles: { bytes: null } };

const regionEntry = record({
  region: filledText,
  build_id: filledText,
  build_tag: textOrNull,
  mbtiles_bytes: orNull(finite),
  total_bytes: orNull(finite),
  formats: v.fallback(record({ mbtiles: sized, pmtiles: sized }), NO_FORMATS),
  outline: orNull(outlineRef),
});
const readEntry = readerOf(regionEntry);

export interface RegionEntry {
  region: string;
  buildId: string;
  buildTag: string;
  /** Null when the build isn't there in the browser format. */
  pmtilesBytes: number | null;
  mbtilesBytes: number;
  outline: OutlineRef | null;
}

export function readRegionEntry(value: unknown): RegionEntry | null {
  const entry = readEntry(value);
  if (!entry) return null;
  const { region, build_id: buildId, formats, outline } = entry;
  const mbtilesBytes = entry.mbtiles_bytes ?? entry.total_bytes ?? formats.mbtiles.bytes;
  const { bytes } = formats.pmtiles;
  if (mbtilesBytes === null) return null;
  return {
    region,
    buildId,
    buildTag: entry.build_tag ?? buildId,
    pmtilesBytes: bytes !== null && bytes > 0 ? bytes : null,
    mbtilesBytes,
    outline,
  };
}

const readDescription = readerOf(
  record({
    name: textOrNull,
    bbox: orNull(outlineBox),
    cells: orNull(cellCount),
    data_class: orNull(v.string()),
  }),
);

const readPlaceInCatalogue = readerOf(
  record({
    bundle: textOrNull,
    region: textOrNull,
    source: filledText,
    kind: v.nullish(v.picklist(['producer', 'area']), null),
    area: textOrNull,
    group: textOrNull,
  }),
);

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

const NO_AREA = { kind: 'producer', area: null, group: null } as const;

/** An entry of the older answers, which know whole producers only. */
function producerBundleOf(value: unknown): CatalogueBundle | null {
  const entry = readRegionEntry(value);
  return entry && { ...describe(value, entry, entry.region), ...NO_AREA };
}

function readBundle(value: unknown): CatalogueBundle | null {
  const place = readPlaceInCatalogue(value);
  if (!place) return null;
  const { bundle, region, source, kind, area, group } = place;
  if (bundle && region && bundle !== region) return null;
  const entry = readRegionEntry({ ...membersOf(value), region: bundle ?? region });
  if (!entry) return null;
  const described = describe(value, entry, source);
  if (kind === 'area') return { ...described, kind, area, group };
  return source === entry.region ? { ...described, ...NO_AREA } : null;
}

function describe(value: unknown, entry: RegionEntry, source: string) {
  const { name = null, bbox = null, cells = null, data_class } = readDescription(value) ?? {};
  const isDerived = data_class === 'derived-basemap' || source === LAND_SOURCE;
  const dataClass = isDerived ? ('derived-basemap' as const) : ('chart' as const);
  return { ...entry, source, dataClass, name, bbox, cells };
}

const readArea = readerOf(
  record({
    area: filledText,
    name: textOrNull,
    group: textOrNull,
    area_rev: orNull(wholeCount),
    members: v.pipe(v.array(v.string()), v.nonEmpty()),
    /** Repeats those of the members; there may be none. */
    sources: orNull(v.array(v.unknown())),
    bytes: record({ mbtiles: countAboveZero, pmtiles: orNull(countAboveZero) }),
    outlines: eachOf(outlineRef),
  }),
);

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

export function readAreaEntry(
  value: unknown,
  bundles: ReadonlyMap<string, CatalogueBundle>,
): CatalogueArea | null {
  const read = readArea(value);
  if (!read) return null;
  const { area, members: named, sources: given, area_rev: areaRev, bytes, ...about } = read;
  const members = named.flatMap((member) => bundles.get(member) ?? []);
  const sources = members.map(({ source }) => source);
  const isSound =
    members.length === named.length &&
    new Set(members).size === members.length &&
    members.every((member) => member.kind === 'area' && member.area === area) &&
    members.some(({ dataClass }) => dataClass === 'chart') &&
    (!given || (given.length === sources.length && sources.every((each, i) => each === given[i])));
  if (!isSound) return null;
  const inBrowsers = members.every(({ pmtilesBytes }) => pmtilesBytes !== null);
  return {
    ...about,
    area,
    areaRev,
    members: members.map(({ region }) => region),
    sources,
    bytes: { mbtiles: bytes.mbtiles, pmtiles: inBrowsers ? bytes.pmtiles : null },
  };
}

export interface OfflineCatalogue {
  regions: readonly RegionEntry[];
  bundles: readonly CatalogueBundle[];
  areas: readonly CatalogueArea[];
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

/** Where a pack is to be had now, and what it must be. */
const bundleAnswer = v.pipe(
  record({
    signed_url: filledText,
    bytes: bytesAboveZero,
    sha256: textOrNull,
    build_id: filledText,
    build_tag: textOrNull,
    source: textOrNull,
  }),
  v.transform(({ signed_url: signedUrl, build_id: buildId, build_tag: buildTag, ...answer }) => ({
    ...answer,
    signedUrl,
    buildId,
    buildTag: buildTag ?? buildId,
  })),
);
export type BundleAnswer = v.InferOutput<typeof bundleAnswer>;
export const readBundleAnswer = readerOf(bundleAnswer);
