/*
 * Resolves a name to its parts and draws them as one SVG in the colour of the text. Plain outlines
 * are drawn directly. As soon as something is filled or slashed, the parts become a mask instead,
 * and a full square of colour is painted through it.
 */
import { createElement, type SVGProps, useId } from 'react';
import type { Drawing } from './drawing.ts';
import { type IconName, type ResolvedGlyph, resolveGlyph } from './glyphs.ts';

export type { IconName };

/**
 * Widths in grid units, so they grow with the icon: semibold is 2 pixels at a size of 24 and 1
 * pixel at 12.
 */
const STROKE_WEIGHTS = { medium: 1.75, semibold: 2, bold: 2.25 } as const;
const SLASH = 'M2 2 22 22';

export interface IconLook extends Omit<SVGProps<SVGSVGElement>, 'name'> {
  weight?: keyof typeof STROKE_WEIGHTS;
  /** The size of the text around it unless given. */
  size?: number | string;
  /** Spoken; an icon beside words needs none. */
  title?: string;
}

/**
 * The remaining attributes are spread last and therefore override those set here, the aria ones
 * included.
 */
export function Icon({
  name,
  weight = 'semibold',
  size = '1em',
  title,
  ...attributes
}: IconLook & { name: IconName }) {
  const glyph = resolveGlyph(name);
  const isMasked = glyph.slash || glyph.filled.length > 0;
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth={STROKE_WEIGHTS[weight]}
      strokeLinecap="round"
      strokeLinejoin="round"
      focusable="false"
      data-icon={name}
      role={title && 'img'}
      aria-label={title}
      aria-hidden={!title}
      {...attributes}
    >
      {title && <title>{title}</title>}
      {isMasked ? (
        <MaskedGlyph glyph={glyph} strokeWidth={STROKE_WEIGHTS[weight]} />
      ) : (
        elementsOf(glyph.outline)
      )}
    </svg>
  );
}

/** White shows and black does not: so details can be cut out, whatever lies behind the icon. */
function MaskedGlyph({ glyph, strokeWidth }: { glyph: ResolvedGlyph; strokeWidth: number }) {
  // Mask ids count for the whole page, so each icon needs its own.
  const id = useId();
  // Order matters, as later shapes cover earlier ones: the cut-out details go over the fill, and
  // the slash over everything. At semibold its black line is 4 units wide and the white one 2,
  // which leaves a gap of 1 unit on either side.
  return (
    <>
      <mask id={id} maskUnits="userSpaceOnUse" x="0" y="0" width="24" height="24">
        <g stroke="white">
          <g fill="white">{elementsOf(glyph.filled)}</g>
          {elementsOf(glyph.outline)}
        </g>
        <g stroke="black">{elementsOf(glyph.cutOut)}</g>
        {glyph.slash && (
          <>
            <path d={SLASH} stroke="black" strokeWidth={2 * strokeWidth} />
            <path d={SLASH} stroke="white" />
          </>
        )}
      </mask>
      <rect width="24" height="24" fill="currentColor" stroke="none" mask={`url(#${id})`} />
    </>
  );
}

const elementsOf = (drawing: Drawing) =>
  drawing.map(([tag, attributes], at) => createElement(tag, { key: at, ...attributes }));
