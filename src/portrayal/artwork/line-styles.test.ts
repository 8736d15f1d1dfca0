/*
 * Reads the strips back from their SVG text and holds them against the line style catalogue.
 * elementsOf turns each path and circle into its colour, pen and points, from which the tests
 * check the repetition by period and the room at the sides. A table of chosen styles then fixes
 * their boxes, pens and numbers of parts.
 */
import { describe, expect, it } from 'vitest';
import { LINE_STYLES } from '../catalogue/line-styles.ts';
import { LINE_STYLE_SVGS } from './line-styles.ts';
import { pathPoints, readPath } from './path-geometry.ts';

const ELEMENT = /<(path|circle) ([^<>]*)\/>/g;

function elementsOf(svg: string) {
  return [...svg.matchAll(ELEMENT)].map(([, shape, text]) => {
    // The name must follow a space or the start, so that asking for d or r does not hit the end of
    // a longer name. An absent attribute gives an empty text.
    const value = (name: string) => new RegExp(`(?:^| )${name}="([^"]*)"`).exec(text!)?.[1] ?? '';
    const [x, y, r] = [Number(value('cx')), Number(value('cy')), Number(value('r'))];
    // A circle is given by its top and bottom, so its x is that of the centre; this serves to
    // compare periods but is not its left edge.
    const points =
      shape === 'path'
        ? pathPoints(readPath(value('d')))
        : ([
            [x, y - r],
            [x, y + r],
          ] as const);
    return { shape, colour: value('stroke'), pen: Number(value('stroke-width')), points };
  });
}

it('draws every line style of the catalogue', () => {
  expect(Object.keys(LINE_STYLE_SVGS).sort()).toEqual([...LINE_STYLES.keys()].sort());
});

describe('the strip of a line style', () => {
  it.each([...LINE_STYLES.values()])('$name holds one period of three', (style) => {
    const { name, periodUnits: period, heightUnits: height, colorToken, rasterW, rasterH } = style;
    const svg = LINE_STYLE_SVGS[name]!;
    expect(svg).toContain(` width="${rasterW}" height="${rasterH}" viewBox="`);
    const box = /viewBox="(\S+) (\S+) (\S+) (\S+)" preserveAspectRatio="none"/.exec(svg)!;
    const [, top, ...size] = box.slice(1).map(Number);
    expect(size).toEqual([period, height]);

    const elements = elementsOf(svg);
    const count = elements.length / 3;
    const lefts = elements.map(({ points }) => Math.min(...points.map(([x]) => x)));
    // The strip writes its periods one after another in the same order, so a part stands count
    // places before its match in the next copy.
    for (const [n, left] of lefts.slice(0, 2 * count).entries()) {
      expect(lefts[n + count]! - left, 'each part comes again after a period').toBeCloseTo(period);
    }
    for (const { colour, pen, points } of elements) {
      expect(colour).toBe(colorToken);
      expect([32, 64]).toContain(pen);
      for (const [, y] of points) {
        expect(y, 'nothing is cut off at the sides').toBeGreaterThanOrEqual(top!);
        expect(y).toBeLessThanOrEqual(top! + height);
      }
    }
  });

  // Each row gives name, view box, pens in order of first use, and the paths and circles of one
  // period. ACHARE51 has 9 paths: three for the anchor and two for each of its three notches.
  it.each([
    ['ACHARE51', '306 552 3030 536', [32], 9, 0],
    ['ACHRES51', '446 549 2729 542', [32], 12, 0],
    ['ADMARE01', '2105 1284 304 368', [64], 2, 0],
    ['CBLARE51', '295 515 2739 638', [32], 7, 0],
    ['CBLSUB06', '692 982 2293 584', [32], 4, 0],
    ['CHCRDEL1', '5179 2229 799 842', [32], 1, 0],
    ['CHCRID01', '5424 2482 300 336', [32], 0, 1],
    ['CTNARE51', '298 486 3030 688', [32], 8, 1],
    ['CTYARE51', '1507 632 600 360', [32], 2, 0],
    ['DWLDEF01', '1596 1096 2550 638', [32, 64], 9, 0],
    ['DWRTCL05', '1596 1096 2550 638', [32], 8, 0],
  ] as const)('%s has its box, pens and parts', (name, box, pens, paths, circles) => {
    const svg = LINE_STYLE_SVGS[name]!;
    const elements = elementsOf(svg);
    expect(svg).toContain(` viewBox="${box}"`);
    expect([...new Set(elements.map(({ pen }) => pen))]).toEqual(pens);
    expect(elements.filter(({ shape }) => shape === 'path')).toHaveLength(3 * paths);
    expect(elements.filter(({ shape }) => shape === 'circle')).toHaveLength(3 * circles);
  });
});
