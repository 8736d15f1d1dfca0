import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { attributeNumber } from '../language/attributes.ts';

/** A feature whose SCAMIN is at least the scale shows from the zoom on; the finest scale first. */
const SCAMIN_ZOOM_STEPS = [
  [12_000, 14],
  [22_000, 12],
  [45_000, 11],
  [90_000, 10],
  [350_000, 8],
  [1_500_000, 6],
] as const;

/** The zoom from which a scale limit lets a class be drawn, or none. */
export function scaminToZoom(scamin: number | undefined): number | undefined {
  return SCAMIN_ZOOM_STEPS.findLast(([scale]) => (scamin ?? 0) >= scale)?.[1];
}

/** Holds each feature back until the zoom that its own SCAMIN allows. */
export function scaminFilter(): ExpressionSpecification {
  return ['>=', ['zoom'], ['step', attributeNumber('SCAMIN', 0), 0, ...SCAMIN_ZOOM_STEPS.flat()]];
}
