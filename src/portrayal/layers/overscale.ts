import { areaPatternImageId } from '../catalogue/area-pattern-images.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';

/** Upright lines over water that only a far coarser chart shows; the tiles tell at which zooms. */
export function buildOverscaleLayer(sourceId: string): FeatureLayer {
  return featureLayer({
    id: 'zavo-overscale',
    type: 'fill',
    source: sourceId,
    'source-layer': 'OVERSCALE',
    paint: {
      'fill-pattern': areaPatternImageId('OVERSC01'),
      'fill-opacity': 0.3,
      'fill-antialias': false,
    },
    // By its class it is no ground, whose first tiles would wait for the pattern to be drawn.
    metadata: { 's52:objectClass': 'OVERSCALE' },
  });
}
