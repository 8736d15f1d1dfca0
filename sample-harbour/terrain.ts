import { CELLS } from './cells.ts';
import { metresInland } from './coast.ts';
import { toLat, toLon, toX, toY } from './frame.ts';
import { noise, ripples } from './noise.ts';
import {
  BAY,
  CREEKS,
  DREDGED,
  INNER_HARBOUR,
  ISLANDS,
  type Island,
  LEDGES,
  QUAYS,
  RIVER,
} from './plan.ts';
import { depthInside, depthInsideRibbon } from './shapes.ts';

/** Heights count from chart datum; the shore is drawn where high water reaches. */
export const HIGH_WATER = 2.7;
export const QUAY_HEIGHT = 4;

/** Height of the built or natural ground, in metres above chart datum, negative under water. */
export function sampleHeight(lon: number, lat: number): number {
  const x = toX(lon);
  const y = toY(lat);
  const ground = quayAt(x, y) > 0 ? QUAY_HEIGHT : groundAt(x, y, 0);
  return ground > 0 ? ground * chartedShare(lon, lat) : ground;
}

/** The invented land ends with its charts, and slopes down to their edge. */
function chartedShare(lon: number, lat: number): number {
  const { west, south, east, north } = CELLS[0]!;
  const inside = Math.min(lon - west, east - lon, lat - south, north - lat);
  return smooth(inside / EDGE_SLOPE_DEGREES);
}

const EDGE_SLOPE_DEGREES = 0.1;

/** Metres inside the nearest quay wall, negative off it; far away only a large negative number. */
export function quayAt(x: number, y: number): number {
  let best = -1e4;
  if (x < -2_200 || x > 3_200 || y < -2_100 || y > 3_000) return best;
  for (const quay of QUAYS) best = Math.max(best, depthInside(quay, x, y, 60));
  return best;
}

/** Height of the ground under water and off the quays, dredged where ships need it. */
export function groundAt(x: number, y: number, detail: number, hills = true): number {
  return dredge(x, y, naturalGroundAt(x, y, detail, hills));
}

/**
 * Height of the ground before anybody dredged it. `detail` is the spacing of the asking grid;
 * without `hills` the land lies flat, which is all that a depth chart asks and twice as quick.
 */
export function naturalGroundAt(x: number, y: number, detail: number, hills = true): number {
  const local = nearHarbour(x, y);
  const inland = local === 1 ? 0 : openShore(x, y, detail);
  if (local === 0) {
    return profile(x, y, inland, () => seaDepth(x, y, inland, detail), OPEN_BEACH, detail, hills);
  }
  const shore = harbourShore(x, y, detail);
  const metres = shore * local + inland * (1 - local);
  if (!hills && metres > 400) return 9;
  const depth = () =>
    harbourDepth(x, y, detail) * local +
    (local === 1 ? 0 : seaDepth(x, y, inland, detail) * (1 - local));
  const flats = (150 - 105 * upRiver(x)) * Math.exp(1.1 * noise(x / 1_700, y / 1_700));
  const beach = (flats + Math.max(0, x - 3_000) * 0.02) * local + OPEN_BEACH * (1 - local);
  let height = profile(x, y, metres, depth, beach, detail, hills);
  for (const ledge of LEDGE_LIST) {
    const dx = x - ledge.at[0];
    const dy = y - ledge.at[1];
    if (Math.abs(dx) > 3 * ledge.radius || Math.abs(dy) > 3 * ledge.radius) continue;
    const away = Math.sqrt(dx * dx + dy * dy) / ledge.radius;
    const rugged = 1 + 0.5 * ripples(x, y, 260, 40, 0.6, detail);
    const share = Math.exp(-1.3 * away * away * rugged);
    if (height < ledge.top) height += (ledge.top - height) * share;
  }
  return height;
}

/** Metres over which the open coast falls off to most of its depth. */
const OPEN_BEACH = 700;

const LEDGE_LIST = Object.values(LEDGES);
const ISLAND_LIST = Object.values(ISLANDS).map((island: Island) => ({
  ...island,
  sine: Math.sin((island.degreesTrue * Math.PI) / 180),
  cosine: Math.cos((island.degreesTrue * Math.PI) / 180),
}));

/** How much the hand-made plan counts here: all of it around the harbour, nothing far away. */
function nearHarbour(x: number, y: number): number {
  /** The river reaches far inland. */
  const away = Math.hypot(x < 3_500 ? (x - 3_500) * 0.6 : x - 3_500, y);
  return away < 11_500 ? 1 : away > 17_000 ? 0 : smooth((17_000 - away) / 5_500);
}

/** 0 in the harbour, 1 in the river, where everything is narrower. */
function upRiver(x: number): number {
  return smooth((-900 - x) / 700);
}

function smooth(t: number): number {
  const held = Math.min(Math.max(t, 0), 1);
  return held * held * (3 - 2 * held);
}

/** Metres inland of the open coast, negative at sea. */
function openShore(x: number, y: number, detail: number): number {
  const metres = metresInland(toLon(x), toLat(y));
  const beside = smooth(metres > 0 ? (4_000 - metres) / 1_500 : (10_000 + metres) / 3_000);
  if (beside === 0) return metres;
  return metres + 900 * beside * ripples(x, y, 7_000, 90, 0.52, detail);
}

const PLAN = { west: -25_500, south: -17_500, step: 50, columns: 931, rows: 701 } as const;
let planned: Float32Array | null = null;

/** Metres into the planned water, from a grid made once: the plan is asked for millions of points. */
function plannedWater(x: number, y: number): number {
  planned ??= Float32Array.from({ length: PLAN.columns * PLAN.rows }, (_, at) =>
    measureWater(
      PLAN.west + (at % PLAN.columns) * PLAN.step,
      PLAN.south + Math.floor(at / PLAN.columns) * PLAN.step,
    ),
  );
  const column = (x - PLAN.west) / PLAN.step;
  const row = (y - PLAN.south) / PLAN.step;
  const i = Math.floor(column);
  const at = Math.floor(row) * PLAN.columns + i;
  const u = column - i;
  const v = row - Math.floor(row);
  const below = planned[at]! * (1 - u) + planned[at + 1]! * u;
  const above = planned[at + PLAN.columns]! * (1 - u) + planned[at + PLAN.columns + 1]! * u;
  return below * (1 - v) + above * v;
}

function measureWater(x: number, y: number): number {
  const ribbons = [RIVER, ...CREEKS].map((ribbon) => depthInsideRibbon(ribbon, x, y));
  return Math.max(depthInside(BAY, x, y), depthInside(INNER_HARBOUR, x, y), ...ribbons);
}

function harbourShore(x: number, y: number, detail: number): number {
  /** Coarse charts leave the river out: it would fall to pieces between their points. */
  const isOffRiver = x < -1_500 && detail > 100;
  let inland = isOffRiver ? 500 : -plannedWater(x, y);
  for (const island of ISLAND_LIST) inland = Math.max(inland, insideIsland(island, x, y));
  const beside = smooth((700 - inland) / 300);
  if (beside === 0) return inland;
  const calm = smooth((Math.hypot(x - 500, y) - 2_500) / 3_000);
  const ragged = beside * (1 - 0.65 * upRiver(x)) * (80 + 70 * calm);
  return inland + ragged * ripples(x, y, 900, 25, 0.55, detail);
}

function insideIsland(island: (typeof ISLAND_LIST)[number], x: number, y: number): number {
  const dx = x - island.at[0];
  const dy = y - island.at[1];
  const along = (dx * island.sine + dy * island.cosine) / island.long;
  const across = (dx * island.cosine - dy * island.sine) / island.wide;
  return (1 - Math.sqrt(along * along + across * across)) * island.wide;
}

/** Depth far from any shore, inside the harbour and its bay. */
function harbourDepth(x: number, y: number, detail: number): number {
  const narrows = 8 * Math.exp(-(((x - 3_500) / 900) ** 2));
  const seaward = Math.max(0, x - 5_000) * 0.0019 + Math.max(0, x - 11_000) * 0.0016;
  const river = smooth((-1_000 - x) / 3_000) * 3.2;
  const inner = 0.55 + 0.45 * smooth((x - 1_800) / 1_400);
  const rolling = ripples(x, y, 2_600, 130, 0.45, detail);
  return Math.max(1.2, (7.6 - river + narrows + seaward) * (1 + 0.42 * rolling * inner));
}

/** Depth of the open sea by the distance from land, with banks and basins. */
function seaDepth(x: number, y: number, inland: number, detail: number): number {
  const offshore = Math.max(0, -inland);
  let shelf = SHELF[SHELF.length - 1]![1];
  for (let i = 1; i < SHELF.length; i++) {
    const [from, above] = SHELF[i - 1]!;
    const [to, below] = SHELF[i]!;
    if (offshore > to) continue;
    shelf = above + ((below - above) * (offshore - from)) / (to - from);
    break;
  }
  const banks = ripples(x, y, 90_000, 6_000, 0.42, detail) * smooth(offshore / 30_000);
  const rolling = ripples(x + 9_000, y, 9_000, 300, 0.45, detail);
  return Math.max(2, shelf * (1 + 0.5 * banks + 0.28 * rolling));
}

const SHELF = [
  [0, 9],
  [4_000, 22],
  [12_000, 44],
  [40_000, 88],
  [140_000, 160],
  [260_000, 230],
  [330_000, 1_900],
  [600_000, 4_200],
] as const;

/** The ground across the shore: hills inland, a beach, and a bottom falling to `depth`. */
function profile(
  x: number,
  y: number,
  inland: number,
  depth: () => number,
  beach: number,
  detail: number,
  hills: boolean,
): number {
  if (inland > 0) {
    const bank = HIGH_WATER + Math.min(inland * 0.05, 5);
    if (!hills) return bank;
    const rolling = 0.5 + 0.5 * ripples(x, y, 4_200, 120, 0.48, detail);
    return bank + Math.max(0, rolling) ** 1.6 * 125 * smooth(inland / 2_200);
  }
  const fall = 1 - Math.exp(inland / beach);
  const uneven = fall * 0.5 * ripples(x, y, 420, 60, 0.5, detail);
  return HIGH_WATER - (depth() + HIGH_WATER) * fall + uneven;
}

const DREDGE_BANK = 130;

/** Dredged areas are dug to their depth, with banks that slope back to the natural bottom. */
function dredge(x: number, y: number, height: number): number {
  let dug = height;
  for (const area of DREDGED) {
    if (dug <= -area.metres) continue;
    const inside = depthInside(area.shape, x, y, DREDGE_BANK);
    if (inside < -DREDGE_BANK) continue;
    const bottom = -area.metres - 0.3;
    dug = Math.min(dug, inside >= 0 ? bottom : bottom + (18 * -inside) / DREDGE_BANK);
  }
  return dug;
}
