/*
 * Checks the legend against the chart style it explains. One test gathers the sprite names that
 * the day style mentions and compares them with the flattened legend; the other renders the
 * component to static markup and looks at its count, colours and captions.
 */
import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it } from 'vitest';
import { SPRITE_SVGS } from '../../../portrayal/artwork/sprites.ts';
import { buildChartStyle } from '../../../portrayal/style/build-chart-style.ts';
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
      // Searching the JSON text finds a name however deep it sits inside an expression.
      for (const [, name = ''] of JSON.stringify([layout, paint]).matchAll(/"([A-Z:\d-]{6,})"/g)) {
        // Sectors are no signs of their own.
        if (!SPRITE_SVGS[name] || name.startsWith('SL:')) continue;
        drawn.set(name, (drawn.get(name) ?? new Set()).add(objectClass));
      }
    }
    // Sorted arrays are compared, not sets, so a symbol listed twice in the legend fails as well.
    expect(LEGEND.map(({ name }) => name).sort()).toEqual([...drawn.keys()].sort());
    for (const { name, classes } of LEGEND) {
      // One-sided: the legend may leave out a class that the chart draws with this symbol, but may
      // not claim another.
      expect([...drawn.get(name)!], name).toEqual(expect.arrayContaining([...classes]));
    }
  });

  it('stands on deep water, each symbol in its colours and with a word', () => {
    const html = renderToStaticMarkup(createElement(SymbolLegend));
    expect(html.match(/legend\.symbol/g)).toHaveLength(SYMBOL_COUNT);
    // Five capitals here would be a colour token that was never replaced by a colour.
    expect(html).not.toMatch(/(fill|stroke)="[A-Z]{5}"/);
    const caption = (wanted: string) => legendCaption(LEGEND.find(({ name }) => name === wanted)!);
    expect(caption('BOYDEF03')).toBe('Mark with unknown purpose');
    expect(caption('DNGCIR01')).toBe('Obstruction · Underwater rock · Water turbulence · Wreck');
    expect([1, 4, 0.01, 100].map(legendRepeats)).toEqual([48, 12, 64, 1]);
  });
});
