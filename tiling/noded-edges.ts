/** Straight edges on a grid of whole units: from x, from y, to x, to y, from x, … */
export interface Edges {
  places: Float64Array;
  /** Whose edge each is, one bit for each owner. */
  owners: Uint8Array;
}

/** Rounding can push a piece onto its neighbour again; two or three rounds settle all real areas. */
const MOST_ROUNDS = 12;

/**
 * Cuts edges wherever another one crosses them or ends on them, so that two edges share nothing but
 * ends, or all of their length.
 */
export function nodeEdges(edges: Edges): Edges {
  let noded = edges;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const { cuts } = findMeetings(noded.places);
    if (cuts.size === 0) break;
    noded = cutAt(noded, cuts);
  }
  return noded;
}

/** Whether any two edges share more than ends. */
export function edgesMeet({ places }: Edges): boolean {
  const { cuts, seams } = findMeetings(places);
  return seams || cuts.size > 0;
}

interface Meetings {
  /** For the edge at a place in the list, where others meet it: x, y, x, y, … */
  cuts: Map<number, number[]>;
  /** Whether edges run along one another from end to end. */
  seams: boolean;
}

function findMeetings(places: Float64Array): Meetings {
  const meetings: Meetings = { cuts: new Map(), seams: false };
  const count = places.length / 4;
  const west = new Float64Array(count);
  const east = new Float64Array(count);
  const order = new Uint32Array(count);
  for (let edge = 0; edge < count; edge++) {
    const [from, to] = [places[4 * edge]!, places[4 * edge + 2]!];
    west[edge] = Math.min(from, to);
    east[edge] = Math.max(from, to);
    order[edge] = edge;
  }
  order.sort((a, b) => west[a]! - west[b]!);
  const open = new Uint32Array(count);
  let opened = 0;
  for (const edge of order) {
    let kept = 0;
    for (let i = 0; i < opened; i++) {
      const other = open[i]!;
      if (east[other]! < west[edge]!) continue;
      open[kept++] = other;
      meet(places, 4 * edge, 4 * other, meetings);
    }
    open[kept] = edge;
    opened = kept + 1;
  }
  return meetings;
}

function meet(places: Float64Array, one: number, other: number, meetings: Meetings): void {
  const ay = places[one + 1]!;
  const by = places[one + 3]!;
  const cy = places[other + 1]!;
  const dy = places[other + 3]!;
  if (ay < cy && ay < dy && by < cy && by < dy) return;
  if (ay > cy && ay > dy && by > cy && by > dy) return;
  const ax = places[one]!;
  const bx = places[one + 2]!;
  const cx = places[other]!;
  const dx = places[other + 2]!;
  /** On which side of one edge the ends of the other lie; 0 on its line. */
  const c = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
  const d = (bx - ax) * (dy - ay) - (by - ay) * (dx - ax);
  if ((c > 0 && d > 0) || (c < 0 && d < 0)) return;
  const a = (dx - cx) * (ay - cy) - (dy - cy) * (ax - cx);
  const b = (dx - cx) * (by - cy) - (dy - cy) * (bx - cx);
  if ((a > 0 && b > 0) || (a < 0 && b < 0)) return;
  if (a === 0 || b === 0 || c === 0 || d === 0) {
    if (c === 0) cutWithin(places, one, cx, cy, meetings);
    if (d === 0) cutWithin(places, one, dx, dy, meetings);
    if (a === 0) cutWithin(places, other, ax, ay, meetings);
    if (b === 0) cutWithin(places, other, bx, by, meetings);
    const isSame = (ax === cx && ay === cy) || (ax === dx && ay === dy);
    if (isSame && ((bx === cx && by === cy) || (bx === dx && by === dy))) meetings.seams = true;
    return;
  }
  const along = a / (a - b);
  const x = Math.round(ax + along * (bx - ax));
  const y = Math.round(ay + along * (by - ay));
  cutWithin(places, one, x, y, meetings);
  cutWithin(places, other, x, y, meetings);
}

/** Notes a cut at a place on an edge's line, unless it is an end or lies beyond one. */
function cutWithin(
  places: Float64Array,
  edge: number,
  x: number,
  y: number,
  { cuts }: Meetings,
): void {
  const ax = places[edge]!;
  const ay = places[edge + 1]!;
  const bx = places[edge + 2]!;
  const by = places[edge + 3]!;
  if ((x === ax && y === ay) || (x === bx && y === by)) return;
  if (x < Math.min(ax, bx) || x > Math.max(ax, bx)) return;
  if (y < Math.min(ay, by) || y > Math.max(ay, by)) return;
  const known = cuts.get(edge / 4);
  if (known) known.push(x, y);
  else cuts.set(edge / 4, [x, y]);
}

function cutAt({ places, owners }: Edges, cuts: Meetings['cuts']): Edges {
  const pieces: number[] = [];
  const pieceOwners: number[] = [];
  for (let edge = 0; edge < owners.length; edge++) {
    const [ax, ay] = [places[4 * edge]!, places[4 * edge + 1]!];
    const [bx, by] = [places[4 * edge + 2]!, places[4 * edge + 3]!];
    const found = cuts.get(edge);
    if (!found) {
      pieces.push(ax, ay, bx, by);
      pieceOwners.push(owners[edge]!);
      continue;
    }
    const stops = Array.from({ length: found.length / 2 }, (_, i) => {
      const [x, y] = [found[2 * i]!, found[2 * i + 1]!];
      return { x, y, along: (x - ax) * (bx - ax) + (y - ay) * (by - ay) };
    }).sort((a, b) => a.along - b.along);
    let [fromX, fromY] = [ax, ay];
    for (const { x, y } of [...stops, { x: bx, y: by }]) {
      if (x === fromX && y === fromY) continue;
      pieces.push(fromX, fromY, x, y);
      pieceOwners.push(owners[edge]!);
      [fromX, fromY] = [x, y];
    }
  }
  return { places: Float64Array.from(pieces), owners: Uint8Array.from(pieceOwners) };
}
