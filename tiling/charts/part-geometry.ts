import type { Position } from 'geojson';
import { ringsHold } from '../../src/lib/plane-shapes.ts';
import { type Area, overlayAreas, type Ring } from '../area-overlay.ts';
import { type Box, boxOf, overlap } from '../boxes.ts';
import type { Shape } from '../feature-files.ts';
import type { Extent } from './coverage.ts';

/** Cuts a shape along the edge of a covered area. What isn't cut stays the very same shape. */
export function partGeometry(
  shape: Shape,
  extent: Extent,
): { within: Shape | null; beyond: Shape | null } {
  const box = boxOf(shape.coordinates);
  if (!overlap(box, extent.box)) return { within: null, beyond: shape };
  // Most shapes lie clear of the edge, on one side of it.
  if (!extent.rings.some((ring) => comesNear(ring, box))) {
    const isInside = covers(extent, firstPlaceOf(shape));
    return isInside ? { within: shape, beyond: null } : { within: null, beyond: shape };
  }
  switch (shape.type) {
    case 'Point':
    case 'MultiPoint': {
      const points = shape.type === 'Point' ? [shape.coordinates] : shape.coordinates;
      const inside = points.filter((point) => covers(extent, point));
      if (inside.length === 0) return { within: null, beyond: shape };
      if (inside.length === points.length) return { within: shape, beyond: null };
      const outside = points.filter((point) => !inside.includes(point));
      return { within: asPoints(inside), beyond: asPoints(outside) };
    }
    case 'LineString':
    case 'MultiLineString': {
      const lines = shape.type === 'LineString' ? [shape.coordinates] : shape.coordinates;
      const pieces = lines.flatMap((line) => partLine(line, extent));
      const within = pieces.filter((piece) => piece.inside).map(({ line }) => line);
      const beyond = pieces.filter((piece) => !piece.inside).map(({ line }) => line);
      if (within.length === 0) return { within: null, beyond: shape };
      if (beyond.length === 0) return { within: shape, beyond: null };
      return { within: asLines(within), beyond: asLines(beyond) };
    }
    default: {
      const rings = shape.type === 'Polygon' ? shape.coordinates : shape.coordinates.flat();
      const { within, beyond } = overlayAreas(rings.map(toGrid), extent.rings.map(toGrid));
      if (within.length === 0) return { within: null, beyond: shape };
      if (beyond.length === 0) return { within: shape, beyond: null };
      return { within: asAreas(within), beyond: asAreas(beyond) };
    }
  }
}

export function covers({ rings, box }: Extent, [lon = 0, lat = 0]: Position): boolean {
  if (!overlap([lon, lat, lon, lat], box)) return false;
  return ringsHold(rings, lon, lat);
}

/** Whether some edge of a ring has its own box over this one. */
function comesNear(ring: readonly Position[], [west, south, east, north]: Box): boolean {
  for (let i = 1; i < ring.length; i++) {
    const [ax = 0, ay = 0] = ring[i - 1]!;
    const [bx = 0, by = 0] = ring[i]!;
    if (ax < west && bx < west) continue;
    if (ax > east && bx > east) continue;
    if (ay < south && by < south) continue;
    if (ay > north && by > north) continue;
    return true;
  }
  return false;
}

function firstPlaceOf({ coordinates }: Shape): Position {
  let first: unknown = coordinates;
  while (Array.isArray(first) && Array.isArray(first[0])) first = first[0];
  return first as Position;
}

interface LinePiece {
  line: Position[];
  inside: boolean;
}

function partLine(line: readonly Position[], extent: Extent): LinePiece[] {
  const pieces: LinePiece[] = [];
  const add = (from: Position, to: Position) => {
    const inside = covers(extent, between(from, to, 0.5));
    const last = pieces.at(-1);
    if (last?.inside === inside) last.line.push(to);
    else pieces.push({ line: [from, to], inside });
  };
  for (let i = 1; i < line.length; i++) {
    const [from, to] = [line[i - 1]!, line[i]!];
    const stops = crossings(from, to, extent).map((share) => between(from, to, share));
    [from, ...stops].forEach((start, at) => {
      add(start, stops[at] ?? to);
    });
  }
  return pieces;
}

/** Where a straight line crosses the edge of an extent, as shares of its length. */
function crossings(from: Position, to: Position, { rings, box }: Extent): number[] {
  const reach = boxOf([from, to]);
  if (!overlap(reach, box)) return [];
  const [px = 0, py = 0] = from;
  const [rx, ry] = [to[0]! - px, to[1]! - py];
  const shares: number[] = [];
  for (const ring of rings) {
    for (let i = 1; i < ring.length; i++) {
      const [ax = 0, ay = 0] = ring[i - 1]!;
      const [sx, sy] = [ring[i]![0]! - ax, ring[i]![1]! - ay];
      const turn = rx * sy - ry * sx;
      if (turn === 0) continue;
      const share = ((ax - px) * sy - (ay - py) * sx) / turn;
      const along = ((ax - px) * ry - (ay - py) * rx) / turn;
      if (share > 0 && share < 1 && along >= 0 && along < 1) shares.push(share);
    }
  }
  return shares.sort((a, b) => a - b);
}

function between([ax = 0, ay = 0]: Position, [bx = 0, by = 0]: Position, share: number): Position {
  return [ax + (bx - ax) * share, ay + (by - ay) * share];
}

/** Areas are cut on a grid of a tenth of a metre. */
const UNITS_PER_DEGREE = 1e6;

const toGrid = (ring: readonly Position[]): Ring =>
  ring.flatMap(([lon = 0, lat = 0]) => [
    Math.round(lon * UNITS_PER_DEGREE),
    Math.round(lat * UNITS_PER_DEGREE),
  ]);

function fromGrid(ring: Ring): Position[] {
  const line = Array.from({ length: ring.length / 2 }, (_, i) => [
    ring[2 * i]! / UNITS_PER_DEGREE,
    ring[2 * i + 1]! / UNITS_PER_DEGREE,
  ]);
  return [...line, line[0]!];
}

function asPoints(points: Position[]): Shape {
  const [only, second] = points;
  return only && !second
    ? { type: 'Point', coordinates: only }
    : { type: 'MultiPoint', coordinates: points };
}

function asLines(lines: Position[][]): Shape {
  const [only, second] = lines;
  return only && !second
    ? { type: 'LineString', coordinates: only }
    : { type: 'MultiLineString', coordinates: lines };
}

function asAreas(areas: readonly Area[]): Shape {
  const polygons = areas.map((rings) => rings.map(fromGrid));
  const [only, second] = polygons;
  return only && !second
    ? { type: 'Polygon', coordinates: only }
    : { type: 'MultiPolygon', coordinates: polygons };
}
