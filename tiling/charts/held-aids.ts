import type { Position } from 'geojson';
import { haversineMetres } from '../../src/lib/geodesy.ts';
import { AID_CLASSES } from '../../src/portrayal/style/class-sets.ts';
import {
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from '../../src/portrayal/style/navigational-purposes.ts';
import type { ChartFeature } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import type { Coverage } from './coverage.ts';
import { covers } from './part-geometry.ts';
import { placeOf } from './topmarks.ts';

/** They stand on aids and belong to them. */
const PARTS = new Set(['TOPMAR', 'DAYMAR', 'RETRFL', 'RADRFL']);

export const isAid = ({ class: name, geometry }: ChartFeature): boolean =>
  geometry.type === 'Point' && (AID_CLASSES.has(name) || PARTS.has(name));

/** The zoom from which charts of a purpose take the place of coarser ones; their aids are there before. */
export const takeoverZoom = (feature: ChartFeature, purpose: NavigationalPurpose): number =>
  AID_CLASSES.has(feature.class) ? PURPOSE_MINZOOM[purpose] : purposeMinZoom(purpose);

/** A buoy, a beacon or whatever else bears the lights and signs of its place. */
interface Structure {
  at: Position;
  purpose: NavigationalPurpose;
  name: string;
}

/** How far apart two charts may have the same thing: farther, in degrees, when both give it one name. */
const SAME_PLACE_M = 55;
export const SAME_NAME = 0.003;

const PLACES_AROUND = [-1, 0, 1].flatMap((east) => [-1, 0, 1].map((north) => [east, north]));

/** Which other charts hold an aid, too. */
export interface OtherHolders {
  isOnCoarser: boolean;
  /** The coarsest of the finer purposes. */
  finer: NavigationalPurpose | null;
}

export function findHolders(
  features: readonly ChartFeature[],
  coverage: readonly Coverage[],
): (aid: ChartFeature) => OtherHolders {
  const structures = new Map<string, Structure>();
  for (const feature of features) {
    const purpose = purposeOf(feature);
    if (!purpose || !isAid(feature) || feature.geometry.type !== 'Point') continue;
    const at = feature.geometry.coordinates;
    const { name } = structures.get(placeOf(feature)) ?? {};
    const own = String(feature.properties.OBJNAM ?? '');
    structures.set(placeOf(feature), { at, purpose, name: name || own });
  }
  const bySquare = new Map<string, Structure[]>();
  const squareOf = ([lon = 0, lat = 0]: Position, name: string) =>
    `${Math.floor(lon / SAME_NAME)} ${Math.floor(lat / SAME_NAME)} ${name}`;
  for (const structure of structures.values()) {
    for (const name of new Set(['', structure.name])) {
      const square = squareOf(structure.at, name);
      bySquare.set(square, [...(bySquare.get(square) ?? []), structure]);
    }
  }
  const around = ([lon = 0, lat = 0]: Position, name: string) =>
    PLACES_AROUND.flatMap(
      ([east = 0, north = 0]) =>
        bySquare.get(squareOf([lon + east * SAME_NAME, lat + north * SAME_NAME], name)) ?? [],
    );
  const isSamePlace = (one: Structure, other: Structure) => {
    const [coarser, finer] = one.purpose < other.purpose ? [one, other] : [other, one];
    return (
      haversineMetres(positionOf(one), positionOf(other)) <= SAME_PLACE_M &&
      coverage.some((chart) => chart.purpose === finer.purpose && covers(chart, coarser.at))
    );
  };
  return (aid) => {
    const structure = structures.get(placeOf(aid));
    if (!structure) return { isOnCoarser: false, finer: null };
    const { at, name, purpose } = structure;
    const same = [
      ...around(at, '').filter((other) => isSamePlace(structure, other)),
      ...(name ? around(at, name) : []),
    ];
    const purposes = same.map((other) => other.purpose).sort();
    return {
      isOnCoarser: purposes.some((other) => other < purpose),
      finer: purposes.find((other) => other > purpose) ?? null,
    };
  };
}

const positionOf = ({ at: [longitude = 0, latitude = 0] }: Structure) => ({ latitude, longitude });
