/*
 * Tests the painting of both live charts without opening a map. Layer colours are evaluated with
 * the renderer's own expression code and traced back to palette tokens, and the copied palettes
 * are compared with the colour tables of the chart. Two further groups cover how band colours are
 * read from style variables and how the basemap is credited.
 */
import {
  createExpression,
  type StylePropertySpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { expect, it } from 'vitest';
import { S52_COLOUR_TABLES } from '../../../portrayal/catalogue/colour-tables.ts';
import { coverageLayers } from './coverage-layers.ts';
import { HERO_PALETTE, heroLayers } from './hero-layers.ts';
import { PALETTE_RAMPS } from './palette-ramps.ts';
import { basemapCredit } from './public-tiles.ts';

/**
 * Tells the expression code to expect a colour, so that a result comes back as a parsed colour and
 * not as plain text.
 */
const COLOUR = { type: 'color', 'property-type': 'data-driven' } as StylePropertySpecification;

/** What a layer paints a feature with, as one of our own tokens. */
function tokenOf(layer: string, properties: Record<string, unknown>): string | undefined {
  const found = heroLayers().find(({ id }) => id === layer)!;
  const colour = Object.entries(found.paint!).find(([name]) => /^(fill|circle)-color$/.test(name));
  const expression = createExpression(colour?.[1], 'paint', COLOUR);
  // A malformed expression fails here with the parser's message, not later as a token that doesn't
  // match.
  if (expression.result === 'error') throw new Error(String(expression.value));
  const feature = { type: 'Point', properties } as const;
  const painted = String(expression.value.evaluate({ zoom: 12 }, feature));
  // The first token with the painted colour is returned. CSTLN and OUTLW share one value, so a
  // mark that falls back to OUTLW is reported as CSTLN.
  return Object.entries(HERO_PALETTE).find(([, hex]) => asRgba(hex) === painted)?.[0];
}

/**
 * Written the way the evaluated colour prints itself: "#356577" becomes "rgba(53,101,119,1)".
 */
const asRgba = (hex: string) =>
  `rgba(${[1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)).join(',')},1)`;

it.each([
  ['hero-depare-fill', {}, 'DEPVS'],
  ['hero-depare-fill', { DRVAL1: -2 }, 'DEPVS'],
  ['hero-depare-fill', { DRVAL1: 4.9 }, 'DEPVS'],
  ['hero-depare-fill', { DRVAL1: '5' }, 'DEPMS'],
  ['hero-depare-fill', { DRVAL1: 19.9 }, 'DEPMD'],
  ['hero-depare-fill', { DRVAL1: 20 }, 'DEPDW'],
  ['hero-hazard-point', {}, 'RESBL'],
  ['hero-hazard-point', { WATLEV: 2 }, 'DNGHL'],
  ['hero-hazard-point', { WATLEV: 3, VALSOU: 1.5 }, 'DNGHL'],
  ['hero-hazard-point', { WATLEV: 3, VALSOU: 2 }, 'RESBL'],
  ['hero-aton-lateral', { COLOUR: '["4","3"]' }, 'CHRED'],
  ['hero-aton-lateral', { COLOUR: 4 }, 'CHGRN'],
  ['hero-aton-lateral', { COLOUR: '[6]' }, 'CHYLW'],
  ['hero-aton-lateral', { COLOUR: '2' }, 'CSTLN'],
  ['hero-aton-lateral', { COLOUR: '1,3' }, 'CSTLN'],
])('%s paints %o as %s', (layer, properties, token) => {
  expect(tokenOf(layer, properties)).toBe(token);
});

it("shows the chart's own colours", () => {
  const night: Record<string, string> = S52_COLOUR_TABLES.NIGHT;
  // The palette is a copy, so each token is held against the table; a token that the table lacks
  // fails too.
  for (const [token, colour] of Object.entries(HERO_PALETTE)) {
    expect(colour.toLowerCase(), token).toBe(night[token]?.toLowerCase());
  }
  // The order counts as well, since the swatches are compared as a list.
  const tokens = ['LANDA', 'DEPIT', 'DEPVS', 'DEPMS', 'DEPMD', 'DEPDW'] as const;
  for (const { label, swatches } of PALETTE_RAMPS) {
    const table = S52_COLOUR_TABLES[label.toUpperCase() as 'DAY' | 'DUSK' | 'NIGHT'];
    expect(swatches.map(({ colour }) => colour)).toEqual(tokens.map((token) => table[token]));
  }
});

// "scale-approach" already has commas and is refused, and the two bands without a variable read as
// empty. That leaves Coastal and Harbor; Harbor's colour appears twice, once for its own band and
// once as the fallback for the others.
it('draws cells in the colours that can be read, and others in the last of them', () => {
  const variables: Record<string, string> = {
    'scale-coastal': ' 190 65% 50% ',
    'scale-approach': '152, 50%, 48%',
    'scale-harbor': '-38.5 85% 58%',
  };
  const [fill] = coverageLayers((name) => variables[name] ?? '');
  expect(fill?.paint).toMatchObject({
    'fill-color': [
      ...['match', ['get', 'scale_band'], 'Coastal', 'hsl(190, 65%, 50%)'],
      ...['Harbor', 'hsl(-38.5, 85%, 58%)', 'hsl(-38.5, 85%, 58%)'],
    ],
  });
  expect(coverageLayers(() => '')).toEqual([]);
});

// Expects markup to be stripped from an attribution, and the makers to be named for a "carto"
// source even when it carries none.
it.each([
  [{ sea: { attribution: 'Made with Natural Earth' }, sky: {} }, 'Made with Natural Earth'],
  [{ carto: { attribution: '<a href="#">© CARTO</a>' } }, '© CARTO, © OpenStreetMap'],
  [{ carto: { url: 'tiles.json' } }, '© CARTO, © OpenStreetMap'],
])('names who made the basemap of %o', (sources, credit) => {
  expect(basemapCredit(sources)).toBe(credit);
});
