/*
 * Checks the coloured paper-chart symbols through the SVG text they produce: that each name asked
 * for has an image, that position, size and colours are right. Reading the entries of
 * RASTER_SYMBOLS runs its getters, so these tests also draw every symbol once.
 */
import { expect, it } from 'vitest';
import { PAPER_LOOKUP } from '../aids/paper-lookup.ts';
import { PAPER_DIFFERING_CLASSES, rasterImageId } from '../style/raster-family.ts';
import { RASTER_SYMBOLS } from './raster-symbols.ts';
import { svgPixelSize } from './symbol-theming.ts';

it('leaves no aid of a paper chart without its symbol', () => {
  const names = [...PAPER_DIFFERING_CLASSES].flatMap((objectClass) => {
    const { rows, defaultSymbol } = PAPER_LOOKUP[objectClass]!;
    return [...rows.map(({ symbol }) => symbol), defaultSymbol!];
  });
  // Without a lower bound an empty look-up would pass the next check. Repeated names count too.
  expect(names.length).toBeGreaterThan(200);
  expect(names.filter((name) => !rasterImageId(name))).toEqual([]);
});

it('puts their position circles on the charted position', () => {
  const circles = Object.entries(RASTER_SYMBOLS).flatMap(([name, svg]) => {
    // The minus signs stay outside the groups, so these strings compare directly with cx and cy.
    const position = /translate\(-(\S+) -(\S+)\)/.exec(svg)!.slice(1);
    const circle = /<circle cx="(\S+)" cy="(\S+)" r="\S+" fill="CHWHT"/.exec(svg)?.slice(1);
    return circle ? [{ name, circle, position }] : [];
  });
  expect(circles.length).toBeGreaterThan(100);
  for (const { name, circle, position } of circles) expect(circle, name).toEqual(position);
});

it('shows them as large as the official symbols', () => {
  for (const [name, svg] of Object.entries(RASTER_SYMBOLS)) {
    expect(svgPixelSize(svg), name).toEqual({ w: 64, h: 64 });
  }
});

const LETTERS = { R: 'CHRED', G: 'CHGRN', Y: 'CHYLW', K: 'BKAJ2', W: 'LITWT' } as const;

it.each([
  ['BOYCAN72', 'RGR'],
  ['BOYPIL68', 'KY'],
  ['BOYPIL71', 'YKY'],
  ['BOYSPH65', 'RW'],
  ['BCNTOW76', 'KRK'],
] as const)('%s is painted %s from the top down', (name, colours) => {
  const areas = [...RASTER_SYMBOLS[name]!.matchAll(/<polygon points="([^"]+)" fill="(\w+)"\/>/g)];
  expect(areas.map(([, , colour]) => colour)).toEqual(
    [...colours].map((letter) => LETTERS[letter as 'R']),
  );
  const tops = areas.map(([, points]) =>
    Math.min(...points!.split(' ').map((point) => Number(point.split(',')[1]))),
  );
  // Sorts a copy, since sort works in place. Equal tops pass, as stripes side by side may have
  // them.
  expect(tops).toEqual([...tops].sort((a, b) => a - b));
});
