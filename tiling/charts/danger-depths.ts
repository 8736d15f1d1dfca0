import type { Position } from 'geojson';
import { type ChartFeature, DEEPEST } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { CHART_SET } from '../tile-sets.ts';
import { worldPoint } from '../world-point.ts';
import { unnamed } from './covered.ts';

const DANGERS = new Set(['UWTROC', 'OBSTRN', 'WRECKS']);
/** Two dangers whose depths both find room lie so far apart, in shares of a tile: 20 pixels. */
export const DEPTHS_APART = 20 / 512;

/**
 * Two depths in one place could be read as a third. Of dangers that lie together on the screen only
 * the shoalest has its depth written; the others follow as the user comes closer.
 */
export function thinDangerDepths(features: readonly ChartFeature[]): ChartFeature[] {
  const writtenFrom = new Map<ChartFeature, number>();
  const placed: { purpose: unknown; x: number; y: number }[] = [];
  for (const danger of features.filter(hasDepth).sort((a, b) => depthOf(a) - depthOf(b))) {
    const purpose = purposeOf(danger);
    const [x, y] = worldPoint(danger.geometry.coordinates as Position);
    const shoaler = placed.filter((other) => other.purpose === purpose);
    const nearest = Math.min(...shoaler.map((other) => Math.hypot(other.x - x, other.y - y)));
    const from = Math.ceil(Math.log2(DEPTHS_APART / nearest));
    writtenFrom.set(danger, Math.min(from, CHART_SET.maxZoom));
    placed.push({ purpose, x, y });
  }
  return features.flatMap((feature) => {
    const from = writtenFrom.get(feature) ?? 0;
    if (from <= 0) return [feature];
    return [
      { ...unnamed(feature), zooms: { from: 0, to: from - 1 } },
      { ...feature, zooms: { from, to: DEEPEST } },
    ];
  });
}

export function hasDepth({ class: name, geometry, properties }: ChartFeature): boolean {
  return DANGERS.has(name) && geometry.type === 'Point' && typeof properties.VALSOU === 'number';
}

const depthOf = ({ properties }: ChartFeature): number => Number(properties.VALSOU);
