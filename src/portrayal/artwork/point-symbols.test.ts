/*
 * Checks the finished symbols as text, without rendering them, and then the drawing kit beneath
 * them. SHELL takes an SVG apart into box, scale, centre, pivot and markup; elementsOf splits the
 * markup, and reach measures each piece, so that colours, pens and bounds can be judged in box
 * units. The remaining tests compare plain symbols with their black twins and follow small
 * drawings through drawSymbol, path and pathPoints.
 */
import { describe, expect, it } from 'vitest';
import { SIMPLIFIED_LOOKUP } from '../aids/simplified-lookup.ts';
import { S52_COLOUR_TABLES } from '../catalogue/colour-tables.ts';
import { body, circle, drawSymbol, line, moved, path, polygon, stroke } from './drawing.ts';
import { pathPoints, readPath } from './path-geometry.ts';
import { POINT_SYMBOL_SVGS } from './point-symbols.ts';

/**
 * The back-references demand that width, height and view box agree, that data-zavo-scale repeats
 * the real scale and that both centre coordinates are equal. The pivot groups take no minus sign,
 * so a pivot left of or above the drawing's zero does not match.
 */
const SHELL =
  /^<svg xmlns="http:\/\/www\.w3\.org\/2000\/svg" width="(\d+)" height="\1" viewBox="0 0 \1 \1"><g data-zavo-scale="([\d.]+)" transform="translate\((\d+) \3\) scale\(\2\) translate\(-([\d.]+) -([\d.]+)\)">(.*)<\/g><\/svg>$/;

interface Element {
  name: string;
  attributes: Record<string, string>;
}

function elementsOf(markup: string): Element[] {
  const elements = [...markup.matchAll(/<(\w+) ([^<>]*)\/>/g)];
  // The pieces found must add up to the whole markup. A nested, unclosed or otherwise unexpected
  // element would leave a gap here instead of being skipped unnoticed.
  expect(elements.map(([text]) => text).join('')).toBe(markup);
  return elements.map(([, name, attributes]) => ({
    name: name!,
    attributes: Object.fromEntries(
      [...attributes!.matchAll(/([\w-]+)="([^"]*)"/g)].map(([, key, value]) => [key, value!]),
    ),
  }));
}

/** The least and greatest coordinates of an element's outline, in drawing units. */
function reach({ name, attributes: a }: Element): { x: number[]; y: number[] } {
  const number = (key: string) => Number(a[key]);
  switch (name) {
    case 'circle': {
      const r = number('r');
      return { x: [number('cx') - r, number('cx') + r], y: [number('cy') - r, number('cy') + r] };
    }
    case 'rect':
      return {
        x: [number('x'), number('x') + number('width')],
        y: [number('y'), number('y') + number('height')],
      };
    case 'line':
      return { x: [number('x1'), number('x2')], y: [number('y1'), number('y2')] };
    case 'polygon': {
      const points = a.points!.split(/[ ,]/).map(Number);
      return { x: points.filter((_, n) => n % 2 === 0), y: points.filter((_, n) => n % 2 === 1) };
    }
    default: {
      // Control points are not counted, only places on the curve itself, so a curve may have
      // controls outside the box.
      const points = pathPoints(readPath(a.d!));
      return { x: points.map(([x]) => x), y: points.map(([, y]) => y) };
    }
  }
}

const tokens = new Set([...Object.keys(S52_COLOUR_TABLES.DAY), 'none']);

describe('every point symbol', () => {
  it.each(Object.entries(POINT_SYMBOL_SVGS))('%s keeps the form', (name, svg) => {
    // If SHELL does not match, the parts are undefined, side becomes NaN and the box check below
    // fails.
    const [, box, scaleText, centre, pivotX, pivotY, markup] = SHELL.exec(svg) ?? [];
    const side = Number(box);
    const scale = Number(scaleText);
    expect(side, 'box').toBe(/^CAB(LE|OHD)01$/.test(name) ? 16 : 32);
    expect(Number(centre)).toBe(side / 2);
    expect(scale).toBeGreaterThan(0.1);
    expect(scale).toBeLessThanOrEqual(1);
    const elements = elementsOf(markup ?? '');
    expect(elements.length).toBeGreaterThan(0);
    for (const element of elements) {
      const { name: shape, attributes: a } = element;
      expect(['path', 'circle', 'line', 'rect', 'polygon']).toContain(shape);
      // A line has no area and carries no fill; the other shapes must name theirs, even if it is
      // none.
      if (shape !== 'line') expect(tokens).toContain(a.fill);
      if (a.stroke) expect(tokens).toContain(a.stroke);
      const pen = Number(a['stroke-width'] ?? 0) * scale;
      // Stroke widths are written in drawing units, before scaling: a width of 2 at scale 0.5 is a
      // pen of 1.
      expect(pen, 'pens are whole box units').toBeCloseTo(Math.round(pen), 2);
      const { x, y } = reach(element);
      const farthest = Math.max(
        ...x.map((at) => Math.abs(at - Number(pivotX))),
        ...y.map((at) => Math.abs(at - Number(pivotY))),
      );
      // Distances count from the pivot, because the transform puts it in the middle of the box.
      // Half the pen lies outside the outline: a reach of 15 at scale 1 with a pen of 2 comes to
      // 16, within the 16.5 allowed for a box of 32.
      expect(farthest * scale + pen / 2, 'stays inside its box').toBeLessThanOrEqual(
        side / 2 + 0.5,
      );
    }
  });

  it('is there for every name that a simplified look-up gives', () => {
    const lookups = Object.entries(SIMPLIFIED_LOOKUP).filter(([name]) => name !== 'DAYMAR');
    const names = lookups.flatMap(([, { defaultSymbol, rows }]) => [
      ...rows.map(({ symbol }) => symbol),
      ...(defaultSymbol ? [defaultSymbol] : []),
    ]);
    // Comparing with an empty list makes a failure print the names that have no drawing.
    expect(names.filter((name) => !POINT_SYMBOL_SVGS[name])).toEqual([]);
  });
});

it.each([
  { plain: 'BUIREL01', conspicuous: 'BUIREL13' },
  { plain: 'BUIREL04', conspicuous: 'BUIREL14' },
  { plain: 'BUIREL05', conspicuous: 'BUIREL15' },
  { plain: 'CAIRNS01', conspicuous: 'CAIRNS11' },
])('$conspicuous is $plain in black', ({ plain, conspicuous }) => {
  const svg = POINT_SYMBOL_SVGS[plain]!;
  // Without this check, a plain symbol that was black already would pass the comparison below, as
  // nothing would be replaced.
  expect(svg).toContain('"LANDF"');
  expect(svg.replaceAll('"LANDF"', '"CHBLK"')).toBe(POINT_SYMBOL_SVGS[conspicuous]);
});

describe('the drawing kit', () => {
  // The triangle is 4.8 by 2.4 mm. Its width is stretched to 30 units, 1 to 31, and its height to
  // 15, which centred on 16 runs from 8.5 to 23.5. Scale 0.5 brings the width back to 15 pixels,
  // and the stroke width of 2 makes a pen of 1.
  it('centres a drawing, scales it to its size on the chart and keeps pens whole', () => {
    // 4.8 mm are 15 pixels, half of the 30 free units of the box.
    expect(drawSymbol(body(polygon(10, 10, 14.8, 10, 14.8, 12.4), 'CHRED'))).toBe(
      [
        '<svg xmlns="http://www.w3.org/2000/svg" width="32" height="32" viewBox="0 0 32 32">',
        '<g data-zavo-scale="0.5" transform="translate(16 16) scale(0.5) translate(-16 -16)">',
        '<polygon points="1,8.5 31,8.5 31,23.5" fill="CHRED"/>',
        '<polygon points="1,8.5 31,8.5 31,23.5" fill="none" stroke="CHRED" stroke-width="2" stroke-linecap="butt" stroke-linejoin="round"/>',
        '<polygon points="1,8.5 31,8.5 31,23.5" fill="none" stroke="OUTLW" stroke-width="2" stroke-linecap="butt" stroke-linejoin="round"/>',
        '</g></svg>',
      ].join(''),
    );
  });

  // The move turns -9.6 to 0 into -4.8 to 4.8, so zero falls in the middle of the mast. Its 9.6 mm
  // are 30 pixels, which fill the box at scale 1.
  it('puts the zero point on the position when asked, also after a move', () => {
    const mast = moved(stroke(line(0, -9.6, 0, 0), 'CHBLK', 2, [3, 2]), 0, 4.8);
    const svg = drawSymbol(mast, { pivot: 'origin' });
    expect(svg).toContain('scale(1) translate(-16 -16)');
    expect(svg).toContain('<line x1="16" y1="1" x2="16" y2="31" stroke="CHBLK" stroke-width="2"');
    expect(svg).toContain('stroke-dasharray="3,2"');
    // Here zero is not the middle: the circle spans 0 to 9.6, its left edge lands on 1, and that
    // edge becomes the pivot.
    expect(drawSymbol(stroke(circle(4.8, 0, 4.8)), { pivot: 'origin' })).toContain(
      'translate(-1 -16)',
    );
  });

  // Bounds are left, top, right and bottom. The first two arcs differ in the sweep flag and bulge
  // to opposite sides; the third covers three quarters of a circle. The cubic has controls at 4
  // but reaches only 3, three quarters of the way. The last repeats coordinate pairs after one
  // relative letter.
  it.each([
    { d: 'M0 0A2 2 0 0 1 4 0', bounds: [0, -2, 4, 0] },
    { d: 'M0 0a2 2 0 0 0 4 0', bounds: [0, 0, 4, 2] },
    { d: 'M-1 0A1 1 0 1 1 0 1', bounds: [-1, -1, 1, 1] },
    { d: 'M0 0C0 4 4 4 4 0z', bounds: [0, 0, 4, 3] },
    { d: 'm1 1h2v3l-1 -1 -1 1Z', bounds: [1, 1, 3, 4] },
  ])('finds the bounds of $d', ({ d, bounds }) => {
    const points = path(d).points;
    const [x, y] = [points.map((point) => point[0]), points.map((point) => point[1])];
    const found = [Math.min(...x), Math.min(...y), Math.max(...x), Math.max(...y)];
    for (const [side, value] of found.entries()) expect(value).toBeCloseTo(bounds[side]!, 2);
  });

  it('refuses path text that it cannot read', () => {
    // S is not in the table of commands; in the next case L has only one of its two numbers.
    expect(() => path('M0 0S1 1 2 2')).toThrow('cannot be read at "S"');
    expect(() => path('M0 0L1')).toThrow('cannot be read at "L"');
  });
});
