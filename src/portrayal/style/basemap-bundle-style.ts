import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import {
  BASEMAP_BUNDLE_CREDIT,
  BASEMAP_BUNDLE_LAYERS,
  BASEMAP_BUNDLE_MAX_ZOOM,
} from '../catalogue/basemap-bundle.ts';
import { BASE_TILE_SET } from '../catalogue/tile-sets.ts';
import type { ChartStyle } from './chart-style.ts';

/** Draws the world from the archive that ships with the application. Changes the given style. */
export function applyBasemapBundle<Style extends Pick<ChartStyle, 'layers' | 'sources'>>(
  style: Style,
  bundle: { tiles: string },
): Style {
  style.layers = style.layers.filter(isInBundle);
  style.sources[BASE_TILE_SET] = {
    type: 'vector',
    tiles: [bundle.tiles],
    minzoom: 0,
    maxzoom: BASEMAP_BUNDLE_MAX_ZOOM,
    attribution: BASEMAP_BUNDLE_CREDIT,
  };
  return style;
}

function isInBundle(layer: LayerSpecification): boolean {
  if (layer.type === 'background' || layer.source !== BASE_TILE_SET) return true;
  return BASEMAP_BUNDLE_LAYERS.includes(layer['source-layer'] ?? '');
}
