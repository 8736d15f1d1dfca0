/*
 * Checks that the sprite tables and the chart style agree: image names are gathered from a built
 * style and looked up among the drawings, which are then themed in each colour table. A missing
 * drawing or an unresolved colour token shows up as an id in a list that should be empty. The
 * S-101 half spies on the console, because its theming reports an unknown token there and leaves
 * the attribute as it was.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { SIMPLIFIED_LOOKUP } from '../aids/simplified-lookup.ts';
import { type ColourTableName, S52_COLOUR_TABLES } from '../catalogue/colour-tables.ts';
import { buildChartStyle } from '../style/build-chart-style.ts';
import {
  S101_COLOUR_TABLES,
  S101_SYMBOL_SVGS,
  themeS101Svg,
  warnMissingS101Token,
} from './s101.ts';
import { isSectorSprite, SPRITE_SVGS, spriteSvg, svgPixelSize, themeSymbolSvg } from './sprites.ts';

const TABLES = Object.keys(S52_COLOUR_TABLES) as ColourTableName[];
/**
 * Resolved colours start with "#" and "none" is lower case, so a capital straight after the quote
 * means a token was left.
 */
const TOKEN_LEFT = /(fill|stroke)="[A-Z]/;

const IMAGE_PROPERTIES = ['icon-image', 'fill-pattern', 'line-pattern'];
/** Attributes in expressions have six letters, images eight or more. */
const IMAGE_NAME = /^(?:(?:AP|LC|SL):[\w-]+|[A-Z]{4}[A-Z0-9-]{4,})$/;

/**
 * Style values may be plain strings or nested expressions and stops, so this walks arrays and
 * objects to any depth; numbers, booleans and null yield nothing.
 */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

/** Every image that a feature of the chart can be given. */
function imagesOfStyle(): string[] {
  // Layout and paint are merged because icon images sit in layout and patterns in paint.
  const properties = buildChartStyle('DAY').layers.flatMap((layer) =>
    Object.entries({ ...layer.layout, ...layer.paint }),
  );
  const texts = properties
    .filter(([name]) => IMAGE_PROPERTIES.includes(name))
    .flatMap(([, value]) => textsIn(value));
  // Expressions also yield operators and attribute names; the name pattern sifts those out, and
  // the set drops repeats.
  return [...new Set(texts.filter((text) => IMAGE_NAME.test(text)))].sort();
}

describe('the sprite table', () => {
  it('answers every image that a chart style can name', () => {
    const images = imagesOfStyle();
    // Without this floor, a collector that found nothing would let the next check pass on an empty
    // list.
    expect(images.length).toBeGreaterThan(200);
    expect(images.filter((id) => !SPRITE_SVGS[id])).toEqual([]);
  });

  it('leaves no token in any image of any table', () => {
    for (const table of TABLES) {
      // A null drawing is replaced by text that matches, so it counts as unfinished.
      const unfinished = Object.keys(SPRITE_SVGS).filter((id) =>
        TOKEN_LEFT.test(spriteSvg(id, table) ?? 'fill="A'),
      );
      expect(unfinished, table).toEqual([]);
    }
  });

  it('themes tokens alone', () => {
    const svg =
      '<a fill="none" stroke="CHBLK"/><b fill="#ff0000" stroke="MARBL" stop-color="CHBLK"/>';
    // MARBL stays because the S-52 DAY table has no such token, and stop-color because only fill
    // and stroke are matched.
    expect(themeSymbolSvg(svg, 'NIGHT')).toBe(svg.replace('stroke="CHBLK"', 'stroke="#c8aa78"'));
  });

  it('knows an area pattern by its bare name, unless a point symbol has it', () => {
    expect(spriteSvg('MARSHES1')).toBe(spriteSvg('AP:MARSHES1'));
    expect(spriteSvg('AIRARE02')).not.toBe(spriteSvg('AP:AIRARE02'));
    expect(spriteSvg('NOSUCH01')).toBeNull();
  });

  it('tells the size and kind of its images', () => {
    expect(svgPixelSize(SPRITE_SVGS['SL:ARC-LITRD-064']!)).toEqual({ w: 33, h: 25 });
    expect(svgPixelSize('<svg height="4" width="4">')).toBeNull();
    expect(svgPixelSize('<svg width="4.5" height="4">')).toBeNull();
    expect(['SL:LEG', 'LC:CBLSUB06', 'AP:MARSHES1'].map(isSectorSprite)).toEqual([
      true,
      false,
      false,
    ]);
  });
});

describe('S-101 symbols', () => {
  // Spies must go between tests, or calls counted in one would carry into the next.
  afterEach(() => vi.restoreAllMocks());

  it('are fully coloured in every table, and as large as their S-52 counterparts on the map', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    for (const [name, svg] of Object.entries(S101_SYMBOL_SVGS)) {
      expect(svgPixelSize(svg), name).toEqual({ w: 64, h: 64 });
      for (const table of TABLES) expect(themeS101Svg(name, table), name).not.toMatch(TOKEN_LEFT);
    }
    expect(warn).not.toHaveBeenCalled();
    expect(themeS101Svg('DNGCIR01')).toBeNull();
  });

  it('cover what the simplified look-ups name', () => {
    const names = Object.values(SIMPLIFIED_LOOKUP).flatMap(({ rows }) =>
      rows.map((row) => row.symbol),
    );
    expect(names.filter((name) => !S101_SYMBOL_SVGS[name])).toEqual([]);
  });

  it('take e-paper greys for the colours that only S-101 has', () => {
    // The expected colours follow the key order of the S-52 tables, so reordering those keys
    // breaks this list.
    expect(TABLES.map((table) => S101_COLOUR_TABLES[table].MARBL)).toEqual([
      '#0080FF',
      '#0077F3',
      '#002655',
      '#0080FF',
      '#555555',
      '#555555',
    ]);
    expect(S101_COLOUR_TABLES.EINK_MONO.CHBLK).toBe('#000000');
  });

  it('warn once about an unknown token in each table', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    // The second DAY call is silent because table and token together form the key. That memory
    // lasts as long as the module, so an earlier warning for the same pair would lower the count.
    for (const table of ['DAY', 'DAY', 'DUSK'] as const) warnMissingS101Token('LITWT', table);
    expect(warn).toHaveBeenCalledTimes(2);
    expect(warn.mock.calls[0]![0]).toContain('"LITWT" is not defined in the official S-101 DAY');
  });
});
