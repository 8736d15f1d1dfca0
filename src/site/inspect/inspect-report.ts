import { readText } from '../../portrayal/aids/feature-readers.ts';
import type { InspectFeature } from './inspect-feature.ts';
import { type InspectKind, inspectKindOf } from './inspect-kinds.ts';
import {
  buildAreaSection,
  buildBridgeSection,
  buildCableSection,
  buildDangerSection,
  buildNavAidSection,
  buildObjectSection,
  type InspectSection,
  markLowerSpans,
} from './inspect-sections.ts';
import { buildLightGroupSection, groupLights } from './light-groups.ts';
import { foldStructureParts, nameStructures } from './structure-parts.ts';
import {
  type ChartedDepth,
  type Seabed,
  summariseChartedDepth,
  summariseSeabed,
} from './water-here.ts';

/** What the renderer holds around a place. */
export interface ChartReading {
  lat: number;
  lon: number;
  metresPerPixel: number;
  features: readonly InspectFeature[];
  /** All tiles that the view needs have arrived. */
  isComplete: boolean;
}

export interface InspectReport {
  lat: number;
  lon: number;
  radiusMetres: number;
  /** "outsideCoverage": beyond the charts that the account may read. */
  coverage: 'loading' | 'outsideCoverage' | 'noneCharted' | 'charted';
  sections: readonly InspectSection[];
  depth: ChartedDepth | null;
  seabed: Seabed | null;
  /** The charts that were read. */
  cellIds: readonly string[];
  /** The region of the charts, which names the office that issues them. */
  chartSource: string | null;
}

/** What one finger covers, and no less than a chart is exact. */
const RADIUS = { pixels: 22, leastMetres: 20, mostMetres: 400 } as const;
/** Charts this near have been read for the answer, however small its circle. */
const CELLS_WITHIN_M = 250;
/** Coarser charts keep these under the finer ones, which are the ones that are read. */
const UNDERLYING = /^(M_|LNDARE$)/;

export const inspectRadiusMetres = (metresPerPixel: number): number =>
  Math.max(RADIUS.leastMetres, Math.min(RADIUS.mostMetres, metresPerPixel * RADIUS.pixels));

/** For a place that no chart could be read at yet. */
export const EMPTY_REPORT: InspectReport = {
  lat: Number.NaN,
  lon: Number.NaN,
  radiusMetres: 0,
  coverage: 'loading',
  sections: [],
  depth: null,
  seabed: null,
  cellIds: [],
  chartSource: null,
};

/** Tells of a place what a mariner would read off the chart there. */
export function buildInspectReport(
  { lat, lon, metresPerPixel, features, isComplete }: ChartReading,
  chartSource: string | null,
): InspectReport {
  const radiusMetres = inspectRadiusMetres(metresPerPixel);
  const sections = describeObjects(features, radiusMetres);
  const depth = summariseChartedDepth(features);
  const seabed = summariseSeabed(features);
  const hasAnything = sections.length > 0 || depth !== null || seabed !== null;
  const read = features.filter(
    ({ distanceMetres }) => distanceMetres <= Math.max(radiusMetres, CELLS_WITHIN_M),
  );
  const drawn = read.filter(({ objectClass }) => !UNDERLYING.test(objectClass));
  const cells = (drawn.length > 0 ? drawn : read).flatMap(({ attributes }) =>
    cellOf(attributes._cell_id),
  );
  return {
    lat,
    lon,
    radiusMetres,
    sections,
    depth,
    seabed,
    chartSource,
    coverage: isComplete ? (hasAnything ? 'charted' : 'noneCharted') : 'loading',
    cellIds: [...new Set(cells)],
  };
}

const cellOf = (id: unknown): string[] =>
  typeof id === 'string' && id.trim() !== '' ? [id.trim()] : [];

/** By kind, the most pressing first, and by distance within each. */
function describeObjects(
  features: readonly InspectFeature[],
  radiusMetres: number,
): InspectSection[] {
  const structures = nameStructures(features);
  const near = features.filter(({ distanceMetres }) => distanceMetres <= radiusMetres);
  const objects = foldStructureParts(near, features);
  const of = (kind: InspectKind) =>
    objects.filter(({ objectClass }) => inspectKindOf(objectClass) === kind);
  const lights = groupLights(of('navaid').filter(isLight), structures);
  const aids = of('navaid').filter((feature) => !isLight(feature));
  return [
    ...of('danger').map(buildDangerSection).sort(byDistance),
    // At one place, the light comes before what bears it.
    ...[...lights.map(buildLightGroupSection), ...aids.map(buildNavAidSection)].sort(byDistance),
    ...distinct(markLowerSpans(of('bridge').map(buildBridgeSection)).sort(byDistance)),
    ...distinct(of('cable').map(buildCableSection).sort(byDistance)),
    ...distinct(
      [...of('object'), ...areasAtPoints(of('area'))].map(buildObjectSection).sort(byDistance),
    ),
    ...distinct(areasAround(of('area'), features).map(buildAreaSection)),
  ];
}

/** Charts draw a bridge, a cable or a shore in pieces, and each would say the same. */
function distinct(sections: readonly InspectSection[]): InspectSection[] {
  const known = new Map<string, InspectSection>();
  for (const section of sections) {
    const { distanceMetres: _, ...words } = section;
    const key = JSON.stringify(words);
    if (!known.has(key)) known.set(key, section);
  }
  return [...known.values()];
}

const isLight = ({ objectClass }: InspectFeature): boolean => objectClass === 'LIGHTS';

const byDistance = (one: InspectSection, other: InspectSection): number =>
  one.distanceMetres - other.distanceMetres;

/** These areas are charted only to name a region. */
const REGIONS = ['SEAARE', 'LNDRGN', 'BUAARE'];

/** A tank, a hulk or a caution too small for an outline has a symbol, and is told of like one. */
const areasAtPoints = (areas: readonly InspectFeature[]): InspectFeature[] =>
  areas.filter(({ isPoint, objectClass }) => isPoint && !REGIONS.includes(objectClass));

/**
 * The smallest first. Of what charts say of themselves, only the finest chart's word counts, and no land
 * of a coarse chart where a finer one knows better.
 */
function areasAround(
  areas: readonly InspectFeature[],
  features: readonly InspectFeature[],
): InspectFeature[] {
  const isUnderFiner = (area: InspectFeature) =>
    features.some((other) => other.areaAround !== null && purposeOf(other) > purposeOf(area));
  const around = areas.filter(
    ({ areaAround, objectClass, attributes }) =>
      areaAround !== null &&
      !(REGIONS.includes(objectClass) && readText(attributes.OBJNAM) === null),
  );
  const isOutdone = (area: InspectFeature) =>
    (area.objectClass === 'LNDARE' && isUnderFiner(area)) ||
    (META_CLASS.test(area.objectClass) &&
      around.some(
        (other) => other.objectClass === area.objectClass && purposeOf(other) > purposeOf(area),
      ));
  return around
    .filter((area) => !isOutdone(area))
    .sort((one, other) => one.areaAround! - other.areaAround!);
}

const META_CLASS = /^M_/;

/** The third character of a cell's name; the finer the chart, the higher. */
const purposeOf = ({ attributes }: InspectFeature): string =>
  String(attributes._cell_id ?? '').charAt(2);
