import type { LayerSpecification } from 'maplibre-gl';

/**
 * The hatch says that there is no chart. That is known only where the charts' tiles have come; until
 * then the ground stays plain.
 */

export const UNCHARTED_SOURCE = 'zavo-uncharted';
const HATCH_LAYER = 'zavobase-nocoverage';

/** The style's hatch, which lies under the whole world, as a fill of what is known to be uncharted. */
export function hatchUncharted(layer: LayerSpecification): LayerSpecification {
  if (layer.id !== HATCH_LAYER || layer.type !== 'background') return layer;
  const { paint } = layer;
  return {
    id: layer.id,
    type: 'fill',
    source: UNCHARTED_SOURCE,
    paint: {
      'fill-pattern': paint?.['background-pattern'],
      'fill-opacity': paint?.['background-opacity'],
      'fill-antialias': false,
    },
  };
}
