/*
 * Sets up one SVG frame, a 24 by 24 grid stroked in the colour of the text, and fills it with
 * different paths. A size left undefined falls back to the frame's 20 pixels.
 */
import type { ReactNode } from 'react';

/** Small line drawings beside words; they say nothing on their own to assistive technology. */
export function Glyph({ size = 20, children }: { size?: number; children: ReactNode }) {
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {children}
    </svg>
  );
}

export const EyeGlyph = ({ crossed }: { crossed: boolean }) => (
  <Glyph>
    <path d="M2.5 12S6 5.5 12 5.5 21.5 12 21.5 12 18 18.5 12 18.5 2.5 12 2.5 12Z" />
    <circle cx="12" cy="12" r="2.8" />
    {crossed && <path d="M4 20 20 4" />}
  </Glyph>
);

export const ChevronGlyph = ({ size }: { size?: number }) => (
  <Glyph size={size}>
    <path d="m6 9 6 6 6-6" />
  </Glyph>
);

/**
 * A cross when open, three bars when closed.
 */
export const MenuGlyph = ({ open }: { open: boolean }) => (
  <Glyph size={24}>
    {open ? <path d="M6 6l12 12M18 6 6 18" /> : <path d="M4 7h16M4 12h16M4 17h16" />}
  </Glyph>
);

/**
 * The line of length 0.01 shows as a dot, because the frame's round caps give it the full stroke
 * width.
 */
export const WarningGlyph = ({ size }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M12 4 2.8 20h18.4Z" />
    <path d="M12 10v4.5M12 17.3v.01" />
  </Glyph>
);
