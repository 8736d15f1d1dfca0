/*
 * Holds the glossary to its promises: ids without repeats, pictures of one fixed form, and
 * agreement with the rest of the chart. It compares topmarks with the text that `topmarkMeaning`
 * gives, and checks that `glossaryArt` uses the chart's sprite before the glossary's own picture.
 */
import { describe, expect, it } from 'vitest';
import { topmarkMeaning } from '../aids/aid-description.ts';
import { glossaryArt } from './glossary-art.ts';
import { SYMBOL_GLOSSARY } from './symbol-glossary.ts';

describe('the glossary', () => {
  it('has one picture of its own for each symbol', () => {
    expect(SYMBOL_GLOSSARY).toHaveLength(80);
    expect(new Set(SYMBOL_GLOSSARY.map(({ id }) => id)).size).toBe(80);
    for (const { id, getSvg, colors } of SYMBOL_GLOSSARY) {
      // One flat row of self-closing elements, so a group or a text element in a picture fails.
      const svg =
        /^<svg xmlns="http:\/\/www.w3.org\/2000\/svg" width="32" height="32" viewBox="0 0 32 32">(<\w+ [^<>]*\/>)+<\/svg>$/;
      expect(getSvg(), id).toMatch(svg);
      // The pictures paint black as #000, so this holds only because `chartedInk` widens it.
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
    // The attribute marks a sprite; the glossary's own pictures do not carry it.
    expect(glossaryArt('light-major')).toContain('data-zavo-scale');
    expect(glossaryArt('daymark-square')).toContain('#00843d');
    // LIGHTS is an object class and not a glossary id.
    expect(glossaryArt('LIGHTS')).toBeNull();
  });
});
