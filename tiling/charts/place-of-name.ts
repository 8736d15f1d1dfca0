import type { Position } from 'geojson';
import type { ChartFeature } from '../feature-files.ts';

/** Where the name of a wide bay or a long river stands, or null for a shape without extent. */
export function placeOfName({ geometry }: ChartFeature): Position | null {
  switch (geometry.type) {
    case 'Polygon':
      return insideOf(geometry.coordinates);
    case 'MultiPolygon': {
      const [largest] = geometry.coordinates.toSorted((a, b) => extentOf(b) - extentOf(a));
      return largest ? insideOf(largest) : null;
    }
    // The renderer writes the name of a line at its start.
    case 'LineString':
      return geometry.coordinates[0] ?? null;
    case 'MultiLineString':
      return geometry.coordinates[0]?.[0] ?? null;
    default:
      return null;
  }
}

/** A place on the shape, about halfway along a line. */
export function middleOf(feature: ChartFeature): Position {
  const { geometry } = feature;
  if (geometry.type === 'LineString') return halfway(geometry.coordinates);
  if (geometry.type === 'MultiLineString') return halfway(geometry.coordinates[0] ?? []);
  if (geometry.type === 'Point') return geometry.coordinates;
  return placeOfName(feature) ?? [];
}

/** Bends lie close together where a line turns, so they don't tell how far along it is. */
function halfway(line: Position[]): Position {
  const steps = line.slice(1).map((to, index) => {
    const from = line[index]!;
    const east = (to[0]! - from[0]!) * Math.cos((to[1]! * Math.PI) / 180);
    return { from, to, length: Math.hypot(east, to[1]! - from[1]!) };
  });
  let left = steps.reduce((sum, { length }) => sum + length, 0) / 2;
  for (const { from, to, length } of steps) {
    if (left <= length && length > 0) {
      return from.map((value, axis) => value + ((to[axis]! - value) * left) / length);
    }
    left -= length;
  }
  return line[0] ?? [];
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
