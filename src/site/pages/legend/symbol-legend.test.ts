import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it } from 'vitest';
import { topmarkMeaning } from '../../portrayal/aids/aid-description.ts';
import { SPRITE_SVGS } from '../../portrayal/artwork/sprites.ts';
import { glossaryArt } from '../../portrayal/glossary/glossary-art.ts';
import { SYMBOL_GLOSSARY } from '../../portrayal/glossary/symbol-glossary.ts';
import { buildChartStyle } from '../../portrayal/style/build-chart-style.ts';
import { SYMBOL_COUNT } from './LegendSection.tsx';
import { LEGEND_GROUPS } from './legend-groups.ts';
import { legendCaption, legendRepeats } from './legend-words.ts';
import { SymbolLegend } from './SymbolLegend.tsx';

const LEGEND = LEGEND_GROUPS.flatMap(({ symbols }) => symbols);

describe('the legend', () => {
  it('shows what the chart can draw, and nothing else', () => {
    const drawn = new Map<string, Set<string>>();
    for (const layer of buildChartStyle('DAY').layers) {
      const { layout, paint } = layer as { layout?: object; paint?: object };
      const objectClass = String(Reflect.get(layer, 'source-layer')).toUpperCase();
      for (const [, name = ''] of JSON.stringify([layout, paint]).matchAll(/"([A-Z:\d-]{6,})"/g)) {
        // Sectors are no signs of their own.
        if (!SPRITE_SVGS[name] || name.startsWith('SL:')) continue;
        drawn.set(name, (drawn.get(name) ?? new Set()).add(objectClass));
      }
    }
    expect(LEGEND.map(({ name }) => name).sort()).toEqual([...drawn.keys()].sort());
    for (const { name, classes } of LEGEND) {
      expect([...drawn.get(name)!], name).toEqual(expect.arrayContaining([...classes]));
    }
  });

  it('stands on deep water, each symbol in its colours and with a word', () => {
    const html = renderToStaticMarkup(createElement(SymbolLegend));
    expect(html.match(/legend\.symbol/g)).toHaveLength(SYMBOL_COUNT);
    expect(html).not.toMatch(/(fill|stroke)="[A-Z]{5}"/);
    const caption = (wanted: string) => legendCaption(LEGEND.find(({ name }) => name === wanted)!);
    expect(caption('BOYDEF03')).toBe('Mark with unknown purpose');
    expect(caption('DNGCIR01')).toBe('Obstruction · Underwater rock · Water turbulence · Wreck');
    expect([1, 4, 0.01, 100].map(legendRepeats)).toEqual([48, 12, 64, 1]);
  });
});

describe('the glossary', () => {
  it('has one picture of its own for each symbol', () => {
    expect(SYMBOL_GLOSSARY).toHaveLength(80);
    expect(new Set(SYMBOL_GLOSSARY.map(({ id }) => id)).size).toBe(80);
    for (const { id, getSvg, colors } of SYMBOL_GLOSSARY) {
      const svg =
        /^<svg xmlns="http:\/\/www.w3.org\/2000\/svg" width="32" height="32" viewBox="0 0 32 32">(<\w+ [^<>]*\/>)+<\/svg>$/;
      expect(getSvg(), id).toMatch(svg);
      for (const { hex } of colors) expect(hex, id).toMatch(/^#[0-9a-f]{6}$/);
    }
  });

  it('says of topmarks what the chart says of them', () => {
    const pass = { up: 'north', down: 'south', base: 'east', point: 'west' };
    for (const [cones, side] of Object.entries(pass)) {
      const topmark = SYMBOL_GLOSSARY.find(({ id }) => id === `topmark-2-cones-${cones}`)!;
      expect(topmarkMeaning(topmark.attributeValue!, 'BOYCAR')).toContain(`pass to the ${side}`);
    }
  });

  it('has red to starboard and green to port', () => {
    const paints = (id: string) => SYMBOL_GLOSSARY.find((entry) => entry.id === id)!.getSvg();
    for (const id of ['buoy-nun', 'beacon-lateral-stbd', 'daymark-triangle']) {
      expect(paints(id)).toContain('#d42e12');
    }
    for (const id of ['buoy-can', 'beacon-lateral-port', 'daymark-square']) {
      expect(paints(id)).toContain('#00843d');
    }
  });

  it('draws a badge as the chart does, and by its own picture where the chart has none', () => {
    expect(glossaryArt('light-major')).toContain('data-zavo-scale');
    expect(glossaryArt('daymark-square')).toContain('#00843d');
    expect(glossaryArt('LIGHTS')).toBeNull();
  });
});
