import { ahead, type Point } from '../../../../sample-harbour/frame.ts';
import type { Station } from '../../../../services/instruments/ais-sentences.ts';
import {
  type Motion,
  MPS_PER_KNOT,
  moored,
  type Track,
  through,
} from '../../../../services/instruments/tracks.ts';
import type { Dice } from '../../../../src/lib/dice.fixture.ts';

/** What is true, whatever anybody says of it. */
export interface World {
  own: Track;
  vessels: readonly Vessel[];
  /** Where the boat is going. */
  mark: Point;
  /** When the batteries are empty, and nothing aboard says a word. */
  blackout: { from: number; until: number } | null;
}

export const isDark = ({ blackout }: World, second: number): boolean =>
  blackout !== null && blackout.from <= second && second < blackout.until;

export interface Vessel {
  station: Station;
  vesselClass: 'A' | 'B';
  track: Track;
}

export const VOYAGE_SECONDS = 240;
/** Everything that happens, happens at one of these steps. */
export const STEP_SECONDS = 0.25;

const VESSELS = 12;
const DISTRESS = 14;
export const isBeacon = ({ station }: Vessel): boolean => station.status === DISTRESS;
const TURNS_DEGREES_PER_SECOND = 4;
const GATHERS_KNOTS_PER_SECOND = 1;

export function makeWorld(dice: Dice): World {
  const own = dice.hits(0.2)
    ? moored([0, 0])
    : steered([0, 0], ordersFrom(dice, 0, { least: 3, most: 25 }));
  const vessels = Array.from({ length: VESSELS }, (_, index): Vessel => {
    const mmsi = 244_000_001 + index;
    const station = { mmsi, name: `VESSEL ${index}` };
    const vesselClass = dice.pick(['A', 'B'] as const);
    return { station, vesselClass, track: dice.hits(0.3) ? atRest(dice) : coming(dice, own) };
  });
  if (dice.hits(0.15)) vessels.push(adrift(dice));
  const mark = ahead([0, 0], dice.between(0, 360), dice.between(500, 9000));
  const from = dice.whole(30, VOYAGE_SECONDS - 60);
  const blackout = dice.hits(0.3) ? { from, until: from + dice.whole(5, 90) } : null;
  return { own, vessels, mark, blackout };
}

interface Order {
  from: number;
  courseTrue: number;
  knots: number;
}

function ordersFrom(dice: Dice, from: number, speed: { least: number; most: number }): Order[] {
  const orders: Order[] = [];
  for (let at = from; at < VOYAGE_SECONDS; at += dice.between(30, 120))
    orders.push({
      from: at,
      courseTrue: dice.between(0, 360),
      knots: dice.between(speed.least, speed.most),
    });
  return orders;
}

/** Somebody who fell overboard, with a beacon that calls for help. */
const adrift = (dice: Dice): Vessel => ({
  station: { mmsi: 972_000_001, name: '', status: DISTRESS },
  vesselClass: 'A',
  track: through([dice.between(-2000, 2000), 900], 0, dice.between(0, 360), dice.between(0, 4)),
});

const atRest = (dice: Dice): Track =>
  moored(ahead([0, 0], dice.between(0, 360), dice.between(60, 4000)));

/** On a course that leads past the boat sooner or later, unless one of them turns before that. */
function coming(dice: Dice, own: Track): Track {
  const meeting = dice.between(30, 500);
  const courseTrue = dice.between(0, 360);
  const knots = dice.between(2, 30);
  const missed = ahead(own(meeting).at, dice.between(0, 360), dice.between(0, 1500) ** 2 / 1500);
  const straight = through(missed, meeting, courseTrue, knots);
  if (dice.hits(0.6)) return straight;
  const later = ordersFrom(dice, dice.between(20, 200), { least: 2, most: 30 });
  return steered(straight(0).at, [{ from: 0, courseTrue, knots }, ...later.slice(0, 1)]);
}

/** A way as ships go: they turn and gather speed in their own time. */
function steered(start: Point, orders: readonly Order[]): Track {
  const steps: Motion[] = [];
  let { courseTrue, knots } = orders[0]!;
  let at = start;
  for (let time = 0; time <= VOYAGE_SECONDS + 1; time += STEP_SECONDS) {
    steps.push({ at, courseTrue, knots });
    const order = orders.findLast(({ from }) => from <= time) ?? orders[0]!;
    const turn = ((order.courseTrue - courseTrue + 540) % 360) - 180;
    courseTrue = (courseTrue + within(turn, TURNS_DEGREES_PER_SECOND * STEP_SECONDS) + 360) % 360;
    knots += within(order.knots - knots, GATHERS_KNOTS_PER_SECOND * STEP_SECONDS);
    at = ahead(at, courseTrue, knots * MPS_PER_KNOT * STEP_SECONDS);
  }
  return (seconds) =>
    steps[Math.max(0, Math.min(steps.length - 1, Math.round(seconds / STEP_SECONDS)))]!;
}

const within = (value: number, most: number): number => Math.max(-most, Math.min(most, value));
