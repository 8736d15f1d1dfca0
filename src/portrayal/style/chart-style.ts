import type { StyleSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { HeightUnits } from '../aids/light-notation.ts';
import type { ChartSourceOptions } from '../catalogue/tile-sources.ts';
import type { ChartBand } from './chart-bands.ts';
import type { LockedBounds } from './locked-bounds.ts';

/** The sets of drawings for aids to navigation. */
export const SYMBOL_FAMILIES = ['s52', 's101', 'zavo', 'raster'] as const;
export type SymbolFamily = (typeof SYMBOL_FAMILIES)[number];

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
  /** Whether every S-101 image is there, so that no S-52 one has to stand in. */
  complete: boolean;
}

export interface ImageCoverage {
  official: number;
  s52Substitute: number;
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
