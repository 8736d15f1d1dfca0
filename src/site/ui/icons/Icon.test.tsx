/*
 * Guards the parts of icons that rest on element positions or on ids. The first group resolves
 * variants and checks which shapes land in which part; the second renders icons to static markup
 * and reads their attributes and masks.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, it } from 'vitest';
import { resolveGlyph } from './glyphs.ts';
import { Icon } from './Icon.tsx';
import { SfIcon } from './SfIcon.tsx';

// An update of the icon set may put its elements in another order.
it.each([
  ['octagon-alert-filled', { filled: /"d":"M15\.3/, outline: /^\[\]$/, cutOut: 2 }],
  ['bell-off-filled', { filled: /"d":"M3\.26/, outline: /"d":"M10\.2/, cutOut: 0 }],
  [
    'locate-off-filled',
    { filled: /"circle"/, outline: /"line".*"line".*"line".*"line"/, cutOut: 0 },
  ],
  ['alarm-clock-filled', { filled: /"circle"/, outline: /M5 3.*m22 6/, cutOut: 1 }],
  ['volume-off-filled', { filled: /"d":"M11 /, outline: /^\[\]$/, cutOut: 2 }],
] as const)('%s fills the right shape', (name, { filled, outline, cutOut }) => {
  // The patterns run over the JSON of the tag and attribute pairs, so an empty part reads as [].
  // For 'alarm-clock-filled', element 0 is filled and 2 to 5 stay outlines, which leaves one
  // element, number 1, to be cut out.
  const glyph = resolveGlyph(name);
  expect(glyph.filled).toHaveLength(1);
  expect(JSON.stringify(glyph.filled)).toMatch(filled);
  expect(JSON.stringify(glyph.outline)).toMatch(outline);
  expect(glyph.cutOut).toHaveLength(cutOut);
});

describe('an icon', () => {
  it('speaks only when it has a title', () => {
    expect(renderToStaticMarkup(<Icon name="eye" />)).toContain('aria-hidden="true"');
    const titled = renderToStaticMarkup(<SfIcon name="eye.slash" title="Hidden" />);
    expect(titled).toMatch(/role="img" aria-label="Hidden" aria-hidden="false"/);
    expect(titled).toContain('data-sf-symbol="eye.slash"');
  });

  // With equal ids, url(#id) in the second icon would point at the first icon's mask.
  it('shares its mask with no other', () => {
    const page = renderToStaticMarkup(
      <>
        <Icon name="bell-off" />
        <Icon name="bell-off" />
      </>,
    );
    const masks = [...page.matchAll(/<mask id="([^"]+)"/g)].map(([, id]) => id);
    expect(new Set(masks).size).toBe(2);
    for (const id of masks) expect(page).toContain(`mask="url(#${id})"`);
  });
});
