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

/**
 * Holds each feature back while its own SCAMIN is far from allowing it. A step is coarse, and may come
 * later than the chart asks for; the tiles know better.
 */
export function scaminFilter(): ExpressionSpecification {
  const step = ['step', attributeNumber('SCAMIN', 0), 0, ...SCAMIN_ZOOM_STEPS.flat()];
  return ['>=', ['+', ['zoom'], 1], step as ExpressionSpecification];
}
