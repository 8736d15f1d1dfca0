import type { Position } from 'geojson';
import type { ChartFeature } from './feature-files.ts';
import { worldPoint } from './zoom-spans.ts';

/** Classes that are named across their whole extent. */
const NAMED_CLASSES = new Set([
  'SEAARE',
  'LNDRGN',
  'LAKARE',
  'RIVERS',
  'CANALS',
  'BUAARE',
  'AIRARE',
  'LNDARE',
  'PRDARE',
]);

/**
 * Where the name of a long river or a wide bay stands. Tiles cut such a feature into pieces, and only
 * the piece around this point may carry the name, or it would be repeated in every tile.
 */
export function nameAnchor(feature: ChartFeature): [number, number] | null {
  const { class: name, geometry, properties } = feature;
  if (!NAMED_CLASSES.has(name) || (!properties.OBJNAM && !properties.NOBJNM)) return null;
  switch (geometry.type) {
    case 'Polygon':
      return worldPoint(insideOf(geometry.coordinates));
    case 'MultiPolygon': {
      const [largest] = geometry.coordinates.toSorted((a, b) => extentOf(b) - extentOf(a));
      return largest ? worldPoint(insideOf(largest)) : null;
    }
    case 'LineString':
      return worldPoint(geometry.coordinates[0] ?? []);
    case 'MultiLineString':
      return worldPoint(geometry.coordinates[0]?.[0] ?? []);
    default:
      return null;
  }
}

const PARALLELS = 9;

/** The middle of the widest stretch that some parallels have inside the polygon. */
function insideOf(rings: Position[][]): Position {
  const outer = rings[0] ?? [];
  const [south, north] = rangeOf(outer, 1);
  let widest = 0;
  let best: Position = outer[0] ?? [0, 0];
  for (let i = 1; i <= PARALLELS; i++) {
    const lat = south + ((north - south) * i) / (PARALLELS + 1);
    const crossings = rings.flatMap((ring) => crossingsOf(ring, lat)).sort((a, b) => a - b);
    for (let j = 0; j + 1 < crossings.length; j += 2) {
      const [from, to] = [crossings[j]!, crossings[j + 1]!];
      if (to - from <= widest) continue;
      widest = to - from;
      best = [(from + to) / 2, lat];
    }
  }
  return best;
}

function crossingsOf(ring: Position[], lat: number): number[] {
  const found: number[] = [];
  for (let i = 1; i < ring.length; i++) {
    const [x1 = 0, y1 = 0] = ring[i - 1]!;
    const [x2 = 0, y2 = 0] = ring[i]!;
    if (y1 > lat !== y2 > lat) found.push(x1 + ((lat - y1) / (y2 - y1)) * (x2 - x1));
  }
  return found;
}

function extentOf(rings: Position[][]): number {
  const [west, east] = rangeOf(rings[0] ?? [], 0);
  const [south, north] = rangeOf(rings[0] ?? [], 1);
  return (east - west) * (north - south);
}

function rangeOf(ring: Position[], axis: 0 | 1): [number, number] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const position of ring) {
    low = Math.min(low, position[axis]!);
    high = Math.max(high, position[axis]!);
  }
  return [low, high];
}
