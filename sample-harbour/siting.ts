import { ahead, type Point } from './frame.ts';
import { groundAt, HIGH_WATER, QUAY_HEIGHT, quayAt } from './terrain.ts';

/** Planned places are rough: these find the nearest one that suits. */

/** The nearest place with at least `metres` of water, and water all around it. */
export function afloat(near: Point, metres = 1, clear = 25): Point {
  return nearest(near, (place) =>
    around(place, clear).every((p) => groundAt(p[0], p[1], 0, false) < -metres && !onQuay(p)),
  );
}

/** The nearest dry place, `clear` metres from the water. */
export function ashore(near: Point, clear = 15): Point {
  return nearest(near, (place) =>
    around(place, clear).every((p) => onQuay(p) || groundAt(p[0], p[1], 0, false) > HIGH_WATER),
  );
}

/** Depth below chart datum, to the tenth; negative where the ground dries or is built on. */
export function depthAt([x, y]: Point): number {
  if (quayAt(x, y) > 0) return -QUAY_HEIGHT;
  return Math.floor(-groundAt(x, y, 0, false) * 10) / 10;
}

function onQuay([x, y]: Point): boolean {
  return quayAt(x, y) > 0;
}

function around(place: Point, clear: number): Point[] {
  return [place, ...[0, 60, 120, 180, 240, 300].map((degrees) => ahead(place, degrees, clear))];
}

function nearest(near: Point, suits: (place: Point) => boolean): Point {
  for (let ring = 0; ring < 60; ring++) {
    const places = ring === 0 ? 1 : 8 + ring * 2;
    for (let i = 0; i < places; i++) {
      const place = ahead(near, (i * 360) / places, ring * (12 + ring * 2));
      if (suits(place)) return place;
    }
  }
  throw new Error(`No fitting place near ${near.map(Math.round).join(', ')}`);
}

/** Where a straight walk over the water from `from` first meets the shore. */
export function bankFrom(from: Point, degreesTrue: number, most = 3_000): Point {
  for (let metres = 0; metres < most; metres += 4) {
    const place = ahead(from, degreesTrue, metres);
    if (onQuay(place) || groundAt(place[0], place[1], 0, false) > HIGH_WATER) return place;
  }
  throw new Error(`No shore from ${from.map(Math.round).join(', ')} towards ${degreesTrue}`);
}

export function isDry(place: Point): boolean {
  return onQuay(place) || groundAt(place[0], place[1], 0, false) > HIGH_WATER;
}
