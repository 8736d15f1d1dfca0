import { copyLayer, type FeatureLayer, filterOf, metadataOf } from '../language/feature-layer.ts';
import {
  CHART_BAND_CUMULATIVE_PURPOSES,
  CHART_BAND_PURPOSES,
  type ChartBand,
} from './chart-bands.ts';
import type { LockedBounds } from './locked-bounds.ts';
import { NAVIGATIONAL_PURPOSES, type NavigationalPurpose } from './navigational-purposes.ts';
import {
  chartModeFilter,
  chartModeLabelLayer,
  collapsedLabelLayer,
  isBandFillLayer,
  isDominanceExempt,
  legacyPurposeBandLayers,
  ofPurpose,
  purposeBandLayers,
} from './purpose-layers.ts';

/** How a layer fans out over the purposes of the cells on show. */
export interface PurposeFan {
  /** A chart band is on show, not the whole chart. */
  isChart: boolean;
  bandFan: string;
  /** The purposes from coarse to fine. */
  purposes: readonly NavigationalPurpose[];
  /** The copies of a feature layer that draw one purpose. */
  layersOf(layer: FeatureLayer, purpose: NavigationalPurpose): FeatureLayer[];
  /** The copies of a label layer that draw all purposes. */
  labelsOf(label: FeatureLayer): FeatureLayer[];
}

const COLLAPSED = 'collapsed';

/** Every scale is drawn, and finer cells take over as the user zooms in. */
export function continuousFan(bandFan: string = COLLAPSED): PurposeFan {
  const bandLayers = (layer: FeatureLayer, purpose: NavigationalPurpose) =>
    bandFan === 'legacy'
      ? legacyPurposeBandLayers(layer, purpose)
      : purposeBandLayers(layer, purpose, isDominanceExempt(layer));
  return {
    isChart: false,
    bandFan,
    purposes: NAVIGATIONAL_PURPOSES,
    layersOf: (layer, purpose) => bandLayers(layer, purpose).map(openTerminalFill),
    labelsOf: (label) =>
      bandFan === COLLAPSED
        ? [collapsedLabelLayer(label)]
        : NAVIGATIONAL_PURPOSES.flatMap((purpose) => bandLayers(label, purpose)),
  };
}

const DETAILED: readonly NavigationalPurpose[] = ['4', '5', '6'];

/** Areas that no coarser cell draws are there at every zoom. */
function openTerminalFill(layer: FeatureLayer): FeatureLayer {
  const { id, minzoom = 0 } = layer;
  const { 'zavo:part': part, 'zavo:purpose': purpose = '1' } = metadataOf(layer);
  const isArea = part === 'main' && isBandFillLayer(layer) && DETAILED.includes(purpose);
  if (!isArea || minzoom <= 0) return layer;
  return copyLayer(layer, {
    id,
    filter: [
      'all',
      filterOf(layer) ?? true,
      ['any', ['>=', ['zoom'], minzoom], ['==', ['get', '_terminal_fill'], true]],
    ],
  });
}

/** One band is drawn, over the coarser ones that fill its gaps. */
export function chartFan({
  band,
  lockedBounds,
  bandFan = COLLAPSED,
}: {
  band: ChartBand;
  lockedBounds?: LockedBounds;
  bandFan?: string;
}): PurposeFan {
  const purposes = CHART_BAND_CUMULATIVE_PURPOSES[band];
  const ownPurposes = CHART_BAND_PURPOSES[band];
  const layersOf = (layer: FeatureLayer, purpose: NavigationalPurpose) => {
    const finer = purposes.slice(purposes.indexOf(purpose) + 1);
    const isOwn = ownPurposes.includes(purpose);
    const { minzoom } = layer;
    return [
      copyLayer(layer, {
        id: `${layer.id}-band${purpose}`,
        metadata: ofPurpose(layer, purpose),
        filter: chartModeFilter(layer, purpose, finer, lockedBounds, isOwn),
        ...(minzoom !== undefined && { minzoom }),
      }),
    ];
  };
  return {
    isChart: true,
    bandFan,
    purposes,
    layersOf,
    labelsOf: (label) =>
      bandFan === COLLAPSED
        ? [chartModeLabelLayer(label, purposes, ownPurposes, lockedBounds)]
        : purposes.flatMap((purpose) => layersOf(label, purpose)),
  };
}
