import type { Position } from 'geojson';
import type { NavigationalPurpose } from '../../src/portrayal/style/navigational-purposes.ts';
import { type Box, boxOf } from '../boxes.ts';
import type { ChartFeature } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';

/** An area that a chart cell covers. */
export interface Coverage extends Extent {
  purpose: NavigationalPurpose;
}

export interface Extent {
  rings: readonly Position[][];
  box: Box;
}

/** What each chart covers, coarse charts first. */
export function coverageOf(features: readonly ChartFeature[]): Coverage[] {
  const coverage = features.flatMap((feature): Coverage[] => {
    const { class: name, geometry, properties } = feature;
    const purpose = purposeOf(feature);
    if (name !== 'M_COVR' || Number(properties.CATCOV) !== 1 || purpose === null) return [];
    const areas = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
    return (areas as Position[][][]).map((rings) => ({ purpose, ...extentOf(rings) }));
  });
  return coverage.sort((a, b) => Number(a.purpose) - Number(b.purpose));
}

export const extentOf = (rings: Position[][]): Extent => ({ rings, box: boxOf(rings) });

/** A square around a place that reaches so many degrees to each side. */
export function squareAround([lon = 0, lat = 0]: Position, degrees: number): Extent {
  const [west, south, east, north] = [lon - degrees, lat - degrees, lon + degrees, lat + degrees];
  const ring = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  return extentOf([ring]);
}
