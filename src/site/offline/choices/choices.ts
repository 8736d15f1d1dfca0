/*
 * Turns the catalogue into the choices that a user can pick, and sorts these into groups for
 * display. Producers and areas end up in the same shape, so selection and readiness can treat both
 * alike through `members` and `sources`. A producer is its own single member, while an area's
 * members are looked up among the bundles by region.
 */
import type {
  CatalogueArea,
  CatalogueBundle,
  OfflineCatalogue,
} from '../service/catalogue-format.ts';
import type { CellCount } from '../service/catalogue-values.ts';

/** One thing that a user can take along: a whole producer, or one stretch of coast. */
export interface OfflineChoice {
  /**
   * The bundle's region for a producer. Selection compares it with the `sources` of areas, so the
   * two must use the same names.
   */
  id: string;
  kind: 'producer' | 'area';
  name: string | null;
  group: string | null;
  /** The packs that the choice is made of. */
  members: readonly CatalogueBundle[];
  /**
   * One entry for each member, in the same order, the land base included; a source can occur
   * twice.
   */
  sources: readonly string[];
  /** Null while it can't be downloaded for this application. */
  pmtilesBytes: number | null;
  mbtilesBytes: number;
  /**
   * Counts charts only for an area; null when no member tells its cells, which is not the same as
   * zero.
   */
  cells: CellCount | null;
  includesLand: boolean;
  /** The members whose outlines show where the choice lies. */
  outlineMembers: readonly CatalogueBundle[];
}

export interface ChoiceGroup {
  id: string;
  label: string;
  areas: readonly OfflineChoice[];
}

export interface ChoiceGroups {
  producers: readonly OfflineChoice[];
  groups: readonly ChoiceGroup[];
  ungrouped: readonly OfflineChoice[];
}

/**
 * Whatever is not of this class is treated as land.
 */
export const isChart = ({ dataClass }: CatalogueBundle): boolean => dataClass === 'chart';

/** All producers, then all areas, each in the order of the catalogue. */
export function buildOfflineChoices({ bundles, areas }: OfflineCatalogue): OfflineChoice[] {
  const byRegion = new Map(bundles.map((bundle) => [bundle.region, bundle]));
  const producers = bundles.filter(({ kind }) => kind === 'producer').map(choiceOfProducer);
  // Areas that can't be put together come back as null, and the `?? []` lets `flatMap` leave them
  // out.
  return [...producers, ...areas.flatMap((area) => choiceOfArea(area, byRegion) ?? [])];
}

export function choiceOfProducer(bundle: CatalogueBundle): OfflineChoice {
  const { region, name, source, pmtilesBytes, mbtilesBytes, cells, outline } = bundle;
  return {
    id: region,
    kind: 'producer',
    name,
    group: null,
    pmtilesBytes,
    mbtilesBytes,
    cells,
    members: [bundle],
    sources: [source],
    includesLand: !isChart(bundle),
    outlineMembers: outline ? [bundle] : [],
  };
}

export function choiceOfArea(
  area: CatalogueArea,
  bundles: ReadonlyMap<string, CatalogueBundle>,
): OfflineChoice | null {
  const members = area.members.flatMap((region) => bundles.get(region) ?? []);
  // An area with a member that the catalogue lacks is not offered at all; otherwise a finished
  // download could leave a gap that nothing tells of.
  if (members.length === 0 || members.length < area.members.length) return null;
  const charts = members.filter(isChart);
  // An outline is used only if the area lists its `href` too, so having one in the bundle is not
  // enough.
  const published = new Set(area.outlines.map(({ href }) => href));
  return {
    id: area.area,
    kind: 'area',
    name: area.name,
    group: area.group,
    members,
    sources: members.map(({ source }) => source),
    pmtilesBytes: area.bytes.pmtiles,
    mbtilesBytes: area.bytes.mbtiles,
    cells: sumOfCells(charts),
    includesLand: charts.length < members.length,
    outlineMembers: charts.filter(({ outline }) => outline && published.has(outline.href)),
  };
}

function sumOfCells(members: readonly CatalogueBundle[]): CellCount | null {
  // Members without counts are skipped, so the sum can cover fewer charts than the area has.
  const counts = members.flatMap(({ cells }) => cells ?? []);
  if (counts.length === 0) return null;
  return {
    total: counts.reduce((sum, { total }) => sum + total, 0),
    partial: counts.reduce((sum, { partial }) => sum + partial, 0),
  };
}

export function groupChoices(choices: readonly OfflineChoice[]): ChoiceGroups {
  const areas = choices.filter(({ kind }) => kind === 'area');
  const groups = new Map<string, OfflineChoice[]>();
  for (const area of areas) {
    if (area.group === null) continue;
    const group = groups.get(area.group) ?? [];
    // The array goes into the map before the area is pushed; both refer to the same array, so the
    // push is seen there. Groups keep the order in which their first area came.
    groups.set(area.group, group);
    group.push(area);
  }
  return {
    producers: choices.filter(({ kind }) => kind === 'producer'),
    groups: [...groups].map(([id, members]) => ({ id, label: groupLabel(id), areas: members })),
    ungrouped: areas.filter(({ group }) => group === null),
  };
}

/**
 * 'us-east' becomes 'East' and 'great-lakes' becomes 'Great Lakes'. A bare 'us-' gives an empty
 * label, since empty pieces are filtered out.
 */
export const groupLabel = (groupId: string): string =>
  groupId
    .replace(/^us-/, '')
    .split('-')
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');

/** The regions that choices are made of, each once. */
export const memberRegionsOf = (choices: readonly OfflineChoice[]): string[] => [
  ...new Set(choices.flatMap(({ members }) => members.map(({ region }) => region))),
];
