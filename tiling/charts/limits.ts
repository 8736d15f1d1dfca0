import type { Position } from 'geojson';
import { LIMITED_AREA_CLASSES } from '../../src/portrayal/style/class-sets.ts';
import { boxOf } from '../boxes.ts';
import type { ChartFeature } from '../feature-files.ts';
import type { Extent } from './coverage.ts';
import { unnamed } from './covered.ts';

/** In degrees, about a foot: charts that end at one line may give it a little differently. */
const NEAR = 0.000003;

/**
 * An area that goes on beyond its chart has no limit where the chart ends. The limits that it does have
 * are held apart from it, as lines.
 */
export function holdLimitsApart(
  features: readonly ChartFeature[],
  coverage: readonly Extent[],
): ChartFeature[] {
  const isOnEnd = findEnds(coverage);
  return features.flatMap((feature) => {
    const { class: name, geometry, properties } = feature;
    const isArea = geometry.type === 'Polygon' || geometry.type === 'MultiPolygon';
    if (!isArea || !LIMITED_AREA_CLASSES.has(name)) return [feature];
    const rings = geometry.type === 'Polygon' ? geometry.coordinates : geometry.coordinates.flat();
    const limits = rings.map((ring) => limitsOf(ring, isOnEnd));
    if (limits.every(({ isWhole }) => isWhole)) return [feature];
    const coordinates = limits.flatMap(({ lines }) => lines);
    const area = { ...feature, properties: { ...properties, _limits_apart: true } };
    return coordinates.length > 0
      ? [area, { ...unnamed(feature), geometry: { type: 'MultiLineString', coordinates } }]
      : [area];
  });
}

/** The stretches of a ring that don't run along the end of a chart. */
function limitsOf(
  ring: readonly Position[],
  isOnEnd: (place: Position) => boolean,
): { lines: Position[][]; isWhole: boolean } {
  const lines: Position[][] = [];
  let line: Position[] = [];
  let isWhole = true;
  for (let i = 1; i < ring.length; i++) {
    const [from, to] = [ring[i - 1]!, ring[i]!];
    if (runsAlong(from, to, isOnEnd)) {
      isWhole = false;
      line = [];
      continue;
    }
    if (line.length === 0) {
      line.push(from);
      lines.push(line);
    }
    line.push(to);
  }
  return { lines, isWhole };
}

function runsAlong(from: Position, to: Position, isOnEnd: (place: Position) => boolean): boolean {
  const middle = [(from[0]! + to[0]!) / 2, (from[1]! + to[1]!) / 2];
  return [middle, from, to].every(isOnEnd);
}

/** Edges are looked up by squares of so many degrees. */
const SQUARE = 0.05;

/** Tells whether a place lies where a chart ends. */
function findEnds(coverage: readonly Extent[]): (place: Position) => boolean {
  const bySquare = new Map<string, [Position, Position][]>();
  const squares = (from: number, to: number) => {
    const first = Math.floor((from - NEAR) / SQUARE);
    const last = Math.floor((to + NEAR) / SQUARE);
    return Array.from({ length: last - first + 1 }, (_, i) => first + i);
  };
  for (const ring of coverage.flatMap(({ rings }) => rings)) {
    for (let i = 1; i < ring.length; i++) {
      const [from, to] = [ring[i - 1]!, ring[i]!];
      const [west, south, east, north] = boxOf([from, to]);
      for (const x of squares(west, east)) {
        for (const y of squares(south, north)) {
          const edges = bySquare.get(`${x} ${y}`) ?? [];
          bySquare.set(`${x} ${y}`, edges);
          edges.push([from, to]);
        }
      }
    }
  }
  return (place) => {
    const [x = 0, y = 0] = place.map((degrees) => Math.floor(degrees / SQUARE));
    return (bySquare.get(`${x} ${y}`) ?? []).some(([from, to]) => liesOn(from, to, place));
  };
}

function liesOn([x1 = 0, y1 = 0]: Position, [x2 = 0, y2 = 0]: Position, [x = 0, y = 0]: Position) {
  if (x < Math.min(x1, x2) - NEAR || x > Math.max(x1, x2) + NEAR) return false;
  if (y < Math.min(y1, y2) - NEAR || y > Math.max(y1, y2) + NEAR) return false;
  const [east, north] = [x2 - x1, y2 - y1];
  const off = Math.abs(east * (y - y1) - north * (x - x1));
  return off <= NEAR * Math.hypot(east, north);
}
