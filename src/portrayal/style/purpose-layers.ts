import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import {
  copyLayer,
  type FeatureLayer,
  filterOf,
  type LayerFilter,
  metadataOf,
  objectClassOf,
  type StyleLayerMetadata,
} from '../language/feature-layer.ts';
import { IS_STILL_TOLD, SAYS_HOW_LONG_TOLD } from '../layers/giving-way.ts';
import {
  BAND_FILL_CLASSES,
  COARSE_CAPPED_AREA_CLASSES,
  DOMINANCE_EXEMPT_CLASSES,
  OPEN_FILL_CLASSES,
} from './class-sets.ts';
import { type LockedBounds, withinBoundsFilter } from './locked-bounds.ts';
import {
  finerPurposes,
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from './navigational-purposes.ts';
import {
  allOf,
  andFilter,
  cellPurposeFilter,
  dominanceFilter,
  dominatedByFilter,
  UNDOMINATED_FILTER,
} from './purpose-filters.ts';

const COARSE_PURPOSES: readonly NavigationalPurpose[] = ['1', '2', '3'];

export function isBandFillLayer(layer: FeatureLayer): boolean {
  return layer.type === 'fill' && belongsTo(layer, BAND_FILL_CLASSES);
}

export function isOpenFillLayer(layer: FeatureLayer): boolean {
  return layer.type === 'fill' && belongsTo(layer, OPEN_FILL_CLASSES);
}

/** Every purpose of the layer is drawn, finer cells or not. */
export function isDominanceExempt(layer: FeatureLayer): boolean {
  return belongsTo(layer, DOMINANCE_EXEMPT_CLASSES) || isBandFillLayer(layer);
}

const belongsTo = (layer: FeatureLayer, classes: ReadonlySet<string>): boolean =>
  classes.has(objectClassOf(layer) ?? '');

/** What a layer is once it draws the cells of one purpose, perhaps only until finer ones cover them. */
export const ofPurpose = (
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
  coveredBy?: NavigationalPurpose,
): StyleLayerMetadata => ({
  ...metadataOf(layer),
  'zavo:purpose': purpose,
  ...(coveredBy && { 'zavo:coveredBy': coveredBy }),
});

export function bandLayerMinZoom(layer: FeatureLayer, purpose: NavigationalPurpose): number {
  if (isOpenFillLayer(layer)) {
    return COARSE_PURPOSES.includes(purpose) ? 0 : PURPOSE_MINZOOM[purpose];
  }
  return Math.max(layer.minzoom ?? 0, PURPOSE_MINZOOM[purpose]);
}

/** The zoom at which areas of coarse cells end although no finer cell covers them. */
export function coarseBandAreaMaxZoom(
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
): number | undefined {
  const isCapped =
    (layer.type === 'fill' || layer.type === 'line') &&
    COARSE_PURPOSES.includes(purpose) &&
    belongsTo(layer, COARSE_CAPPED_AREA_CLASSES);
  return isCapped ? PURPOSE_MINZOOM['5'] : undefined;
}

/** What one purpose draws of a layer, given the finer cells that take over as the user zooms in. */
export function purposeBandLayers(
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
  exempt: boolean,
): FeatureLayer[] {
  const minzoom = bandLayerMinZoom(layer, purpose);
  const ofCells = cellPurposeFilter(purpose);
  const id = `${layer.id}-band${purpose}`;
  const metadata = ofPurpose(layer, purpose);
  if (exempt) {
    const filter = andFilter(filterOf(layer), ofCells);
    return [copyLayer(layer, { id, filter, minzoom, metadata })];
  }
  const capZoom = coarseBandAreaMaxZoom(layer, purpose);
  const condition = allOf([ofCells, dominanceFilter(purpose, minzoom, capZoom)]);
  const filter = andFilter(filterOf(layer), condition);
  const isCapped = capZoom !== undefined && capZoom > minzoom;
  // Once the last finer cells have taken over, nothing of a capped layer is left to look for.
  const maxzoom = isCapped ? purposeMinZoom('6') : undefined;
  return [copyLayer(layer, { id, filter, minzoom, metadata, ...(maxzoom && { maxzoom }) })];
}

/** Draws the same with one plain layer for each purpose that may take over. */
export function legacyPurposeBandLayers(
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
): FeatureLayer[] {
  if (isDominanceExempt(layer)) return purposeBandLayers(layer, purpose, true);
  const minzoom = bandLayerMinZoom(layer, purpose);
  const capZoom = coarseBandAreaMaxZoom(layer, purpose);
  const id = `${layer.id}-band${purpose}`;
  const only = (condition: ExpressionSpecification) =>
    andFilter(filterOf(layer), allOf([cellPurposeFilter(purpose), condition]));
  return [
    copyLayer(layer, {
      id,
      filter: only(UNDOMINATED_FILTER),
      minzoom,
      metadata: ofPurpose(layer, purpose),
      ...(capZoom !== undefined && capZoom > minzoom && { maxzoom: capZoom }),
    }),
    ...finerPurposes(purpose)
      .filter((finer) => purposeMinZoom(finer) > minzoom)
      .map((finer) =>
        copyLayer(layer, {
          id: `${id}-domBy${finer}`,
          filter: only(dominatedByFilter(finer)),
          minzoom,
          maxzoom: purposeMinZoom(finer),
          metadata: ofPurpose(layer, purpose, finer),
        }),
      ),
  ];
}

/**
 * One label layer for the cells of all purposes, so that their labels make room for each other. An aid
 * that two cells hold is written once.
 */
export function collapsedLabelLayer(label: FeatureLayer): FeatureLayer {
  const isAid = isDominanceExempt(label);
  const terms = NAVIGATIONAL_PURPOSES.map((purpose) => {
    const opensAt = isAid ? purposeMinZoom(purpose) : PURPOSE_MINZOOM[purpose];
    const minZoom = Math.max(label.minzoom ?? 0, opensAt);
    const isShown = allOf([...fromZoom(opensAt), dominanceFilter(purpose, minZoom)]);
    if (!isAid) return allOf([cellPurposeFilter(purpose), isShown]);
    const isTold = allOf([...fromZoom(PURPOSE_MINZOOM[purpose]), IS_STILL_TOLD]);
    return allOf([cellPurposeFilter(purpose), ['case', SAYS_HOW_LONG_TOLD, isTold, isShown]]);
  });
  return withAnyOf(label, terms);
}

const fromZoom = (zoom: number): ExpressionSpecification[] =>
  zoom > 0 ? [['>=', ['zoom'], zoom]] : [];

/** Shows one purpose of a chart band. Only the finer purposes that the band shows take over. */
export function chartModeFilter(
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
  finer: readonly NavigationalPurpose[],
  lockedBounds: LockedBounds | undefined,
  own: boolean,
): LayerFilter {
  const takenOver = isDominanceExempt(layer) ? [] : finer;
  return chartModeParts(
    layer,
    purpose,
    takenOver,
    own ? lockedBounds : undefined,
  ).reduce<LayerFilter>((filter, part) => andFilter(filter, part), filterOf(layer) ?? ['all']);
}

export function chartModeLabelLayer(
  label: FeatureLayer,
  purposes: readonly NavigationalPurpose[],
  ownPurposes: readonly NavigationalPurpose[],
  lockedBounds: LockedBounds | undefined,
): FeatureLayer {
  const terms = purposes.map((purpose, index) => {
    const bounds = ownPurposes.includes(purpose) ? lockedBounds : undefined;
    return allOf(chartModeParts(label, purpose, purposes.slice(index + 1), bounds));
  });
  return withAnyOf(label, terms);
}

function chartModeParts(
  layer: FeatureLayer,
  purpose: NavigationalPurpose,
  takenOver: readonly NavigationalPurpose[],
  bounds: LockedBounds | undefined,
): ExpressionSpecification[] {
  return [
    cellPurposeFilter(purpose),
    ...takenOver.map((by): ExpressionSpecification => ['!', dominatedByFilter(by)]),
    ...(bounds ? withinParts(layer, bounds) : []),
  ];
}

/**
 * The renderer can tell whether a point lies in the box, but takes every area for being outside and
 * a line that leaves the box as well. The canvas greys out what they draw beyond it.
 */
function withinParts(layer: FeatureLayer, bounds: LockedBounds): ExpressionSpecification[] {
  if (layer.type === 'fill' || layer.type === 'line') return [];
  const isPoint: ExpressionSpecification = [
    'in',
    ['geometry-type'],
    ['literal', ['Point', 'MultiPoint']],
  ];
  return [['any', ['!', isPoint], withinBoundsFilter(bounds)]];
}

function withAnyOf(label: FeatureLayer, terms: readonly ExpressionSpecification[]): FeatureLayer {
  const { id, minzoom } = label;
  const filter = andFilter(filterOf(label), ['any', ...terms]);
  return copyLayer(label, { id, filter, ...(minzoom !== undefined && { minzoom }) });
}
