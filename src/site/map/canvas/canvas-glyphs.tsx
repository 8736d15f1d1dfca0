/*
 * Small icons for the canvas controls and notices, each a few SVG shapes inside the shared Glyph.
 * The shapes keep to coordinates between 2 and 22 whatever the size, so scaling is left to Glyph;
 * a new icon should fill the same square. The default size is 16, 18 or 15, and a caller can
 * override it.
 */
import { Glyph } from '../../ui/glyphs.tsx';

export const NavigationGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M12 3 5 20l7-4 7 4Z" />
  </Glyph>
);

export const AnchorGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <circle cx="12" cy="5" r="2.2" />
    <path d="M12 7.2V21M8 10.5h8M4 14c.6 4.3 3.8 7 8 7s7.4-2.7 8-7" />
  </Glyph>
);

export const SunGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <circle cx="12" cy="12" r="4" />
    <path d="M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4M17.3 17.3l1.4 1.4M5.3 18.7l1.4-1.4M17.3 6.7l1.4-1.4" />
  </Glyph>
);

export const SunsetGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M3 17h18M7.5 17a4.5 4.5 0 0 1 9 0M12 3v6M9.5 6.7 12 9.2l2.5-2.5M4.5 10.5l1.6 1.6M19.5 10.5l-1.6 1.6M6 21h12" />
  </Glyph>
);

/**
 * Two arcs of the same radius between the same two points: the short one cuts the inner edge, the
 * long one draws the outer.
 */
export const MoonGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M20 14.5A8.5 8.5 0 0 1 9.5 4a8.5 8.5 0 1 0 10.5 10.5Z" />
  </Glyph>
);

export const InfoGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <circle cx="12" cy="12" r="9" />
    <path d="M12 11v5.5M12 7.5v.01" />
  </Glyph>
);

/**
 * The sheet behind is left open where the front one covers it.
 */
export const CopyGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <rect x="9" y="9" width="11" height="11" rx="2" />
    <path d="M5 15H4V6a2 2 0 0 1 2-2h9v1" />
  </Glyph>
);

export const CheckGlyph = ({ size = 16 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="m5 12.5 4.5 4.5L19 7.5" />
  </Glyph>
);

export const RefreshGlyph = ({ size = 18 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M20 11a8 8 0 0 0-14.3-4L3.5 9.5M3.5 4v5.5H9M4 13a8 8 0 0 0 14.3 4l2.2-2.5M20.5 20v-5.5H15" />
  </Glyph>
);

/**
 * Three quarters of a circle; the gap at the upper right makes a rotation visible.
 */
export const LoaderGlyph = ({ size = 18 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="M21 12a9 9 0 1 1-9-9" />
  </Glyph>
);

export const EarthGlyph = ({ size = 15 }: { size?: number }) => (
  <Glyph size={size}>
    <circle cx="12" cy="12" r="9" />
    <path d="M3 12h18M12 3c3 2.6 4 5.6 4 9s-1 6.4-4 9c-3-2.6-4-5.6-4-9s1-6.4 4-9Z" />
  </Glyph>
);

export const MapGlyph = ({ size = 15 }: { size?: number }) => (
  <Glyph size={size}>
    <path d="m3 6 6-2.5 6 2.5 6-2.5v14.5L15 20.5 9 18l-6 2.5ZM9 3.5V18M15 6v14.5" />
  </Glyph>
);
