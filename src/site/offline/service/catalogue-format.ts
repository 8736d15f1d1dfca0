/*
 * Reads the service's untyped answers into typed entries, giving null for what can't be used. An
 * answer with a list of bundles is read bundle by bundle, and its areas are then checked against
 * those bundles; one without is taken as the older form, where each region is a whole producer.
 * Both ways share the reading of the build and end in the same describing step. The answer for a
 * single download is read on its own, by a schema that also renames its fields.
 */
import * as v from 'valibot';
import {
  count,
  eachOf,
  filledText,
  finite,
  orNull,
  readerOf,
  record,
} from '../../../lib/schema.ts';
import { membersOf, readEach } from '../../../lib/unknown-values.ts';
import {
  type CellCount,
  cellCount,
  countAboveZero,
  type OutlineBox,
  outlineBox,
} from './catalogue-values.ts';
import { type OutlineRef, outlineRef } from './outline-format.ts';

/** The land base is drawn from chart features of others; it is no chart. */
const LAND_SOURCE = 'ZAVO_LAND';

const textOrNull = orNull(filledText);
const bytesAboveZero = v.pipe(finite, v.gtValue(0));
/**
 * A malformed format counts as one without a size, so it doesn't cost the whole entry.
 */
const sized = v.fallback(record({ bytes: orNull(finite) }), { bytes: null });
const NO_FORMATS = { mbtiles: { bytes: null }, pmtiles: { bytes: null } };

const readBuild = readerOf(
  record({
    build_id: filledText,
    build_tag: textOrNull,
    mbtiles_bytes: orNull(finite),
    total_bytes: orNull(finite),
    formats: v.fallback(record({ mbtiles: sized, pmtiles: sized }), NO_FORMATS),
    outline: orNull(outlineRef),
  }),
);
const readName = readerOf(record({ region: filledText }));

export interface RegionEntry {
  region: string;
  buildId: string;
  /**
   * The build's id where the service gives no tag.
   */
  buildTag: string;
  /** Null when the build isn't there in the browser format. */
  pmtilesBytes: number | null;
  mbtilesBytes: number;
  outline: OutlineRef | null;
}

export function readRegionEntry(value: unknown): RegionEntry | null {
  const named = readName(value);
  return named && readBuildOf(named.region, value);
}

function readBuildOf(region: string, value: unknown): RegionEntry | null {
  const read = readBuild(value);
  if (!read) return null;
  const { build_id: buildId, build_tag, formats, outline } = read;
  // The first size that isn't null counts, so a stated 0 also ends the search. With mbtiles_bytes
  // 1 and total_bytes 2 it is 1. An entry without any of the three is refused.
  const mbtilesBytes = read.mbtiles_bytes ?? read.total_bytes ?? formats.mbtiles.bytes;
  if (mbtilesBytes === null) return null;
  const { bytes } = formats.pmtiles;
  // A size of zero or less means the same as none: not available to browsers.
  const pmtilesBytes = bytes !== null && bytes > 0 ? bytes : null;
  return { region, buildId, buildTag: build_tag ?? buildId, pmtilesBytes, mbtilesBytes, outline };
}

const readDescription = readerOf(
  record({
    name: textOrNull,
    bbox: orNull(outlineBox),
    cells: orNull(cellCount),
    data_class: orNull(v.string()),
  }),
);

/**
 * A kind that is absent or null is read as null and later taken for a producer; any other unknown
 * word refuses the bundle.
 */
const readPlaceInCatalogue = readerOf(
  record({
    bundle: textOrNull,
    region: textOrNull,
    source: filledText,
    kind: v.optional(v.nullable(v.picklist(['producer', 'area'])), null),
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
  return entry && describe(value, entry, entry.region, NO_AREA);
}

function readBundle(value: unknown): CatalogueBundle | null {
  const place = readPlaceInCatalogue(value);
  if (!place) return null;
  const { bundle, source, kind, area, group } = place;
  // Either name will do, but where both are given they must agree: bundle A with region B is
  // refused.
  const region = bundle ?? place.region;
  if (!region || (place.region && place.region !== region)) return null;
  const entry = readBuildOf(region, value);
  if (!entry) return null;
  if (kind === 'area') return describe(value, entry, source, { kind, area, group });
  // Whatever isn't an area's share is a whole producer, and that must be named after its source.
  return source === region ? describe(value, entry, source, NO_AREA) : null;
}

function describe(
  value: unknown,
  { region, buildId, buildTag, pmtilesBytes, mbtilesBytes, outline }: RegionEntry,
  source: string,
  { kind, area, group }: Pick<CatalogueBundle, 'kind' | 'area' | 'group'>,
): CatalogueBundle {
  // An unreadable description doesn't cost the bundle; its fields just become null.
  const { name = null, bbox = null, cells = null, data_class } = readDescription(value) ?? {};
  // The land base is recognised by its source too, so it never counts as a chart when data_class
  // is missing.
  const isDerived = data_class === 'derived-basemap' || source === LAND_SOURCE;
  const dataClass = isDerived ? 'derived-basemap' : 'chart';
  // Written out, since there are thousands: to spread an entry and add to it takes twenty times as long.
  return {
    region,
    buildId,
    buildTag,
    pmtilesBytes,
    mbtilesBytes,
    outline,
    source,
    kind,
    area,
    group,
    dataClass,
    name,
    bbox,
    cells,
  };
}

const readArea = readerOf(
  record({
    area: filledText,
    name: textOrNull,
    group: textOrNull,
    area_rev: orNull(count),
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
  /**
   * In the order of the members: the first source is that of the first member.
   */
  sources: readonly string[];
  /**
   * The pmtiles size is null as soon as one member lacks the browser format.
   */
  bytes: { mbtiles: number; pmtiles: number | null };
  outlines: readonly OutlineRef[];
}

/**
 * The map must be keyed by region and hold the bundles of the same answer, since the members are
 * looked up in it by name.
 */
export function readAreaEntry(
  value: unknown,
  bundles: ReadonlyMap<string, CatalogueBundle>,
): CatalogueArea | null {
  const read = readArea(value);
  if (!read) return null;
  const { area, name, group, area_rev: areaRev, outlines, members: named, sources: given } = read;
  // Unknown names drop out here, which the comparison of lengths below notices: A and nowhere give
  // 1 bundle for 2 names.
  const members = named.flatMap((member) => bundles.get(member) ?? []);
  const sources = members.map(({ source }) => source);
  // Members must all be known, distinct and of this very area, with at least one chart among them.
  // A named twice gives 2 members but a set of 1. If sources are given, they must repeat the
  // members' sources in the same order and number; one wrong member refuses the whole area.
  const isSound =
    members.length === named.length &&
    new Set(members).size === members.length &&
    members.every((member) => member.kind === 'area' && member.area === area) &&
    members.some(({ dataClass }) => dataClass === 'chart') &&
    (!given || (given.length === sources.length && sources.every((each, i) => each === given[i])));
  if (!isSound) return null;
  // The area is taken along as a whole, so a stated size of 10 is dropped when one of its members
  // has no browser format.
  const inBrowsers = members.every(({ pmtilesBytes }) => pmtilesBytes !== null);
  const { mbtiles, pmtiles } = read.bytes;
  return {
    area,
    name,
    group,
    areaRev,
    members: members.map(({ region }) => region),
    sources,
    bytes: { mbtiles, pmtiles: inBrowsers ? pmtiles : null },
    outlines,
  };
}

export interface OfflineCatalogue {
  /**
   * Read from the answer's regions in both forms, whether or not there are bundles.
   */
  regions: readonly RegionEntry[];
  bundles: readonly CatalogueBundle[];
  areas: readonly CatalogueArea[];
}

/** What can't be read is left out; the rest still counts. */
export function readCatalogue(value: unknown): OfflineCatalogue {
  const answer = membersOf(value);
  const regions = readEach(answer.regions, readRegionEntry);
  // Areas need bundles to refer to, so the older form has none.
  if (!Array.isArray(answer.bundles)) {
    return { regions, bundles: readEach(answer.regions, producerBundleOf), areas: [] };
  }
  const bundles = readEach(answer.bundles, readBundle);
  const known = new Map(bundles.map((bundle) => [bundle.region, bundle]));
  const areas = new Map<string, CatalogueArea>();
  for (const area of readEach(answer.areas, (entry) => readAreaEntry(entry, known))) {
    // The first sound area of a name wins. Unsound ones are gone by then, so they don't block a
    // later one with the same name.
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
