import { type Edges, edgesMeet, nodeEdges } from './noded-edges.ts';
import { type Place, passesWestOf, RimNet } from './rim-net.ts';

/** x, y, x, y, … on a grid of whole units; the last point may repeat the first. */
export type Ring = ArrayLike<number>;

/** The rim, which runs around a positive area, and then the holes. */
export type Area = Ring[];

const AREA = 1;
const OTHER = 2;

/**
 * Parts an area into what lies within another one and what lies beyond it. Both come out sound,
 * whatever the rings were like: none crosses itself or another, and a hole that reaches the rim has
 * become a notch in it. The areas may be 67 million units wide.
 */
export function overlayAreas(
  area: readonly Ring[],
  other: readonly Ring[],
): { within: Area[]; beyond: Area[] } {
  const cycles = traceCycles(edgesOf([...area, ...other], area.length));
  return {
    within: assemble(cycles.filter(({ lies }) => lies === (AREA | OTHER))),
    beyond: assemble(cycles.filter(({ lies }) => lies === AREA)),
  };
}

/** Rings of the same area, none of which crosses itself or runs along another. */
export function soundRings(rings: readonly Ring[]): readonly Ring[] {
  if (rings.length === 1 && isRectangle(rings[0]!)) return rings;
  if (!edgesMeet(edgesOf(rings, rings.length))) return rings;
  return overlayAreas(rings, []).beyond.flat();
}

/** Most areas fill most of their tiles whole. */
function isRectangle(ring: Ring): boolean {
  const corners = ring[0] === ring[8] && ring[1] === ring[9] ? ring.length - 2 : ring.length;
  if (corners !== 8) return false;
  const [ax, ay, bx, by, cx, cy, dx, dy] = Array.from(ring);
  return (
    (ax === bx && by === cy && cx === dx && dy === ay) ||
    (ay === by && bx === cx && cy === dy && dx === ax)
  );
}

function edgesOf(rings: readonly Ring[], ownRings: number): Edges {
  const most = rings.reduce((sum, ring) => sum + ring.length / 2, 0);
  const places = new Float64Array(4 * most);
  const owners = new Uint8Array(most);
  let count = 0;
  rings.forEach((ring, at) => {
    for (let i = 0, last = ring.length - 2; i < ring.length; last = i, i += 2) {
      if (ring[last] === ring[i] && ring[last + 1] === ring[i + 1]) continue;
      places[4 * count] = ring[last]!;
      places[4 * count + 1] = ring[last + 1]!;
      places[4 * count + 2] = ring[i]!;
      places[4 * count + 3] = ring[i + 1]!;
      owners[count] = at < ownRings ? AREA : OTHER;
      count += 1;
    }
  });
  return { places: places.subarray(0, 4 * count), owners: owners.subarray(0, count) };
}

/** A ring with the same ground on its left all along. */
interface Cycle {
  ring: number[];
  /** Above 0 around a face, below 0 around a hole in one. */
  size: number;
  /** Which of the areas hold the ground on its left. */
  lies: number;
  /** A place on the ring where no other ring is. */
  probe: Place;
}

function traceCycles(edges: Edges): Cycle[] {
  const net = new RimNet(nodeEdges(edges));
  const cycles: Cycle[] = [];
  for (const sides of net.cycles()) {
    const ring: number[] = [];
    for (const side of sides) ring.push(...net.startOf(side));
    const size = twiceArea(ring);
    if (size === 0) continue;
    const steepest = sides.reduce((a, b) => (net.climbOf(b) > net.climbOf(a) ? b : a));
    const lies = net.groundLeftOf(steepest);
    if (lies & AREA) cycles.push({ ring, size, lies, probe: net.middleOf(steepest) });
  }
  return cycles;
}

function assemble(cycles: readonly Cycle[]): Area[] {
  const areas = cycles
    .filter(({ size }) => size > 0)
    .sort((a, b) => a.size - b.size)
    .map(({ ring, size }) => ({ size, rings: [ring] }));
  for (const { ring, size, probe } of cycles) {
    if (size > 0) continue;
    const holder = areas.find((area) => area.size > -size && holds(area.rings[0]!, probe));
    holder?.rings.push(ring);
  }
  return areas.map(({ rings }) => rings);
}

export function holds(ring: Ring, place: Place): boolean {
  let inside = false;
  for (let i = 0, last = ring.length - 2; i < ring.length; last = i, i += 2) {
    if (passesWestOf(place, ring[last]!, ring[last + 1]!, ring[i]!, ring[i + 1]!)) inside = !inside;
  }
  return inside;
}

export function twiceArea(ring: Ring): number {
  let sum = 0;
  for (let i = 0, last = ring.length - 2; i < ring.length; last = i, i += 2) {
    sum += ring[last]! * ring[i + 1]! - ring[i]! * ring[last + 1]!;
  }
  return sum;
}
