import type { Geometry } from 'geojson';
import { BUOY_BEACON_CLASSES } from '../aids/aid-classes.ts';
import { type FeatureAttributes, readLnamList } from '../aids/feature-readers.ts';

/** How far a name may stand from the aid it is lent to, in longitude and in latitude. */
export const NEARBY_NAME_MAX_DEGREES = 0.005;

export const NAMED_STRUCTURE_CLASSES: readonly string[] = [
  'LNDMRK',
  'BUISGL',
  'SLCONS',
  'PILPNT',
  'MORFAC',
  'BCNGEN',
  'OFSPLF',
];

export const NEARBY_NAME_CLASSES: readonly string[] = [
  ...NAMED_STRUCTURE_CLASSES,
  ...BUOY_BEACON_CLASSES,
];

export interface NearbyName {
  objnam: string;
  /** The class of the named feature. */
  sourceLayer: string;
  /** In square degrees; infinite for a feature that is not a point. */
  distSq: number;
  matchedBy: 'lnam' | 'distance';
}

interface NamedFeature {
  properties: FeatureAttributes | null;
  geometry: Geometry;
}

/**
 * The name of the structure that an unnamed aid stands on: of one that refers to the aid by its
 * long name, wherever it is, else of the nearest named point around.
 */
export function findNearbyName(
  query: (objectClass: string) => readonly NamedFeature[],
  [longitude, latitude]: readonly [longitude: number, latitude: number],
  options: { excludeLayer?: string; nearDeg?: number; clickedLnam?: string | null } = {},
): NearbyName | null {
  const { excludeLayer, nearDeg = NEARBY_NAME_MAX_DEGREES } = options;
  const wanted = options.clickedLnam?.trim().toUpperCase();
  let linked: NearbyName | null = null;
  let near: NearbyName | null = null;

  for (const sourceLayer of NEARBY_NAME_CLASSES) {
    if (sourceLayer === excludeLayer) continue;
    for (const { properties, geometry } of featuresOf(query, sourceLayer)) {
      const objnam = properties?.OBJNAM;
      if (typeof objnam !== 'string' || objnam === '') continue;
      const [east, north] = offset(geometry, longitude, latitude);
      const distSq = east ** 2 + north ** 2;
      if (wanted && refersTo(properties, wanted)) {
        if (!linked || distSq < linked.distSq) {
          linked = { objnam, sourceLayer, distSq, matchedBy: 'lnam' };
        }
      } else if (Math.abs(east) < nearDeg && Math.abs(north) < nearDeg) {
        if (!near || distSq < near.distSq) {
          near = { objnam, sourceLayer, distSq, matchedBy: 'distance' };
        }
      }
    }
  }
  return linked ?? near;
}

/** The renderer throws for a layer that its style doesn't have now. */
function featuresOf(
  query: (objectClass: string) => readonly NamedFeature[],
  objectClass: string,
): readonly NamedFeature[] {
  try {
    return query(objectClass);
  } catch {
    return [];
  }
}

function offset(geometry: Geometry, longitude: number, latitude: number): [number, number] {
  const [x, y] = geometry.type === 'Point' ? geometry.coordinates : [];
  const isPlaced = Number.isFinite(x) && Number.isFinite(y);
  return isPlaced ? [x! - longitude, y! - latitude] : [Infinity, Infinity];
}

function refersTo(attributes: FeatureAttributes | null, lnam: string): boolean {
  return readLnamList(attributes?.LNAM_REFS).some((name) => name.toUpperCase() === lnam);
}
