import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import {
  copyLayer,
  type FeatureLayer,
  filterOf,
  type LayerFilter,
} from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { fadesNames } from '../layers/label-colours.ts';
import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
  purposeMinZoom,
} from './navigational-purposes.ts';
import {
  andFilter,
  anyPurposeDominanceFilter,
  cellPurposeFilter,
  dominatedByFilter,
  UNDOMINATED_FILTER,
} from './purpose-filters.ts';
import { ofPurpose } from './purpose-layers.ts';

type OpacityStop = readonly [zoom: number, opacity: number];

/** Names of areas fade with the zoom; those of coarse cells are fainter. */
const CELL_LABEL_OPACITY_RAMPS: Readonly<Record<NavigationalPurpose, readonly OpacityStop[]>> = {
  1: [
    [3, 0.5],
    [5, 0.42],
    [16, 0.34],
  ],
  2: [
    [5, 0.52],
    [7, 0.44],
    [16, 0.34],
  ],
  3: [
    [7, 0.55],
    [9, 0.46],
    [16, 0.36],
  ],
  4: [
    [9, 0.58],
    [11, 0.5],
    [16, 0.42],
  ],
  5: [
    [11, 0.62],
    [13, 0.52],
    [18, 0.44],
  ],
  6: [
    [13, 0.75],
    [16, 0.6],
    [22, 0.5],
  ],
};

/** Names on land stand out more from zoom 11 on. */
const CELL_LABEL_LAND_MULTIPLIERS: Readonly<Record<string, number>> = {
  LNDARE: 1.45,
  LNDRGN: 1.4,
  BUAARE: 1.25,
};
const LAND_MULTIPLIER_FROM_ZOOM = 11;
const MAX_OPACITY = 0.92;
/** On shoal water, fainter letters can't be read in the sun. */
const MIN_OPACITY = 0.65;

/** The label layers of a class of large named areas, one or more for each purpose. */
export function cellLabelLayers(
  label: FeatureLayer,
  bandFan: string,
  objectClass: string,
  table: ColourTableName,
): FeatureLayer[] {
  return NAVIGATIONAL_PURPOSES.flatMap((purpose) => {
    const opensAt = PURPOSE_MINZOOM[purpose];
    const minzoom = Math.max(label.minzoom ?? opensAt, opensAt);
    const ofCells = andFilter(filterOf(label), cellPurposeFilter(purpose));
    const faded = { ...label, paint: { ...label.paint } } as FeatureLayer;
    if (faded.type === 'symbol' && fadesNames(table)) {
      faded.paint = { ...faded.paint, 'text-opacity': opacityRamp(purpose, objectClass) };
    }
    const id = `${label.id}-cell${purpose}`;
    const copy = (suffix: string, filter: LayerFilter, maxzoom = label.maxzoom) =>
      copyLayer(faded, {
        id: id + suffix,
        filter,
        minzoom,
        metadata: { ...ofPurpose(label, purpose), 'zavo:labelOf': label.id },
        ...(maxzoom !== undefined && { maxzoom }),
      });
    if (bandFan === 'collapsed') {
      return [copy('-notdom', andFilter(ofCells, anyPurposeDominanceFilter(minzoom)))];
    }
    return [
      copy('-notdom', andFilter(ofCells, UNDOMINATED_FILTER)),
      ...NAVIGATIONAL_PURPOSES.filter((other) => purposeMinZoom(other) > minzoom).map((other) =>
        copy(`-domBy${other}`, andFilter(ofCells, dominatedByFilter(other)), purposeMinZoom(other)),
      ),
    ];
  });
}

function opacityRamp(purpose: NavigationalPurpose, objectClass: string): ExpressionSpecification {
  const onLand = CELL_LABEL_LAND_MULTIPLIERS[objectClass] ?? 1;
  const stops = CELL_LABEL_OPACITY_RAMPS[purpose].map(([zoom, opacity]) => {
    const scaled = opacity * (zoom >= LAND_MULTIPLIER_FROM_ZOOM ? onLand : 1);
    const shown = Math.min(Math.max(scaled, MIN_OPACITY), MAX_OPACITY);
    return [zoom, Math.round(shown * 100) / 100] as const;
  });
  return zoomRamp(...stops);
}
