import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { HeightUnits } from '../aids/light-notation.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { copyLayer, type FeatureLayer, filterOf, metadataOf } from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import {
  DEFAULT_LABEL_PRIORITY,
  HOIST_INSERT_PRIORITY,
  LAND_NAME_HOIST_ZOOM,
  labelBandPolicy,
  labelPriorityFor,
  SEA_NAME_HOIST_RANK,
} from '../layers/label-priorities.ts';
import { buildDredgedDepthLayer, buildFoulDepthLayers } from '../layers/labels.ts';
import { seaAreaRankExpression } from '../layers/name-ranks.ts';
import { buildBridgeNoteLayers, buildDredgeNoteLayers } from '../layers/notes.ts';
import { buildPlaceNameLayers } from '../layers/place-names.ts';
import { cellLabelLayers } from './cell-labels.ts';
import type { PurposeFan } from './purpose-fans.ts';
import { andFilter } from './purpose-filters.ts';

export interface ClassLabel {
  objectClass: string;
  label: FeatureLayer;
}

interface LabelContext {
  table: ColourTableName;
  region: string;
  depthUnits: HeightUnits;
  /** Place names stand in for the names of large areas. */
  placeNames: boolean;
}

/** Room around the names of large seas, so that few stand on the chart at once. */
const SEA_NAME_HOIST_PADDING = zoomRamp([5, 24], [9, 20], [13, 16], [16, 14]);

/** Every label of the chart. Later layers are placed first. */
export function assembleLabels(
  entries: readonly ClassLabel[],
  fan: PurposeFan,
  { table, region, depthUnits, placeNames }: LabelContext,
): FeatureLayer[] {
  const names = placeNames ? buildPlaceNameLayers(region, table) : [];
  const labels = fan.isChart
    ? chartLabels(entries, fan, placeNames)
    : continuousLabels(entries, fan, placeNames, table);
  const notes = [
    ...fan.labelsOf(buildDredgedDepthLayer(region, table, depthUnits)),
    ...buildFoulDepthLayers(region, table, depthUnits).flatMap(fan.labelsOf),
    ...buildDredgeNoteLayers(region, table, depthUnits),
    ...buildBridgeNoteLayers(region, table, depthUnits),
  ];
  return notes.reduce<FeatureLayer[]>(
    (list, note) => insertByLabelPriority(list, [note], metadataOf(note)['zavo:labelPriority']!),
    [...names, ...labels],
  );
}

function chartLabels(
  entries: readonly ClassLabel[],
  fan: PurposeFan,
  placeNames: boolean,
): FeatureLayer[] {
  return sortLabelsByPriority(entries)
    .filter(({ objectClass }) => !placeNames || !isOrientationName(objectClass))
    .flatMap(({ label }) => fan.labelsOf(label));
}

function continuousLabels(
  entries: readonly ClassLabel[],
  fan: PurposeFan,
  placeNames: boolean,
  table: ColourTableName,
): FeatureLayer[] {
  const areaNames = placeNames
    ? []
    : entries
        .filter(({ objectClass }) => isOrientationName(objectClass))
        .map(({ objectClass, label }) =>
          splitAreaNames(objectClass, cellLabelLayers(label, fan.bandFan, objectClass, table)),
        );
  const others = sortLabelsByPriority(entries).filter(
    ({ objectClass }) => !isOrientationName(objectClass),
  );
  const firstBelow = others.findIndex(
    ({ objectClass }) => labelPriorityFor(objectClass) < HOIST_INSERT_PRIORITY,
  );
  const hoistAt = firstBelow < 0 ? others.length : firstBelow;
  const layersOf = (labels: readonly ClassLabel[]) =>
    labels.flatMap(({ label }) => fan.labelsOf(label));
  return [
    ...areaNames.flatMap(({ watermarks }) => watermarks),
    ...layersOf(others.slice(0, hoistAt)),
    ...areaNames.flatMap(({ hoisted }) => hoisted),
    ...layersOf(others.slice(hoistAt)),
  ];
}

/** Names of large areas, which orient the reader whatever cell they come from. */
function isOrientationName(objectClass: string): boolean {
  return labelBandPolicy(objectClass) === 'orientation-cross-band';
}

interface SplitNames {
  /** Placed before most other labels. */
  hoisted: FeatureLayer[];
  /** Placed where room is left. */
  watermarks: FeatureLayer[];
}

function splitAreaNames(objectClass: string, names: readonly FeatureLayer[]): SplitNames {
  if (objectClass === 'LNDARE') {
    return hoistAndWatermark(
      names,
      { minzoom: LAND_NAME_HOIST_ZOOM },
      { maxzoom: LAND_NAME_HOIST_ZOOM },
    );
  }
  if (objectClass === 'SEAARE') {
    const rank = seaAreaRankExpression();
    return hoistAndWatermark(
      names,
      { filter: ['<=', rank, SEA_NAME_HOIST_RANK] },
      { filter: ['>', rank, SEA_NAME_HOIST_RANK] },
      { 'text-padding': SEA_NAME_HOIST_PADDING },
    );
  }
  return { hoisted: [], watermarks: [...names] };
}

interface Cut {
  filter?: ExpressionSpecification;
  minzoom?: number;
  maxzoom?: number;
}

/** Takes names apart into those that matter here and the faint ones in the background. */
export function hoistAndWatermark(
  names: readonly FeatureLayer[],
  hoist: Cut,
  watermark: Cut,
  layoutAdditions: Readonly<Record<string, unknown>> = {},
): SplitNames {
  return {
    hoisted: names.flatMap((name) =>
      cutTo(hoist, `${name.id}-major`, {
        ...name,
        layout: { ...name.layout, ...layoutAdditions },
      } as FeatureLayer),
    ),
    watermarks: names.flatMap((name) => cutTo(watermark, name.id, name)),
  };
}

function cutTo({ filter, ...zooms }: Cut, id: string, name: FeatureLayer): FeatureLayer[] {
  const minzoom = Math.max(name.minzoom ?? 0, zooms.minzoom ?? 0);
  const maxzoom = Math.min(name.maxzoom ?? Infinity, zooms.maxzoom ?? Infinity);
  if (minzoom >= maxzoom) return [];
  return [
    copyLayer(name, {
      id,
      ...(filter && { filter: andFilter(filterOf(name), filter) }),
      minzoom,
      ...(maxzoom < Infinity && { maxzoom }),
    }),
  ];
}

/** Highest number first: what stands later is placed first. */
export function sortLabelsByPriority(entries: readonly ClassLabel[]): ClassLabel[] {
  return entries.toSorted(
    (a, b) => labelPriorityFor(b.objectClass) - labelPriorityFor(a.objectClass),
  );
}

export function insertByLabelPriority(
  labels: readonly FeatureLayer[],
  notes: readonly FeatureLayer[],
  priority: number,
): FeatureLayer[] {
  const firstBelow = labels.findIndex(
    (label) => (metadataOf(label)['zavo:labelPriority'] ?? DEFAULT_LABEL_PRIORITY) < priority,
  );
  return labels.toSpliced(firstBelow < 0 ? labels.length : firstBelow, 0, ...notes);
}
