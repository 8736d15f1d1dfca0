import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { DEFAULT_SAFETY_CONTOUR_M } from '../expressions/depth-area-fill.ts';
import { attributeNumber } from '../language/attributes.ts';
import {
  type FeatureLayer,
  featureLayer,
  type StyleLayerMetadata,
} from '../language/feature-layer.ts';
import { featureNameExpression } from '../language/feature-name.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { classColour } from './class-paint.ts';
import { edgeFilter } from './class-sets.ts';
import { areaCompanions, type Companion, GEOMETRY_COMPANIONS } from './companions.ts';

export interface CompanionContext {
  objectClass: string;
  /** The type of the class's main layer. */
  primaryType: FeatureLayer['type'];
  isDanger: boolean;
  table: ColourTableName;
  source: string;
  /** Metres. */
  safetyContour?: number;
}

/** What a class draws beside its main layer: edges, and the features of other geometries. */
export function companionLayers(context: CompanionContext): FeatureLayer[] {
  const { objectClass, primaryType, isDanger } = context;
  const build = (companion: Companion) => companionLayer(companion, context);
  return [
    ...(isDanger ? [dangerRing(context)] : []),
    ...(primaryType === 'fill' ? areaCompanions(objectClass).map(build) : []),
    ...(objectClass === 'ACHARE' ? [anchorIcon(context)] : []),
    ...(GEOMETRY_COMPANIONS[objectClass] ?? []).map(build),
  ];
}

function companionLayer(companion: Companion, { objectClass, table, source }: CompanionContext) {
  const { suffix, type, features, role, paint, layout, lineStyle, untilZoom } = companion;
  const resolved = Object.entries(paint).map(([property, value]) => [
    property,
    property.endsWith('-color') && typeof value === 'string'
      ? classColour(objectClass, property, value, table)
      : value,
  ]);
  const isEdge = type === 'line' && features === 'fill';
  const drawn = isEdge ? edgeFilter(objectClass) : GEOMETRY_FILTERS[features];
  return featureLayer({
    id: `s52-${objectClass}-${suffix}`,
    type,
    source,
    'source-layer': objectClass,
    filter: untilZoom === undefined ? drawn : ['all', drawn, ['<', ['zoom'], untilZoom]],
    ...(layout && { layout: { ...layout } }),
    paint: Object.fromEntries(resolved),
    metadata: {
      's52:objectClass': objectClass,
      's52:role': role,
      ...(lineStyle && { 's52:lineStyle': lineStyle }),
    } satisfies StyleLayerMetadata,
  });
}

/** Rings dangers shoaler than the safety contour. */
function dangerRing({ objectClass, source, safetyContour }: CompanionContext): FeatureLayer {
  return featureLayer({
    id: `s52-${objectClass}-danger-ring`,
    type: 'symbol',
    source,
    'source-layer': objectClass,
    minzoom: 13,
    filter: [
      'all',
      GEOMETRY_FILTERS.symbol,
      [
        'any',
        ['<', attributeNumber('VALSOU', 999), safetyContour ?? DEFAULT_SAFETY_CONTOUR_M],
        ['==', attributeNumber('WATLEV', 0), 4],
      ],
    ],
    layout: {
      'icon-image': 'DNGCIR01',
      'icon-size': zoomRamp([12.99, 0], [13, 0.55], [14, 0.85], [16, 1.15], [18, 1.45]),
      'icon-allow-overlap': true,
      'icon-ignore-placement': true,
      'icon-optional': true,
    },
    paint: {},
    metadata: { 's52:objectClass': objectClass, 's52:role': 'isolated-danger-ring' },
  });
}

function anchorIcon({ objectClass, source, table }: CompanionContext): FeatureLayer {
  return featureLayer({
    id: `s52-${objectClass}-anchor-icon`,
    type: 'symbol',
    source,
    'source-layer': objectClass,
    filter: GEOMETRY_FILTERS.fill,
    layout: {
      'symbol-placement': 'point',
      'icon-image': 'ACHARE02',
      'icon-size': zoomRamp([10, 0.7], [14, 1.15], [17, 1.5]),
      'icon-allow-overlap': true,
      'icon-ignore-placement': false,
      'text-field': ['case', ['has', 'OBJNAM'], featureNameExpression(), ''],
      'text-font': ['Open Sans Italic'],
      'text-size': zoomRamp([11, 9], [16, 11]),
      'text-anchor': 'top',
      'text-offset': [0, 1.4],
      'text-optional': true,
      'text-allow-overlap': false,
    },
    paint: {
      'text-color': resolveColourToken('CHMGD', table),
      'text-halo-color': resolveColourToken('CHWHT', table),
      'text-halo-width': 1,
    },
    metadata: { 's52:objectClass': objectClass, 's52:role': 'centroid-icon' },
  });
}
