/*
 * Puts each name in the table on the charts twice over: as a point in every cell that covers its
 * place and whose purpose lies in the name's range, and once as a PLACENAME point in the first of
 * those cells. A name with an extent is also drawn as an area that carries no label. The position
 * of an entry in the table becomes its rank, so reordering entries changes what is written. Small
 * builder functions fill the table when the module loads.
 */
import { type Atlas, at, type Properties, within } from './atlas.ts';
import { CELLS, coveredBy, covers, dominatorAt } from './cells.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { draw } from './draw.ts';
import { type Point, toLat, toLon, toX, toY } from './frame.ts';
import { ISLANDS, LEDGES, TOWNS } from './plan.ts';
import { blob, inBlocks, type Outline } from './shapes.ts';

interface Name {
  objectClass: 'SEAARE' | 'LNDRGN' | 'BUAARE';
  name: string;
  place: Point;
  /** Purposes of the coarsest and the finest cells that carry the name. */
  from: number;
  /**
   * Both ends count: [5, 5] prints the name in cells of purpose 5 alone.
   */
  to: number;
  /** Radius in metres of the water, or outline of the town, it stands for; else only a point. */
  extent?: number | Outline;
  /** Size class on the name layer, 1 the largest. */
  tier: number;
  /**
   * Spread after the spelled name and before SCAMIN and the source, so those later ones win if a
   * key occurs twice.
   */
  attributes?: Properties;
}

/** Names of waters, shores and towns, in every cell that would print them. */
export function chartNames(atlas: Atlas): void {
  NAMES.forEach((name, rank) => {
    const [x, y] = name.place;
    // Cells are tested in degrees while places are kept as x and y, hence the conversion.
    // Filtering keeps the order of CELLS, which the choice of the coarsest cell below relies on.
    const places = CELLS.filter((cell) => covers(cell, toLon(x), toLat(y)));
    const cells = places.filter(({ purpose }) => purpose >= name.from && purpose <= name.to);
    for (const cell of cells) {
      /** Beyond the finest cell that prints a name, the last one keeps it. */
      const finer = dominatorAt(cell, toLon(x), toLat(y));
      // The cover is noted only if the finer cell prints the name too. For a name of range [3, 4],
      // a finer purpose of 5 fails 5 <= 4, so 0 is passed and the name stays.
      atlas.chart(cell, name.objectClass, at(name.place), {
        ...spelled(name.name),
        ...name.attributes,
        SCAMIN: scaleLimit(cell, 3),
        ...sourceOf(cell),
        ...coveredBy(finer <= name.to ? finer : 0),
      });
    }
    drawExtent(atlas, name, rank);
    // This is the coarsest only as long as CELLS lists coarser cells before finer ones.
    const coarsest = cells[0];
    // A place outside all cells, or a range that none of its cells falls in, stops the whole run
    // instead of dropping the name silently.
    if (!coarsest) throw new Error(`${name.name} lies outside the charts that should print it`);
    // The first zoom follows from the purpose, which must be 1 to 6: 1 gives 0, 3 gives 5, 5 gives
    // 9. Tiers 1 and 2 end at zoom 10, smaller names at 14.
    atlas.chart(coarsest, 'PLACENAME', at(name.place), {
      cls: name.objectClass,
      name: name.name,
      min_z: [0, 3, 5, 7, 9, 11][coarsest.purpose - 1]!,
      max_z: name.tier < 3 ? 10 : 14,
      tier: name.tier,
      rank,
    });
  });
}

/** A chart's first name knows plain letters only; the name as people write it stands beside it. */
function spelled(name: string): Properties {
  // Anything outside the range from space to tilde becomes a question mark: "Pointe Sablé" gives
  // "Pointe Sabl?" here and keeps its accent in NOBJNM.
  const OBJNAM = name.replace(/[^ -~]/g, '?');
  return { OBJNAM, NOBJNM: OBJNAM === name ? undefined : name };
}

/** Tiles would print the name of an area once in each of them: a point carries it instead. */
function drawExtent(atlas: Atlas, { objectClass, name, place, extent, from }: Name, rank: number) {
  if (!extent) return;
  // A number is a radius around the place; an outline brings its own position, so the place is not
  // used for it.
  const shape = typeof extent === 'number' ? blob(place, extent, rank) : inBlocks(extent, rank);
  const properties = { ...spelled(name), _label_anchor: false };
  // The level is never below 4: a name from purpose 1 is drawn with 4, one from purpose 5 with 5.
  draw(atlas, Math.max(from, 4), [[objectClass, within(shape), properties]]);
}

function sea(
  name: string,
  place: Point,
  [from, to]: [number, number],
  extent: number,
  tier: number,
  category?: number,
): Name {
  const attributes = { CATSEA: category };
  return { objectClass: 'SEAARE', name, place, from, to, extent, tier, attributes };
}

/**
 * Without an extent, drawExtent returns at once, so land names are points only.
 */
function land(name: string, place: Point, [from, to]: [number, number], tier: number): Name {
  return { objectClass: 'LNDRGN', name, place, from, to, tier };
}

function town(
  name: string,
  place: Point,
  [from, to]: [number, number],
  tier: number,
  category: number,
  extent?: Outline,
): Name {
  const attributes = { CATBUA: category };
  return { objectClass: 'BUAARE', name, place, from, to, extent, tier, attributes };
}

/**
 * Longitude comes first. This has to stand above the table, which calls it while the module loads;
 * the builders are function declarations and could stand anywhere.
 */
const degrees = (lon: number, lat: number): Point => [toX(lon), toY(lat)];

/** The most important first. */
const NAMES: readonly Name[] = [
  sea('Atlantic Ocean', degrees(-66.2, 40.4), [1, 1], 70_000, 1),
  sea('Gulf of Merrow', degrees(-69.1, 43.1), [1, 2], 40_000, 2),
  town('Wexcombe', [-1_150, 1_650], [2, 5], 3, 1, TOWNS.city),
  sea('Gannet Bay', [12_700, -1_200], [3, 4], 2_300, 3, 5),
  sea('Wexcombe Harbor', [900, 700], [4, 5], 480, 4),
  sea('Corrie Bank', [70_000, -15_000], [2, 3], 6_000, 5, 3),
  sea('Marrowbone Shelf', degrees(-68.6, 41.5), [2, 2], 15_000, 5),
  land('Cape Tamsin', degrees(-70.66, 42.67), [2, 3], 4),
  land('Hook Spit', degrees(-70.16, 42.05), [2, 3], 4),
  town('Tamsin Harbor', degrees(-70.72, 42.62), [2, 3], 4, 4),
  town('Oldhook', degrees(-70.02, 41.87), [2, 3], 4, 4),
  town('Ravensea', degrees(-70.87, 42.88), [2, 3], 4, 4),
  town('Little Merrow', degrees(-70.78, 41.98), [2, 3], 5, 3),
  land('Penhallow Head', [9_150, 7_750], [3, 5], 5),
  land('Tern Point', [9_600, -6_700], [3, 5], 5),
  land('Saltbox Neck', [2_250, -2_700], [4, 5], 6),
  land('Signal Hill', [-2_500, 2_750], [4, 5], 6),
  land('Pointe Sablé', [3_550, -750], [5, 5], 6),
  land('Kettle Marsh, Lower Reach', [4_050, -3_350], [5, 5], 7),
  town('Southside', [-1_300, -1_650], [4, 5], 5, 2, TOWNS.southside),
  town('Narrowsgate', [3_250, 2_050], [4, 5], 5, 3, TOWNS.narrowsgate),
  town('Saltbox', [2_350, -3_250], [5, 5], 6, 3),
  town('Ashdown', [-6_900, 400], [5, 5], 6, 3),
  sea('The Narrows', [3_650, 190], [5, 5], 170, 6, 12),
  sea('Outer Roads', [11_000, -4_700], [4, 5], 700, 5),
  sea('Tanner Cove', [760, 2_430], [5, 5], 120, 6, 5),
  sea('Pippin Gut', [4_800, -1_050], [5, 5], 130, 7),
  sea('Tarrant River', [-2_950, 330], [5, 5], 60, 6, 53),
  ...Object.values(ISLANDS).map(({ name, at: place }) => land(name, place, [4, 5], 6)),
  sea('Sawtooth Ledge', LEDGES.sawtooth.at, [5, 5], 190, 7, 10),
  sea('Anvil Ledge', LEDGES.anvil.at, [5, 5], 150, 7, 10),
  sea('Middle Ground Shoal', LEDGES.middleGround.at, [4, 5], 420, 7, 13),
  sea('The Harrows', LEDGES.harrows.at, [4, 5], 230, 7, 10),
  sea('Widow Shoal', LEDGES.widow.at, [4, 5], 260, 7, 13),
  sea('Porpoise Rock', LEDGES.porpoise.at, [5, 5], 90, 8, 10),
  sea('Hen Rock', LEDGES.hen.at, [5, 5], 150, 8, 10),
  sea('Cobbler Rock', LEDGES.cobbler.at, [5, 5], 70, 8, 10),
];
