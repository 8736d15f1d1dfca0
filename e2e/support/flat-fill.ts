import type { FillLayerSpecification } from 'maplibre-gl';

/** Draws the areas of one tile layer in one colour. */
export const flatFill = (
  source: string,
  layer: string,
  colour: string,
): FillLayerSpecification => ({
  id: layer,
  type: 'fill',
  source,
  'source-layer': layer,
  paint: { 'fill-color': colour },
});
