import type {
  ExpressionFilterSpecification,
  LayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import type { NavigationalPurpose } from '../style/navigational-purposes.ts';

/** A layer that draws features of a source. */
export type FeatureLayer = Extract<
  LayerSpecification,
  { type: 'fill' | 'line' | 'circle' | 'symbol' }
>;

interface FeatureLayerParts {
  id: string;
  type: FeatureLayer['type'];
  source: string;
  'source-layer': string;
  minzoom?: number;
  maxzoom?: number;
  filter?: LayerFilter;
  layout?: Readonly<Record<string, unknown>>;
  paint?: Readonly<Record<string, unknown>>;
  metadata: StyleLayerMetadata;
}

/** A layer from untyped properties; tests check them against the style language. */
export function featureLayer(parts: FeatureLayerParts): FeatureLayer {
  return parts as FeatureLayer;
}

interface LayerCopy {
  id: string;
  /** Without one the copy keeps the layer's own. */
  filter?: LayerFilter;
  /** Without one the copy is drawn from the lowest zoom. */
  minzoom?: number;
  /** Without one the copy is drawn to the highest zoom. */
  maxzoom?: number;
  metadata?: StyleLayerMetadata;
}

/** A layer under a new id, with zooms of its own. */
export function copyLayer(layer: FeatureLayer, copy: LayerCopy): FeatureLayer {
  const hasOldZooms =
    (layer.minzoom !== undefined && copy.minzoom === undefined) ||
    (layer.maxzoom !== undefined && copy.maxzoom === undefined);
  if (!hasOldZooms) return { ...layer, ...copy };
  const { minzoom, maxzoom, ...rest } = layer;
  return { ...rest, ...copy };
}

export function filterOf(layer: FeatureLayer): LayerFilter | undefined {
  return layer.filter as LayerFilter | undefined;
}

export type LayerFilter = ExpressionFilterSpecification;

/** What a layer is. Its id is only a name: nobody takes it apart. */
export function metadataOf(layer: { metadata?: unknown }): StyleLayerMetadata {
  return (layer.metadata ?? {}) as StyleLayerMetadata;
}

export function objectClassOf(layer: { metadata?: unknown }): string | undefined {
  return metadataOf(layer)['s52:objectClass'];
}

/**
 * "main": what a class is drawn as, without the edges, words and other companions. "world": the ground
 * where no chart is; "land", "on-land" and "coast-fade": the land tiles.
 */
export type LayerPart = 'main' | 'label' | 'world' | 'land' | 'on-land' | 'coast-fade';

/** Written where a layer is built; read by the passes and by the canvas. */
export interface StyleLayerMetadata {
  'zavo:part'?: LayerPart;
  /** Whose cells the layer draws, where each purpose has one of its own. */
  'zavo:purpose'?: NavigationalPurpose;
  /** The finer cells that take the place of what it draws. */
  'zavo:coveredBy'?: NavigationalPurpose;
  /** The id of the label layer of all cells, for one that labels a purpose. */
  'zavo:labelOf'?: string;
  's52:objectClass'?: string;
  's52:category'?: string;
  's52:displayCategory'?: string;
  's52:role'?: string;
  's52:lineStyle'?: string;
  /** Labels stand in the layer list highest number first. */
  'zavo:labelPriority'?: number;
  'zavo:role'?: string;
  'zavo:lamp'?: 'glow' | 'core';
  'zavo:sectorLight'?: true;
  'zavo:placename'?: true;
  'zavo:dredgeNote'?: true;
  'zavo:bridgeNote'?: true;
  'zavo:opaqueSplitOf'?: string;
}
