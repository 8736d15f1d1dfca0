import type { LatLon } from '../../lib/geodesy.ts';
import type { FeatureAttributes } from '../../portrayal/aids/feature-readers.ts';
import type { GroundShape } from './ground-shape.ts';

/** A charted feature, as it lies to the place that is asked about. */
export interface InspectFeature extends GroundShape {
  objectClass: string;
  attributes: FeatureAttributes;
  /** Its first point; null for a feature without one. */
  at: LatLon | null;
}

/** The name that a feature has in all charts; null for one without. */
export const lnamOf = ({ LNAM }: FeatureAttributes): string | null =>
  LNAM == null ? null : String(LNAM).trim().toUpperCase() || null;
