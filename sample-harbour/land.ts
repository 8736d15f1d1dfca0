/*
 * Builds the features of the land tiles: shores copied from the charts, then contours, summits,
 * ground cover, roads, places and lakes. Heights and cover work alike: measure() samples a
 * function of x and y onto a grid of degrees, and trace() turns that Field into lines or polygons
 * at given levels. The hill survey is shared by contours and summits. Results go to the LAND and
 * BASE files of the atlas, except that some 50 metre contours are also drawn on the charts. The
 * charts must be in the atlas before drawLand() runs.
 */
import { partGeometry } from '../tiling/charts/part-geometry.ts';
import type { Shape } from '../tiling/feature-files.ts';
import { type Atlas, along, at, degrees, within } from './atlas.ts';
import { CELLS } from './cells.ts';
import { draw, extentOf, middleOf, simpleShapes } from './draw.ts';
import { ahead, distance, type Point, toX, toY } from './frame.ts';
import { chance, ripples } from './noise.ts';
import { partition } from './partition.ts';
import { TOWNS } from './plan.ts';
import { blob, depthInside, type Outline, outline } from './shapes.ts';
import { isDry } from './siting.ts';
import { groundAt, HIGH_WATER, QUAY_HEIGHT, quayAt } from './terrain.ts';

const LAND = 'ZAVO_LAND';
const BASE = 'ZAVO_BASE';

/** The land tiles' features. */
export function drawLand(atlas: Atlas): void {
  followShores(atlas);
  const ground = surveyHills();
  drawContours(atlas, ground);
  drawSummits(atlas, ground);
  drawCover(atlas);
  drawRoads(atlas);
  drawPlaces(atlas);
  drawLakes(atlas);
}

/** Land and its edge are those of the finest chart over each place. */
function followShores(atlas: Atlas): void {
  for (const cell of CELLS.filter(({ purpose }) => purpose >= 3)) {
    // Empty for the finest purpose, whose shores then pass through uncut.
    const finer = CELLS.filter(({ purpose }) => purpose > cell.purpose).map(extentOf);
    for (const { class: of, geometry } of atlas.files().get(cell.name) ?? []) {
      const isLand = of === 'LNDARE' && geometry.type === 'Polygon';
      // The soft band along the edge would cross itself around a breakwater.
      const isEdge = of === 'COALNE' && geometry.type === 'LineString';
      if (!isLand && !isEdge) continue;
      // Cuts away the extent of one finer chart after another, so that no shore is drawn twice
      // where charts overlap. The value turns null once nothing is left, and the remaining charts
      // are skipped.
      const shown = finer.reduce<Shape | null>(
        (rest, chart) => rest && partGeometry(rest, chart).beyond,
        geometry,
      );
      for (const part of shown ? simpleShapes(shown) : []) {
        atlas.add(LAND, isLand ? 'land_base' : 'land_edge', part, {});
      }
    }
  }
}

/**
 * A grid of samples with west, south and step in degrees. Values run row by row from the southwest
 * corner, so a sample sits at row * columns + column.
 */
interface Field {
  west: number;
  south: number;
  step: number;
  columns: number;
  rows: number;
  values: Float32Array;
}

function measure(
  [west, south, east, north]: readonly [number, number, number, number],
  step: number,
  valueAt: (x: number, y: number) => number,
): Field {
  // One more sample than there are steps, so both borders are measured; rounding absorbs the error
  // of dividing decimals. COUNTRY at 0.001 gives 601 columns and 321 rows.
  const columns = Math.round((east - west) / step) + 1;
  const rows = Math.round((north - south) / step) + 1;
  const values = new Float32Array(columns * rows);
  for (let row = 0, cell = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++, cell++) {
      // The grid is even in degrees, but valueAt() gets metres, as the terrain and town functions
      // expect.
      values[cell] = valueAt(toX(west + column * step), toY(south + row * step));
    }
  }
  return { west, south, step, columns, rows, values };
}

/**
 * West, south, east and north in degrees, in the order measure() takes them.
 */
const COUNTRY = [-71.36, 42.2, -70.76, 42.52] as const;

/** Metres from the edge of the drawn country, with ripples to hide that it is straight. */
function fromEdge(x: number, y: number): number {
  const [west, south, east, north] = COUNTRY;
  const nearest = Math.min(x - toX(west), toX(east) - x, y - toY(south), toY(north) - y);
  // The value reaches zero about 900 metres inside the border, so a wood ends before the grid does
  // and is not cut off in a straight line.
  return nearest - 900 * (1 + ripples(x, y, 2_600, 300, 0.5, 90));
}

function surveyHills(): Field {
  // Quays are levelled to one height, so no contour wanders across them.
  return measure(COUNTRY, 0.001, (x, y) => (quayAt(x, y) > 0 ? QUAY_HEIGHT : groundAt(x, y, 90)));
}

/**
 * Levels must run from high to low, because a position in the list stands both for a claim and for
 * its height. Ground below the last level gets the extra group at the end.
 */
function trace(field: Field, levels: readonly number[], smallest: number) {
  const { columns, rows, west, south, step } = field;
  const { edges, areas } = partition({
    columns,
    rows,
    claims: levels.map((from) => ({ field: field.values, from })),
    groups: [...levels, null].map((_, claim) => claim),
    stretch: 0.74,
    tolerance: 0.2,
    smallest,
  });
  const place = ([x, y]: Point) => [degrees(west + x * step), degrees(south + y * step)];
  // An edge with nothing on its right is left out of the lines. Between two groups the smaller
  // index is the higher ground, and its level names the contour: left 9 and right 10 in
  // drawContours() give levels[9], which is 50. The areas leave out the extra group.
  return {
    lines: edges
      .filter(({ right }) => right !== null)
      .map(({ points, left, right }) => ({
        level: levels[Math.min(left, right!)]!,
        geometry: { type: 'LineString', coordinates: points.map(place) } satisfies Shape,
      })),
    areas: areas
      .filter(({ group }) => group < levels.length)
      .map(({ rings }) => ({
        type: 'Polygon' as const,
        coordinates: rings.map((ring) => ring.map(place)),
      })),
  };
}

function drawContours(atlas: Atlas, ground: Field): void {
  const levels = Array.from({ length: 14 }, (_, i) => 140 - i * 10);
  for (const { level, geometry } of trace(ground, levels, 4).lines) {
    // Tested before the multiples of 20, so 100 counts as an index line and shows from 11. Of the
    // rest, 120 shows from 12 and 130 from 13.
    const isIndex = level % 50 === 0;
    atlas.add(LAND, 'land_contour', geometry, {
      min_z: isIndex ? 11 : level % 20 === 0 ? 12 : 13,
      is_index: isIndex ? 1 : 0,
      index_z: isIndex ? 11 : undefined,
    });
    if (level !== 50) continue;
    const [x] = middleOf(geometry);
    // Sends to the charts just the longer 50 metre lines whose middle lies east of -4,000.
    if (x > -4_000 && geometry.coordinates.length > 20) {
      draw(atlas, 4, [['LNDELV', geometry, { ELEVAT: level }]]);
    }
  }
}

const HILLS = [
  'Signal Hill',
  'Great Merrow',
  'Kite Hill',
  'Barrow Top',
  'Long Tom',
  'Ashdown Beacon',
  'Sheepfold',
  'Cold Shoulder',
  'Maiden Hill',
  'Penhallow Down',
  'Pinnacle Wood',
  'Lantern Hill',
  'Old Harry Tor',
  'Windy Ridge',
];

function drawSummits(atlas: Atlas, { west, south, step, columns, rows, values }: Field): void {
  const tops: { place: Point; height: number }[] = [];
  // The margin of three keeps the seven by seven window below inside the grid; without it, an
  // index would run into a neighbouring row or off the array.
  for (let row = 3; row < rows - 3; row++) {
    for (let column = 3; column < columns - 3; column++) {
      const height = values[row * columns + column]!;
      if (height < 45) continue;
      // Equal heights pass, so a flat top yields several candidates; the spacing test further down
      // keeps one of those lying close together.
      const isTop = [-3, -2, -1, 0, 1, 2, 3].every((j) =>
        [-3, -2, -1, 0, 1, 2, 3].every((i) => values[(row + j) * columns + column + i]! <= height),
      );
      if (isTop) tops.push({ place: [toX(west + column * step), toY(south + row * step)], height });
    }
  }
  const chosen: typeof tops = [];
  // Going from the highest down lets the higher of two close tops win. A top within 2,600 metres
  // of a chosen one is dropped.
  for (const top of tops.sort((a, b) => b.height - a.height)) {
    if (chosen.some(({ place }) => distance(place, top.place) < 2_600)) continue;
    chosen.push(top);
  }
  // Names go out by height, so the highest top is the first in HILLS, and tops beyond the list
  // stay unnamed. A change in the terrain can move a name to another hill.
  chosen.slice(0, HILLS.length).forEach(({ place, height }, i) => {
    const summit = { name: HILLS[i]!, peak_m: Math.round(height), min_z: i < 6 ? 11 : 12 };
    atlas.add(LAND, 'land_summit', at(place), { ...summit, anchor: anchorOf(i) });
  });
}

function anchorOf(i: number): string {
  return ['top', 'left', 'bottom', 'right'][i % 4]!;
}

/** Metres from the water's edge, roughly, on the land side. */
function clearOfWater(x: number, y: number): number {
  const quay = quayAt(x, y);
  // Each metre of height counts as 20 metres of distance, starting 0.4 above high water: ground
  // 2.4 metres above it gives 40. On a quay the larger of the two values holds.
  return Math.max(quay, (groundAt(x, y, 30, false) - HIGH_WATER - 0.4) * 20);
}

/** Metres inside the nearest town, with an uneven edge. */
function townAt(x: number, y: number): number {
  // The largest value wins because depthInside() is positive within an outline; this joins the
  // towns into one area.
  const inside = Math.max(...Object.values(TOWNS).map((town) => depthInside(town, x, y, 400)));
  return inside + 90 * ripples(x, y, 420, 100, 0.5, 40);
}

function drawCover(atlas: Atlas): void {
  // Cover lies where the field is above zero. Conditions are therefore joined with Math.min, which
  // is positive just where each of them is.
  const cover = (kind: string, min_z: number, field: Field) => {
    for (const geometry of trace(field, [0], 12).areas) {
      atlas.add(LAND, 'land_cover', geometry, { class: kind, min_z });
    }
  };
  const near = [-71.095, 42.325, -70.99, 42.395] as const;
  cover(
    'urban',
    11,
    measure(near, 0.0005, (x, y) => Math.min(townAt(x, y), clearOfWater(x, y))),
  );
  const woods = measure(COUNTRY, 0.001, (x, y) => {
    // The offset samples another stretch of the ripples than the plain x would. Raising 0.14 thins
    // the woods.
    const thick = ripples(x + 40_000, y, 3_800, 300, 0.5, 90) - 0.14;
    // Woods keep 70 metres from the water and 60 from a town. With ripples of 0.3 the first term
    // is 64, but at 100 metres from the water the second is 30, and the smaller decides.
    return Math.min(thick * 400, clearOfWater(x, y) - 70, -townAt(x, y) - 60, fromEdge(x, y));
  });
  cover('wood', 11, woods);
  const marsh = outline([
    [3_900, -2_600],
    [5_600, -2_900],
    [5_700, -4_700],
    [4_200, -4_800],
  ]);
  const dunes = outline([
    [13_500, -9_700],
    [20_500, -9_900],
    [24_000, -13_000],
    [21_000, -13_200],
  ]);
  // Positive from the water's edge to wide metres inland, and within the shape. With wide at 75, a
  // place 30 metres inland gives the smaller of 30 and 45.
  const strip = (shape: Outline, wide: number) => (x: number, y: number) => {
    const inland = clearOfWater(x, y);
    return Math.min(inland, wide - inland, depthInside(shape, x, y, 500));
  };
  cover('wetland', 12, measure([-71.01, 42.312, -70.975, 42.34], 0.0003, strip(marsh, 75)));
  cover('sand', 12, measure([-70.9, 42.235, -70.76, 42.275], 0.0005, strip(dunes, 80)));
}

/** The parts of a road that lie on dry land; bridges belong to the charts. */
function drawRoad(atlas: Atlas, kind: string, bends: readonly Point[], town?: Outline): void {
  let piece: Point[] = [];
  // Ends the current piece and starts a new one. Pieces of three samples or fewer are dropped,
  // which removes scraps on small bits of dry land.
  const finish = () => {
    const ends = [piece[0], piece.at(-1)];
    if (piece.length > 3 && ends[0] && ends[1]) {
      // The samples serve to find the water; the drawn line needs the ends and the true bends. The
      // includes() test compares by identity, so it relies on the bends themselves having been
      // pushed and not copies.
      const corners = piece.filter(
        (p, i) => i === 0 || i === piece.length - 1 || bends.includes(p),
      );
      atlas.add(LAND, 'land_road', along(corners), { kind });
    }
    piece = [];
  };
  bends.forEach((bend, i) => {
    const next = bends[i + 1];
    // Samples lie about 25 metres apart: 110 metres makes four steps of 27.5. The minimum of one
    // keeps a bend that almost touches the next, and the last bend is sampled once.
    const steps = next ? Math.max(1, Math.round(distance(bend, next) / 25)) : 1;
    for (let k = 0; k < steps; k++) {
      const t = k / steps;
      const place: Point =
        k === 0 || !next
          ? bend
          : [bend[0] + (next[0] - bend[0]) * t, bend[1] + (next[1] - bend[1]) * t];
      const isOn = isDry(place) && (!town || depthInside(town, place[0], place[1]) > 0);
      if (isOn) piece.push(place);
      else finish();
    }
  });
  // A road that ends on dry land still has its last piece open here.
  finish();
}

function drawRoads(atlas: Atlas): void {
  for (const bends of HIGHWAYS) drawRoad(atlas, 'highway', bends);
  for (const bends of COUNTRY_ROADS) drawRoad(atlas, 'road', bends);
  const grids = [
    { town: TOWNS.city, course: 36.9, apart: 165 },
    { town: TOWNS.southside, course: 37.9, apart: 210 },
    { town: TOWNS.narrowsgate, course: 15, apart: 190 },
  ];
  for (const { town, course, apart } of grids) {
    const middle: Point = [(town.west + town.east) / 2, (town.south + town.north) / 2];
    // Lays 29 streets each way, centred on the town: in the city they reach 14 * 165 = 2,310
    // metres to either side. Each is 5,200 metres long, and drawRoad() trims it to the outline.
    for (let i = -14; i <= 14; i++) {
      for (const way of [course, course + 90]) {
        const start = ahead(ahead(middle, way + 90, i * apart), way, -2_600);
        drawRoad(atlas, 'road', [start, ahead(start, way, 5_200)], town);
      }
    }
  }
}

const HIGHWAYS: readonly (readonly Point[])[] = [
  [
    [-15_500, 5_900],
    [-9_800, 4_200],
    [-5_600, 3_300],
    [-2_600, 2_050],
    [-2_120, 1_300],
    [-2_205, 640],
    [-2_295, 100],
    [-2_350, -700],
    [-2_700, -2_600],
    [-1_200, -5_400],
    [3_200, -8_200],
    [8_900, -11_000],
    [11_800, -15_800],
  ],
  [
    [-2_120, 1_900],
    [-1_500, 3_300],
    [400, 4_400],
    [3_100, 4_900],
    [5_600, 7_000],
    [7_100, 9_900],
    [8_700, 14_000],
  ],
];

/**
 * Roads meet because they repeat a bend of another road exactly, such as [-1,200, -5,400] on the
 * first highway. Move such a point in each list that holds it.
 */
const COUNTRY_ROADS: readonly (readonly Point[])[] = [
  [
    [-1_200, -5_400],
    [900, -4_600],
    [2_250, -3_400],
    [2_700, -2_300],
    [2_650, -1_350],
  ],
  [
    [3_200, -8_200],
    [4_300, -6_300],
    [6_100, -5_200],
    [8_300, -6_100],
    [9_350, -6_900],
  ],
  [
    [400, 4_400],
    [1_900, 3_750],
    [2_800, 2_850],
    [3_250, 1_900],
  ],
  [
    [5_600, 7_000],
    [7_300, 6_900],
    [9_000, 7_900],
  ],
  [
    [-2_350, -700],
    [-4_900, -900],
    [-6_900, 250],
    [-9_700, 150],
    [-13_500, -1_200],
  ],
  [
    [-6_900, 250],
    [-7_060, 1_190],
    [-7_000, 1_650],
    [-5_600, 3_300],
  ],
  [
    [-9_800, 4_200],
    [-9_300, 9_500],
    [-5_200, 13_500],
  ],
];

function drawPlaces(atlas: Atlas): void {
  const towns: readonly (readonly [string, Point, number, number, boolean])[] = [
    ['Wexcombe', [-1_500, 1_750], 13, 412_000, true],
    ['Ashdown', [-6_900, 150], 7, 18_400, true],
    ['Narrowsgate', [3_150, 2_100], 6, 9_200, true],
    ['Great Barrow', [-9_800, 4_300], 8, 31_000, false],
    ['Penhallow', [5_500, 6_900], 5, 4_300, false],
    ['Kettleby', [3_100, -8_100], 5, 2_900, false],
    ['Upper Saltbox', [800, -4_700], 4, 1_700, false],
    ['Marlow Corner', [-5_300, 13_300], 4, 1_100, false],
    ['Dunford', [8_800, -11_000], 5, 5_600, false],
  ];
  towns.forEach(([name, place, prank, pop, enc_dup], i) => {
    // A prank of 10 or more is set in capitals, which here is Wexcombe alone; above 5 the town
    // shows from 9 instead of 11. The place in the list also picks the label's anchor.
    const shown = { prank, pop, enc_dup, upcase: prank >= 10, min_z: prank > 5 ? 9 : 11 };
    atlas.add(LAND, 'land_town', at(place), { name, ...shown, anchor: anchorOf(i) });
  });
  const sights: readonly (readonly [string, Point])[] = [
    ['Common Park', [-1_450, 2_250]],
    ['Museum of Rigging', [-480, 1_720]],
    ['Fort Gannet Lawn', [6_450, 1_300]],
    ['Halyard Woods', [7_350, -2_500]],
    ['Signal Hill Lookout', [-2_450, 2_950]],
    ['Botanic Garden', [-1_500, -1_900]],
  ];
  sights.forEach(([name, place], i) => {
    atlas.add(LAND, 'land_poi', at(place), { name, min_z: 13, anchor: anchorOf(i + 1) });
  });
}

/** Ponds belong to the land; the two large lakes also to the world map, coarse and fine. */
function drawLakes(atlas: Atlas): void {
  const ponds: readonly Point[] = [
    [-3_900, 4_600],
    [-6_200, -3_100],
    [-800, 6_900],
    [900, -6_900],
    [4_800, 9_700],
    [-12_000, -3_900],
  ];
  ponds.forEach((place, i) => {
    // The radius starts at 170 metres and grows by up to 190. The last argument differs for each
    // pond, as it does for the lakes below.
    const shore = blob(place, 170 + chance(i, 5, 90) * 190, 80 + i);
    atlas.add(LAND, 'land_water', within(shore), { min_z: 11 });
  });
  const lakes: readonly (readonly [string, Point, number])[] = [
    ['Lake Ashdown', [-18_500, 9_500], 2_600],
    ['Kettle Water', [-14_500, -12_500], 1_500],
  ];
  lakes.forEach(([name, place, radius], i) => {
    const shore = blob(place, radius, 60 + i, 60);
    atlas.add(BASE, 'inland_water', within(shore), {});
    atlas.add(BASE, 'inland_water', within(shore), { kind: 'lake' });
    // The shore is drawn as a line, so its first point is repeated to close it.
    atlas.add(BASE, 'inland_shore', along([...shore, shore[0]!]), {});
    atlas.add(BASE, 'inland_water_label', at(place), { name });
    atlas.add(BASE, 'inland_water_label_detail', at(place), { name, min_zoom: 9 + i });
  });
}
