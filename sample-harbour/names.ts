/*
 * Writes the names of seas, headlands and towns into the atlas. chartNames walks the NAMES table
 * from top to bottom, turns each row into a point or an area, splits that over the cells, and adds
 * one feature for each part in a cell of a fitting purpose. The helpers sea, land and town build
 * the rows, so that each kind carries the right object class and category. NAMES is filled when
 * the module loads, so what its rows call must be defined above it.
 */
import type { Shape } from '../tiling/feature-files.ts';
import { type Atlas, at, type Properties, within } from './atlas.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { shareOut } from './draw.ts';
import { type Point, toX, toY } from './frame.ts';
import { ISLANDS, LEDGES, TOWNS } from './plan.ts';
import { blob, inBlocks, type Outline } from './shapes.ts';

interface Name {
  objectClass: 'SEAARE' | 'LNDRGN' | 'BUAARE';
  name: string;
  place: Point;
  /** Purposes of the coarsest and the finest cells that print the name. */
  purposes: readonly [from: number, to: number];
  /** Radius in metres of the water, or outline of the town, it stands for; else only a point. */
  extent?: number | Outline;
  attributes?: Properties;
}

/** Names of waters, shores and towns, in every cell that would print them. */
export function chartNames(atlas: Atlas): void {
  // The seed is the row's place in NAMES. Inserting or moving a row therefore gives the rows below
  // it another seed, and their blobs or blocks are drawn from that.
  NAMES.forEach(({ objectClass, name, place, purposes: [from, to], extent, attributes }, seed) => {
    const cells = shareOut(shapeOf(place, extent, seed), from).filter(
      ({ cell }) => cell.purpose >= from && cell.purpose <= to,
    );
    // A misplaced name or a wrong purpose range stops the run here instead of silently leaving the
    // name off the charts.
    if (cells.length === 0) throw new Error(`${name} lies outside the charts that should print it`);
    for (const { cell, part } of cells) {
      // Later entries win: a row's own attributes may replace the spelling, but SCAMIN and the
      // source always come from the cell.
      atlas.chart(cell, objectClass, part, {
        ...spelled(name),
        ...attributes,
        SCAMIN: scaleLimit(cell),
        ...sourceOf(cell),
      });
    }
  });
}

function shapeOf(place: Point, extent: Name['extent'], seed: number): Shape {
  if (!extent) return at(place);
  // With an outline the place is not used: Wexcombe's area comes from TOWNS.city alone, and moving
  // its point changes nothing.
  return within(typeof extent === 'number' ? blob(place, extent, seed) : inBlocks(extent, seed));
}

/** A chart's first name knows plain letters only; the name as people write it stands beside it. */
function spelled(name: string): Properties {
  // Each character outside the range from space to tilde becomes a question mark: "Pointe Sablé"
  // gives "Pointe Sabl?", and the full spelling goes into NOBJNM. A plain name leaves NOBJNM
  // undefined.
  const OBJNAM = name.replace(/[^ -~]/g, '?');
  return { OBJNAM, NOBJNM: OBJNAM === name ? undefined : name };
}

function sea(
  name: string,
  place: Point,
  purposes: Name['purposes'],
  extent: number,
  category?: number,
): Name {
  // Without a category, as for Gulf of Merrow, the key is still there but holds undefined.
  const attributes = { CATSEA: category };
  return { objectClass: 'SEAARE', name, place, purposes, extent, attributes };
}

function land(name: string, place: Point, purposes: Name['purposes']): Name {
  return { objectClass: 'LNDRGN', name, place, purposes };
}

/**
 * Leaving out the outline makes the town a mere point, as for Oldhook.
 */
function town(
  name: string,
  place: Point,
  purposes: Name['purposes'],
  category: number,
  extent?: Outline,
): Name {
  return { objectClass: 'BUAARE', name, place, purposes, extent, attributes: { CATBUA: category } };
}

/**
 * Longitude comes first, to match the east-before-north order of the rows given in metres.
 */
const degrees = (lon: number, lat: number): Point => [toX(lon), toY(lat)];

/** The most important first. */
const NAMES: readonly Name[] = [
  sea('Atlantic Ocean', degrees(-66.2, 40.4), [1, 1], 70_000),
  sea('Gulf of Merrow', degrees(-69.1, 43.1), [1, 2], 40_000),
  town('Wexcombe', [-1_150, 1_650], [2, 6], 1, TOWNS.city),
  sea('Gannet Bay', [12_700, -1_200], [3, 4], 2_300, 5),
  sea('Wexcombe Harbor', [900, 700], [4, 6], 480),
  sea('Corrie Bank', [70_000, -15_000], [2, 3], 6_000, 3),
  sea('Marrowbone Shelf', degrees(-68.6, 41.5), [2, 2], 15_000),
  land('Cape Tamsin', degrees(-70.66, 42.67), [2, 3]),
  land('Hook Spit', degrees(-70.16, 42.05), [2, 3]),
  town('Tamsin Harbor', degrees(-70.72, 42.62), [2, 3], 4),
  town('Oldhook', degrees(-70.02, 41.87), [2, 3], 4),
  town('Ravensea', degrees(-70.87, 42.88), [2, 3], 4),
  town('Little Merrow', degrees(-70.78, 41.98), [2, 3], 3),
  land('Penhallow Head', [9_150, 7_750], [3, 6]),
  land('Tern Point', [9_600, -6_700], [3, 6]),
  land('Saltbox Neck', [2_250, -2_700], [4, 6]),
  land('Signal Hill', [-2_500, 2_750], [4, 6]),
  land('Pointe Sablé', [3_550, -750], [5, 6]),
  land('Kettle Marsh, Lower Reach', [4_050, -3_350], [5, 6]),
  town('Southside', [-1_300, -1_650], [4, 6], 2, TOWNS.southside),
  town('Narrowsgate', [3_250, 2_050], [4, 6], 3, TOWNS.narrowsgate),
  town('Saltbox', [2_350, -3_250], [5, 6], 3),
  town('Ashdown', [-6_900, 400], [5, 6], 3),
  sea('The Narrows', [3_650, 190], [5, 6], 170, 12),
  sea('Outer Roads', [11_000, -4_700], [4, 6], 700),
  sea('Tanner Cove', [760, 2_430], [5, 6], 120, 5),
  sea('Pippin Gut', [4_800, -1_050], [5, 6], 130),
  sea('Tarrant River', [-2_950, 330], [5, 6], 60, 53),
  ...Object.values(ISLANDS).map(({ name, at: place }) => land(name, place, [4, 6])),
  sea('Sawtooth Ledge', LEDGES.sawtooth.at, [5, 6], 190, 10),
  sea('Anvil Ledge', LEDGES.anvil.at, [5, 6], 150, 10),
  sea('Middle Ground Shoal', LEDGES.middleGround.at, [4, 6], 420, 13),
  sea('The Harrows', LEDGES.harrows.at, [4, 6], 230, 10),
  sea('Widow Shoal', LEDGES.widow.at, [4, 6], 260, 13),
  sea('Porpoise Rock', LEDGES.porpoise.at, [5, 6], 90, 10),
  sea('Hen Rock', LEDGES.hen.at, [5, 6], 150, 10),
  sea('Cobbler Rock', LEDGES.cobbler.at, [5, 6], 70, 10),
];
