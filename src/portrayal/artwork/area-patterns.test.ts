/*
 * Checks the finished pattern drawings against the catalogue by reading their SVG text: names,
 * size, colour, pens and the place of the drawing in its tile. The patterns that the catalogue
 * lacks have tests of their own at the end.
 */
import { describe, expect, it } from 'vitest';
import { AREA_PATTERNS } from '../catalogue/area-patterns.ts';
import { AREA_PATTERN_SVGS } from './area-patterns.ts';
import { pathPoints, readPath } from './path-geometry.ts';

/**
 * These have no entry in the catalogue, so the test of each catalogue pattern does not reach them.
 */
const OWN = ['CBLARE01', 'DRGARE01', 'PIPARE01'];
const HEAVY = ['MARSHES1', 'NODATA03', 'PRTSUR01'];
/** Their lines run on from tile to tile. */
const ENDLESS = ['OVERSC01'];

it('draws every pattern of the catalogue, and three of our own', () => {
  const names = Object.keys(AREA_PATTERN_SVGS).sort();
  expect(names).toEqual([...AREA_PATTERNS.keys(), ...OWN].sort());
});

describe('the tile of a pattern', () => {
  it.each([...AREA_PATTERNS.values()])('$name fills its place', ({ name, viewBox, colorToken }) => {
    const svg = AREA_PATTERN_SVGS[name]!;
    expect(svg).toContain(
      ` width="${viewBox}" height="${viewBox}" viewBox="0 0 ${viewBox} ${viewBox}"`,
    );
    const tokens = new Set([...svg.matchAll(/stroke="(\w+)"/g)].map(([, token]) => token));
    expect([...tokens]).toEqual([name === 'DIAMOND1' ? 'CHBLK' : colorToken.slice(-5)]);
    // A set keeps the order of first appearance, so for QUESMRK1 this also holds the light strokes
    // before the heavy ones.
    const pens = new Set([...svg.matchAll(/stroke-width="([\d.]+)"/g)].map(([, pen]) => pen));
    const expected = HEAVY.includes(name)
      ? ['1.2']
      : name === 'QUESMRK1'
        ? ['0.8', '1.2']
        : ['0.8'];
    expect([...pens]).toEqual(expected);

    const points = [...svg.matchAll(/ d="([^"]+)"/g)].flatMap(([, d]) => pathPoints(readPath(d!)));
    // A circle counts by two opposite corners of the square around it.
    for (const [, x, y, r] of svg.matchAll(/cx="(\S+)" cy="(\S+)" r="(\S+)"/g)) {
      points.push([+x! - +r!, +y! - +r!], [+x! + +r!, +y! + +r!]);
    }
    const sides = [0, 1].map((axis) => {
      const values = points.map((point) => point[axis]!);
      return { least: Math.min(...values), greatest: Math.max(...values) };
    });
    // Least and greatest add up to the side only when the drawing is centred: 1 and 31 do so in a
    // tile of 32.
    for (const { least, greatest } of sides) expect(least + greatest).toBeCloseTo(viewBox, 1);
    expect(Math.min(...sides.map(({ least }) => least))).toBeCloseTo(
      ENDLESS.includes(name) ? 0 : 1,
      1,
    );
  });

  it('continues the hatch of cables and pipelines on every side', () => {
    // The line that leaves on the right at half height, from 16 to 48, comes in again on the left
    // as the one from -16 to 16.
    const ends = [...AREA_PATTERN_SVGS.CBLARE01!.matchAll(/M(\S+) 32L(\S+) 0"/g)];
    expect(ends.map(([, from, to]) => [Number(from), Number(to)])).toEqual([
      [-16, 16],
      [0, 32],
      [16, 48],
    ]);
    expect(AREA_PATTERN_SVGS.PIPARE01).toBe(
      AREA_PATTERN_SVGS.CBLARE01!.replaceAll('CHMGD', 'PIPLN'),
    );
  });

  it('is empty for dredged areas', () => {
    expect(AREA_PATTERN_SVGS.DRGARE01).toMatch(/^<svg [^<>]*width="16" height="16"[^<>]*><\/svg>$/);
  });
});
