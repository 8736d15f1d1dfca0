import type {
  ExpressionFilterSpecification,
  LayerSpecification,
  StyleSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import type { ChartSourceOptions } from '../catalogue/tile-sources.ts';
import type { HeightUnits } from '../expressions/light-notation.ts';
import type { ChartBand } from './chart-bands.ts';
import type { LockedBounds } from './locked-bounds.ts';

/** Whose drawings stand for the aids to navigation. */
export const SYMBOL_FAMILIES = ['s52', 's101', 'zavo', 'raster'] as const;
export type SymbolFamily = (typeof SYMBOL_FAMILIES)[number];

/** A complete style of the map renderer, with our own notes in its metadata. */
export interface ChartStyle extends StyleSpecification {
  metadata: ChartStyleMetadata;
}

export interface ChartStyleMetadata {
  'zavo:s52-edition': string;
  'zavo:symbol-set': SymbolFamily;
  'zavo:color-table': string;
  /** ISO 8601, in UTC. */
  'zavo:generated-at': string;
  'zavo:layer-count': number;
  'zavo:land': boolean;
  'zavo:relief': boolean;
  'zavo:base': boolean;
  /** "continuous", or "chart:" and the band. */
  'zavo:render-mode': string;
  'zavo:description': string;
  'zavo:eink'?: 'color' | 'mono' | 'night';
  'zavo:s101-source-commit'?: string;
  'zavo:s101-coverage'?: S101Coverage;
}

export interface S101Coverage {
  pointSymbols: ImageCoverage;
  areaFills: ImageCoverage;
  lineStyles: ImageCoverage;
  /** Nothing is drawn by an S-52 image in place of an S-101 one. */
  complete: boolean;
}

export interface ImageCoverage {
  official: number;
  s52Substitute: number;
}

/** What a layer says about itself; the passes and the canvas read it. */
export interface StyleLayerMetadata {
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

export interface ChartStyleOptions extends ChartSourceOptions {
  /** Shows one chart band; without it every scale fills the gaps of the finer ones. */
  chartMode?: { band: ChartBand; lockedBounds?: LockedBounds };
  /** How layers fan out over the navigational purposes. */
  bandFan?: string;
  labels?: 'placename';
  depthUnits?: HeightUnits;
  /** Metres. */
  safetyContour?: number;
  twoShadeSoundings?: boolean;
  soundingFontWeight?: string;
  symbolScales?: SymbolScales;
  soundingsRule?: SoundingsRule;
  symbolSet?: SymbolFamily;
}

/** Sizes in percent. */
export interface SymbolScales {
  landLabels?: number;
  waterLabels?: number;
  depthNumbers?: number;
  chartIcons?: number;
}

/** How labels above the soundings keep clear of them. */
export interface SoundingsRule {
  kind: string;
  /** From this zoom on, labels and soundings may lie over each other. */
  harbourFrom: number;
  splitLights?: boolean;
}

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

/** A layer put together from tables of properties; the tests hold it against the style language. */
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

export function metadataOf(layer: LayerSpecification): StyleLayerMetadata {
  return (layer.metadata ?? {}) as StyleLayerMetadata;
}

export function objectClassOf(layer: LayerSpecification): string | undefined {
  return metadataOf(layer)['s52:objectClass'];
}
