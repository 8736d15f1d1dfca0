/*
 * Checks the colours of the themes by calculation, from the text of the style sheets and without a
 * browser. A theme's block is cut out by its selector, its hex values are gathered by token name,
 * and pairs of them are measured for contrast. Two further tests limit how bright the night theme
 * and how green or blue the red one may be. The patterns rely on how the sheets are laid out, so
 * reformatting them can break these tests.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { S52_COLOUR_TABLES } from '../../portrayal/catalogue/colour-tables.ts';

const css = ['tokens.css', 'eink.css']
  .map((file) => readFileSync(join(import.meta.dirname, file), 'utf8'))
  .join('\n');
/**
 * Takes the last place where the selector opens a block, up to the first brace at the start of a
 * line; indented braces don't end it.
 */
const block = (selector: string) => css.split(`${selector} {`).at(-1)!.split('\n}')[0]!;

/**
 * Light and dark share a block, whose light-dark() pairs hold both. A leading line break ties a
 * selector to the start of a line.
 */
const BLOCKS = {
  light: ':root,\n.theme-standard',
  dark: ':root,\n.theme-standard',
  night: '\n.theme-standard.chart-night',
  rednight: '\n.theme-rednight',
  paper: '\n.theme-standard[data-eink]',
  colourPaper: '\n.theme-standard[data-eink="colour"]',
  nightPaper: '\n.theme-standard[data-eink="night"]',
};

/** The colours of a theme, by token name. */
function colours(theme: keyof typeof BLOCKS): Record<string, string> {
  const source = block(BLOCKS[theme]);
  // In a block with pairs, tokens given as a single colour are left out. Without pairs there is no
  // second colour, and only the dark theme asks for one.
  const value = source.includes('light-dark')
    ? /--mirl-([\w-]+): light-dark\((#\w{6}), (#\w{6})\)/g
    : /--mirl-([\w-]+): (#\w{6})/g;
  return Object.fromEntries(
    [...source.matchAll(value)].map(([, name, first, second]) => [
      name,
      theme === 'dark' ? second : first,
    ]),
  );
}

/**
 * '#ff8000' gives [255, 128, 0].
 */
const channels = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));

/**
 * Relative luminance as WCAG defines it, from 0 for black to 1 for white; each channel is made
 * linear before it is weighted.
 */
function luminance(hex: string): number {
  const [r, g, b] = channels(hex).map((byte) => {
    const part = byte / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!;
}

function contrast(one: string, other: string): number {
  // Sorted, so the order of the two colours doesn't matter. Black and white give 1.05 / 0.05 = 21.
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light! + 0.05) / (dark! + 0.05);
}

/** WCAG 2.2, level AA: 4.5 for text, 3 for the outline of a control. */
const PAIRS = [
  { ink: 'foreground', on: ['background', 'surface'], least: 4.5 },
  { ink: 'muted', on: ['background', 'surface'], least: 4.5 },
  { ink: 'primary', on: ['background', 'surface'], least: 4.5 },
  { ink: 'danger', on: ['background', 'surface'], least: 4.5 },
  { ink: 'primary-foreground', on: ['primary', 'primary-strong'], least: 4.5 },
  { ink: 'chosen-foreground', on: ['chosen'], least: 4.5 },
  { ink: 'warning', on: ['warning-surface'], least: 4.5 },
  { ink: 'notice', on: ['notice-surface'], least: 4.5 },
  { ink: 'control', on: ['background', 'surface'], least: 3 },
];

describe.each([
  ...(['light', 'dark', 'night', 'rednight', 'paper', 'colourPaper', 'nightPaper'] as const),
])('%s', (theme) => {
  // The block for coloured paper is laid over that of plain paper, so it needs only what differs;
  // for other themes the spread of false adds nothing.
  const palette = { ...(theme === 'colourPaper' && colours('paper')), ...colours(theme) };

  it.each(PAIRS)('shows $ink clearly', ({ ink, on, least }) => {
    for (const ground of on) {
      expect(contrast(palette[ink]!, palette[ground]!), `on ${ground}`).toBeGreaterThan(least);
    }
  });
});

it('keeps every control by night as dim as the lettering of the chart', () => {
  const lettering = luminance(S52_COLOUR_TABLES.NIGHT.CHBLK);
  for (const [name, hex] of Object.entries(colours('night'))) {
    expect(luminance(hex), name).toBeLessThanOrEqual(lettering);
  }
});

it('emits next to nothing but red light in red night', () => {
  for (const [name, hex] of Object.entries(colours('rednight'))) {
    const [red, green, blue] = channels(hex);
    // Compares the bytes themselves: with a red of 200, green and blue may each reach 50.
    expect(Math.max(green!, blue!), name).toBeLessThanOrEqual(red! / 4);
  }
});
