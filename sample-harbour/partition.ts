import { simplify } from '../src/lib/simplify.ts';
import type { Point } from './frame.ts';
import { crossingLines, ringArea, ringHolds } from './lines.ts';

/**
 * Cuts a grid of heights into areas that share their edges: where the shore, a depth contour and the
 * limit of a dredged area meet, all of them hold the very same point.
 *
 * Every place belongs to the first claim whose field reaches its level there, or else to the rest.
 */
export interface Claim {
  /** One value for each grid point, row by row from the south-west. */
  field: Float32Array;
  from: number;
}

export interface Survey {
  columns: number;
  rows: number;
  claims: readonly Claim[];
  /** Claims of one group form one area: the quay and the natural ground are both land. */
  groups: readonly number[];
  /** Width of a grid square as a share of its height. */
  stretch: number;
  /** In grid squares: how far a line may be straightened, and the smallest island or pool kept. */
  tolerance: number;
  smallest: number;
}

/** The claim that lies on one side of an edge; their count stands for the rest, null beyond the grid. */
type Side = number | null;

export interface Edge {
  points: Point[];
  left: number;
  right: Side;
}

export interface Area {
  group: number;
  rings: Point[][];
}

export function partition(survey: Survey): { edges: Edge[]; areas: Area[] } {
  const edges = joinEdges(new Tracer(survey).trace(), survey.groups).filter(
    (edge) => !isSpeck(edge, survey.smallest),
  );
  const straightened = straighten(edges, survey);
  return { edges: straightened, areas: assemble(edges, straightened, survey.groups) };
}

function isSpeck(edge: Edge, smallest: number): boolean {
  const first = edge.points[0]!;
  const last = edge.points[edge.points.length - 1]!;
  const closed = first[0] === last[0] && first[1] === last[1];
  return closed && Math.abs(ringArea(edge.points)) < smallest;
}

/** Straightened lines may run into each other in a tight place; there they keep all their bends. */
function straighten(edges: readonly Edge[], survey: Survey): Edge[] {
  const lines = edges.map((edge) => simplify(edge.points, survey.tolerance, survey.stretch));
  for (let attempt = 0; attempt < 4; attempt++) {
    const crossing = crossingLines(lines, 3);
    if (crossing.size === 0) break;
    for (const at of crossing) {
      const finer = attempt < 2 ? survey.tolerance / 4 ** (attempt + 1) : 0;
      lines[at] = finer
        ? simplify(edges[at]!.points, finer, survey.stretch)
        : [...edges[at]!.points];
    }
  }
  return edges.map((edge, i) => ({ ...edge, points: lines[i]! }));
}

interface Vertex {
  x: number;
  y: number;
  /** One value for each claim. */
  values: readonly number[];
}

interface Piece {
  claim: number;
  ring: Vertex[];
}

interface Stroke {
  from: Point;
  to: Point;
  left: number;
  right: Side;
}

/** Finds the short strokes that part two areas, one grid square after the other. */
class Tracer {
  readonly #survey: Survey;
  readonly #strokes: Stroke[] = [];
  readonly #claimAt: Uint8Array;

  constructor(survey: Survey) {
    this.#survey = survey;
    const { claims, columns, rows } = survey;
    this.#claimAt = new Uint8Array(columns * rows).fill(claims.length);
    for (let k = claims.length - 1; k >= 0; k--) {
      const { field, from } = claims[k]!;
      for (let at = 0; at < field.length; at++) if (field[at]! >= from) this.#claimAt[at] = k;
    }
  }

  trace(): Stroke[] {
    const { columns, rows } = this.#survey;
    for (let row = 0; row < rows - 1; row++) {
      for (let column = 0; column < columns - 1; column++) this.#square(column, row);
    }
    return this.#strokes;
  }

  #square(column: number, row: number): void {
    const { columns } = this.#survey;
    const at = row * columns + column;
    const claim = this.#claimAt[at]!;
    const even =
      claim === this.#claimAt[at + 1] &&
      claim === this.#claimAt[at + columns] &&
      claim === this.#claimAt[at + columns + 1];
    const outer = this.#outerSides(column, row);
    if (even && outer.length === 0) return;
    const corners = [
      this.#vertex(column, row),
      this.#vertex(column + 1, row),
      this.#vertex(column + 1, row + 1),
      this.#vertex(column, row + 1),
    ] as const;
    const middle: Vertex = {
      x: column + 0.5,
      y: row + 0.5,
      values: corners[0].values.map(
        (value, k) =>
          (value + corners[1].values[k]! + corners[2].values[k]! + corners[3].values[k]!) / 4,
      ),
    };
    for (let side = 0; side < 4; side++) {
      const triangle = [corners[side]!, corners[(side + 1) % 4]!, middle];
      const pieces = even ? [{ claim, ring: triangle }] : cut(triangle, this.#survey.claims);
      this.#within(pieces);
      if (outer.includes(side)) this.#along(pieces, middle);
    }
  }

  /** Sides (south, east, north, west) beyond which nothing lies. */
  #outerSides(column: number, row: number): number[] {
    const { columns, rows } = this.#survey;
    const isOuter = [row === 0, column === columns - 2, row === rows - 2, column === 0];
    return [0, 1, 2, 3].filter((side) => isOuter[side]);
  }

  #vertex(column: number, row: number): Vertex {
    const at = row * this.#survey.columns + column;
    return { x: column, y: row, values: this.#survey.claims.map((claim) => claim.field[at]!) };
  }

  #within(pieces: readonly Piece[]): void {
    pieces.forEach((piece, i) => {
      for (let k = 0; k < piece.ring.length; k++) {
        const from = piece.ring[k]!;
        const to = piece.ring[(k + 1) % piece.ring.length]!;
        for (let j = i + 1; j < pieces.length; j++) {
          if (!runs(pieces[j]!.ring, to, from)) continue;
          this.#stroke(from, to, piece.claim, pieces[j]!.claim);
        }
      }
    });
  }

  /** The square's own side: everything on it that does not touch the middle. */
  #along(pieces: readonly Piece[], middle: Vertex): void {
    const horizontal = (v: Vertex) => v.y !== middle.y && Number.isInteger(v.y);
    const vertical = (v: Vertex) => v.x !== middle.x && Number.isInteger(v.x);
    for (const { claim, ring } of pieces) {
      for (let k = 0; k < ring.length; k++) {
        const from = ring[k]!;
        const to = ring[(k + 1) % ring.length]!;
        const onSide =
          (horizontal(from) && horizontal(to) && from.y === to.y) ||
          (vertical(from) && vertical(to) && from.x === to.x);
        if (!onSide) continue;
        this.#stroke(from, to, claim, null);
      }
    }
  }

  #stroke(from: Vertex, to: Vertex, left: number, right: Side): void {
    const a = snap(from);
    const b = snap(to);
    if (a[0] === b[0] && a[1] === b[1]) return;
    this.#strokes.push({ from: a, to: b, left, right });
  }
}

const SNAP = 16_384;

function snap(vertex: Vertex): Point {
  return [Math.round(vertex.x * SNAP) / SNAP, Math.round(vertex.y * SNAP) / SNAP];
}

function runs(ring: readonly Vertex[], from: Vertex, to: Vertex): boolean {
  const at = ring.indexOf(from);
  return at >= 0 && ring[(at + 1) % ring.length] === to;
}

/** Hands each claim its part of a triangle. Heights are taken as straight slopes across it. */
function cut(triangle: Vertex[], claims: readonly Claim[]): Piece[] {
  const pieces: Piece[] = [];
  let rest = triangle;
  for (let k = 0; k < claims.length; k++) {
    const { from } = claims[k]!;
    const inside = rest.filter((v) => v.values[k]! >= from).length;
    if (inside === 0) continue;
    if (inside === rest.length) {
      pieces.push({ claim: k, ring: rest });
      return pieces;
    }
    const claimed: Vertex[] = [];
    const left: Vertex[] = [];
    rest.forEach((vertex, i) => {
      const next = rest[(i + 1) % rest.length]!;
      const isIn = vertex.values[k]! >= from;
      (isIn ? claimed : left).push(vertex);
      if (isIn === next.values[k]! >= from) return;
      const between = crossing(vertex, next, k, from);
      claimed.push(between);
      left.push(between);
      for (const piece of pieces) insertBetween(piece.ring, next, vertex, between);
    });
    pieces.push({ claim: k, ring: claimed });
    rest = left;
  }
  pieces.push({ claim: claims.length, ring: rest });
  return pieces;
}

function insertBetween(ring: Vertex[], from: Vertex, to: Vertex, between: Vertex): void {
  const at = ring.indexOf(from);
  if (at >= 0 && ring[(at + 1) % ring.length] === to) ring.splice(at + 1, 0, between);
}

/** Reckoned from the same end whichever triangle asks, so that neighbours get the same point. */
function crossing(one: Vertex, other: Vertex, k: number, level: number): Vertex {
  const first = one.x < other.x || (one.x === other.x && one.y < other.y);
  const a = first ? one : other;
  const b = first ? other : one;
  const t = (level - a.values[k]!) / (b.values[k]! - a.values[k]!);
  return {
    x: a.x + t * (b.x - a.x),
    y: a.y + t * (b.y - a.y),
    values: a.values.map((value, i) => value + t * (b.values[i]! - value)),
  };
}

/** Joins strokes end to end until three areas meet or what lies beside them changes. */
function joinEdges(strokes: readonly Stroke[], groups: readonly number[]): Edge[] {
  const areaOf = (side: Side) => (side === null ? -1 : groups[side]!);
  const kept = strokes.filter((stroke) => areaOf(stroke.left) !== areaOf(stroke.right));
  const ends = new Map<number, number[]>();
  kept.forEach((stroke, i) => {
    for (const end of [stroke.from, stroke.to]) {
      const known = ends.get(keyOf(end));
      if (known) known.push(i);
      else ends.set(keyOf(end), [i]);
    }
  });
  const used = new Uint8Array(kept.length);
  const edges: Edge[] = [];
  const walk = (start: number, forward: boolean): void => {
    let heading = facing(kept[start]!, forward);
    const points: Point[] = [heading.from];
    const { left, right } = heading;
    for (let at: number | null = start; at !== null && !used[at]; ) {
      used[at] = 1;
      points.push(heading.to);
      at = follower(kept, ends.get(keyOf(heading.to))!, at, heading);
      if (at !== null) heading = facing(kept[at]!, startsAt(kept[at]!, heading.to));
    }
    if (left !== null) edges.push({ points, left, right });
    else edges.push({ points: points.reverse(), left: right!, right: null });
  };
  for (const forward of [true, false]) {
    kept.forEach((stroke, i) => {
      const back = facing(stroke, !forward);
      const isEnd = follower(kept, ends.get(keyOf(back.to))!, i, back) === null;
      if (isEnd && !used[i]) walk(i, forward);
    });
  }
  kept.forEach((_, i) => {
    if (!used[i]) walk(i, true);
  });
  return edges;
}

interface Heading {
  from: Point;
  to: Point;
  left: Side;
  right: Side;
}

function facing(stroke: Stroke, forward: boolean): Heading {
  if (forward) return stroke;
  return { from: stroke.to, to: stroke.from, left: stroke.right, right: stroke.left };
}

function startsAt(stroke: Stroke, [x, y]: Point): boolean {
  return stroke.from[0] === x && stroke.from[1] === y;
}

/** The stroke that continues a line with the same neighbours, when only two meet at its end. */
function follower(
  strokes: readonly Stroke[],
  meeting: readonly number[],
  at: number,
  heading: Heading,
): number | null {
  if (meeting.length !== 2) return null;
  const other = meeting[0] === at ? meeting[1]! : meeting[0]!;
  const next = facing(strokes[other]!, startsAt(strokes[other]!, heading.to));
  return next.left === heading.left && next.right === heading.right ? other : null;
}

function keyOf([x, y]: Point): number {
  return x * SNAP * 2 ** 26 + y * SNAP;
}

/** Walks round every area along its edges and puts the holes where they belong. */
function assemble(
  traced: readonly Edge[],
  edges: readonly Edge[],
  groups: readonly number[],
): Area[] {
  const ways = edges.flatMap((edge, i) => [
    { edge, forward: true, first: traced[i]!.points[1]! },
    { edge, forward: false, first: traced[i]!.points.at(-2)! },
  ]);
  const startOf = (way: number) => {
    const { edge, forward } = ways[way]!;
    return forward ? edge.points[0]! : edge.points[edge.points.length - 1]!;
  };
  const leaving = new Map<number, number[]>();
  ways.forEach((_, way) => {
    const key = keyOf(startOf(way));
    const known = leaving.get(key);
    if (known) known.push(way);
    else leaving.set(key, [way]);
  });
  const angle = (way: number) => {
    const [x, y] = startOf(way);
    const { first } = ways[way]!;
    return Math.atan2(first[1] - y, first[0] - x);
  };
  for (const fan of leaving.values()) fan.sort((a, b) => angle(a) - angle(b));

  const outer: { area: Area; size: number }[] = [];
  const holes: { ring: Point[]; group: number }[] = [];
  const done = new Uint8Array(ways.length);
  ways.forEach(({ edge, forward }, start) => {
    const side = forward ? edge.left : edge.right;
    if (done[start] || side === null) return;
    const ring: Point[] = [startOf(start)];
    for (let way = start; !done[way]; ) {
      done[way] = 1;
      const { points } = ways[way]!.edge;
      const along = ways[way]!.forward ? points : [...points].reverse();
      for (let i = 1; i < along.length; i++) ring.push(along[i]!);
      const back = way ^ 1;
      const fan = leaving.get(keyOf(startOf(back)))!;
      way = fan[(fan.indexOf(back) + fan.length - 1) % fan.length]!;
    }
    const group = groups[side]!;
    const size = ringArea(ring);
    if (size > 0) outer.push({ area: { group, rings: [ring] }, size });
    else if (size < 0) holes.push({ ring, group });
  });
  outer.sort((a, b) => a.size - b.size);
  const boxes = outer.map(({ area }) => boxOf(area.rings[0]!));
  for (const { ring, group } of holes) {
    const [x, y] = ring[0]!;
    const holder = outer.find(({ area: other }, i) => {
      const [west, south, east, north] = boxes[i]!;
      return (
        other.group === group &&
        x > west &&
        x < east &&
        y > south &&
        y < north &&
        ringHolds(other.rings[0]!, x, y)
      );
    });
    holder?.area.rings.push(ring);
  }
  return outer.map(({ area }) => area);
}

function boxOf(ring: readonly Point[]): [number, number, number, number] {
  let [west, south] = ring[0]!;
  let [east, north] = ring[0]!;
  for (const [x, y] of ring) {
    west = Math.min(west, x);
    east = Math.max(east, x);
    south = Math.min(south, y);
    north = Math.max(north, y);
  }
  return [west, south, east, north];
}
