import type { Edges } from './noded-edges.ts';

export type Place = readonly [x: number, y: number];

/** Numbers a point by its place; the net may be this many units wide and high. */
const WIDEST = 2 ** 26;

/**
 * The rims of areas as a net of edges that meet only at their ends. Edge `i` has two sides: 2 i runs
 * from its start to its end, and 2 i + 1 back.
 */
export class RimNet {
  /** The points' places: x, y, x, y, … */
  readonly #points: number[] = [];
  /** For each side the point that it starts from. */
  readonly #starts: number[] = [];
  readonly #owners: number[] = [];

  constructor({ places, owners }: Edges) {
    const known = new Map<number, number>();
    const [west, south] = cornerOf(places);
    const pointAt = (x: number, y: number) => {
      const key = (x - west) * WIDEST + (y - south);
      let point = known.get(key);
      if (point === undefined) {
        point = known.size;
        known.set(key, point);
        this.#points.push(x, y);
      }
      return point;
    };
    const ends = Uint32Array.from({ length: places.length / 2 }, (_, i) =>
      pointAt(places[2 * i]!, places[2 * i + 1]!),
    );
    // Where the rim of an area runs twice, the same ground lies on both sides: that is no rim.
    const rims = new Map<number, number>();
    owners.forEach((owner, i) => {
      const [from, to] = [ends[2 * i]!, ends[2 * i + 1]!];
      const key = from < to ? from * known.size + to : to * known.size + from;
      rims.set(key, (rims.get(key) ?? 0) ^ owner);
    });
    for (const [key, owner] of rims) {
      if (owner === 0) continue;
      this.#starts.push(Math.floor(key / known.size), key % known.size);
      this.#owners.push(owner);
    }
  }

  startOf(side: number): Place {
    const point = 2 * this.#starts[side]!;
    return [this.#points[point]!, this.#points[point + 1]!];
  }

  middleOf(side: number): Place {
    const [x, y] = this.startOf(side);
    const [toX, toY] = this.startOf(side ^ 1);
    return [(x + toX) / 2, (y + toY) / 2];
  }

  climbOf(side: number): number {
    return Math.abs(this.#courseOf(side)[1]);
  }

  /** The sides around every piece of ground, which lies on their left. */
  *cycles(): Generator<number[]> {
    const next = this.#followers();
    const done = new Uint8Array(next.length);
    for (let start = 0; start < next.length; start++) {
      const cycle: number[] = [];
      for (let side = start; !done[side]; side = next[side]!) {
        done[side] = 1;
        cycle.push(side);
      }
      if (cycle.length > 0) yield cycle;
    }
  }

  /** Looks from the middle of an edge westwards: each rim on the way changes what lies there. */
  groundLeftOf(side: number): number {
    const from = this.middleOf(side);
    const own = side >> 1;
    let lies = 0;
    for (let edge = 0; edge < this.#owners.length; edge++) {
      const a = 2 * this.#starts[2 * edge]!;
      const b = 2 * this.#starts[2 * edge + 1]!;
      const points = this.#points;
      const passes = passesWestOf(from, points[a]!, points[a + 1]!, points[b]!, points[b + 1]!);
      if (passes && edge !== own) lies ^= this.#owners[edge]!;
    }
    return this.#courseOf(side)[1] > 0 ? lies : lies ^ this.#owners[own]!;
  }

  #courseOf(side: number): Place {
    const [x, y] = this.startOf(side);
    const [toX, toY] = this.startOf(side ^ 1);
    return [toX - x, toY - y];
  }

  /** For each side the one that goes on around the ground on its left. */
  #followers(): Uint32Array {
    const leaving: number[][] = Array.from({ length: this.#points.length / 2 }, () => []);
    this.#starts.forEach((point, side) => {
      leaving[point]!.push(side);
    });
    const next = new Uint32Array(this.#starts.length);
    for (const fan of leaving) {
      if (fan.length > 2) {
        fan.sort((a, b) => compareCourses(this.#courseOf(a), this.#courseOf(b)));
      }
      fan.forEach((side, i) => {
        next[side ^ 1] = fan.at(i - 1)!;
      });
    }
    return next;
  }
}

/** Whether an edge crosses the parallel of a place west of it. */
export function passesWestOf(
  [x, y]: Place,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): boolean {
  return ay > y !== by > y && ax + ((y - ay) / (by - ay)) * (bx - ax) < x;
}

/** Orders directions by their angle, exactly. */
function compareCourses([ax, ay]: Place, [bx, by]: Place): number {
  const half = (x: number, y: number) => (y > 0 || (y === 0 && x > 0) ? 0 : 1);
  return half(ax, ay) - half(bx, by) || bx * ay - ax * by;
}

function cornerOf(places: Float64Array): Place {
  let [west, south] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let i = 0; i < places.length; i += 2) {
    west = Math.min(west, places[i]!);
    south = Math.min(south, places[i + 1]!);
  }
  return [west, south];
}
