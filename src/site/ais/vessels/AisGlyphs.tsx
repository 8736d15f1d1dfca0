/*
 * Draws small upright pictures of a vessel, an aid to navigation and a distress beacon as inline
 * SVG. Each component picks a shape from glyph-shapes.ts and hands its paths to one shared frame,
 * which sets the size and hides the drawing from screen readers. No fill or stroke is set here:
 * the style classes and data attributes are what the style sheets have to go by.
 */
import type { ReactNode } from 'react';
import type { DistressMode } from '../../../instruments/ais/distress-beacon.ts';
import type { AisCategory } from '../../../instruments/ais/vessel-category.ts';
import { classes } from '../../ui/classes.ts';
import './ais-colours.css';
import styles from './AisGlyphs.module.css';
import {
  ATON_SHAPE,
  DISTRESS_SHAPE,
  type GlyphShape,
  VESSEL_SHAPES,
  type VesselForm,
} from './glyph-shapes.ts';

/** The marks of the chart, for cards, lists and the legend. */

function Glyph({
  shape: { width, height },
  className,
  children,
  ...data
}: {
  shape: GlyphShape;
  className?: string;
  children: ReactNode;
  'data-ais-category'?: AisCategory;
  'data-mode'?: DistressMode;
}) {
  // The view box equals the size in pixels, so one path unit is one pixel: a ship's hull gives 11,
  // 27 and "0 0 11 27".
  const drawing = { width, height, viewBox: `0 0 ${width} ${height}` };
  return (
    <svg aria-hidden="true" className={classes(styles.glyph, className)} {...drawing} {...data}>
      {children}
    </svg>
  );
}

export function AisVesselGlyph({ form, category }: { form: VesselForm; category: AisCategory }) {
  const shape = VESSEL_SHAPES.hull[form];
  return (
    <Glyph shape={shape} className={styles.vessel} data-ais-category={category}>
      <path d={shape.outline} />
      <circle cx={shape.width / 2} cy={shape.height / 2} r={shape.dotRadius} />
    </Glyph>
  );
}

/**
 * Outline and cross can be joined into one path because each starts with an absolute move. The
 * circle's 7.5 is half of the shape's 15 and has to change with it.
 */
export const AisAtonGlyph = () => (
  <Glyph shape={ATON_SHAPE} className={styles.aid}>
    <path d={ATON_SHAPE.outline + ATON_SHAPE.cross} />
    <circle cx="7.5" cy="7.5" r={ATON_SHAPE.dotRadius} />
  </Glyph>
);

export const AisDistressGlyph = ({ mode }: { mode: DistressMode }) => (
  <Glyph shape={DISTRESS_SHAPE} className={styles.distress} data-mode={mode}>
    <path d={DISTRESS_SHAPE.outline + DISTRESS_SHAPE.cross} />
  </Glyph>
);
