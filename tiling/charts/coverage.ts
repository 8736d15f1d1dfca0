import type { Position } from 'geojson';
import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  PURPOSE_ALIASES,
} from '../../src/site/portrayal/style/navigational-purposes.ts';
import type { ChartFeature } from '../feature-files.ts';

/** An area that a chart cell covers. */
export interface Coverage extends Extent {
  purpose: NavigationalPurpose;
}

export interface Extent {
  rings: readonly Position[][];
  box: Box;
}

/** West, south, east, north in degrees. */
export type Box = readonly [west: number, south: number, east: number, north: number];

export function coverageOf(features: readonly ChartFeature[]): Coverage[] {
  return features.flatMap((feature) => {
    const { class: name, geometry, properties } = feature;
    const purpose = purposeOf(feature);
    if (name !== 'M_COVR' || Number(properties.CATCOV) !== 1 || purpose === null) return [];
    const areas = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
    return (areas as Position[][][]).map((rings) => ({ purpose, rings, box: boxOf(rings) }));
  });
}

/** The purpose of a feature's chart stands in its cell's name. */
export function purposeOf({ properties }: ChartFeature): NavigationalPurpose | null {
  const { _cell_id: cell } = properties;
  const digit = typeof cell === 'string' ? cell.charAt(2) : '';
  const counts = (purpose: NavigationalPurpose) =>
    purpose === digit || PURPOSE_ALIASES[purpose]?.includes(digit);
  return NAVIGATIONAL_PURPOSES.find(counts) ?? null;
}

type Nested = readonly (number | Nested)[];

export function boxOf(coordinates: Nested): Box {
  let [west, south, east, north] = [180, 90, -180, -90];
  const visit = (part: Nested) => {
    const [lon, lat] = part;
    if (typeof lon === 'number' && typeof lat === 'number') {
      west = Math.min(west, lon);
      south = Math.min(south, lat);
      east = Math.max(east, lon);
      north = Math.max(north, lat);
    } else {
      for (const inner of part as readonly Nested[]) visit(inner);
    }
  };
  visit(coordinates);
  return [west, south, east, north];
}

/** Boxes that only touch don't overlap, but a point lies in the box around it. */
export function overlap(a: Box, b: Box): boolean {
  return a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];
}
