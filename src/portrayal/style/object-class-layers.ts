import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { OBJECT_CLASSES, type ObjectClassEntry } from '../catalogue/object-classes.ts';
import { DEFAULT_REGION } from '../catalogue/tile-sets.ts';
import { extinguishedCondition } from '../expressions/light-notation-expression.ts';
import { attributeNumber, listHasAnyCondition } from '../language/attributes.ts';
import {
  type FeatureLayer,
  featureLayer,
  filterOf,
  type LayerFilter,
} from '../language/feature-layer.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { EXTINGUISHED_LIGHT_OPACITY, sectoredLightTest } from '../layers/light-symbols.ts';
import { type ClassLayerOptions, type ClassLayerStyle, resolveLayerStyle } from './class-paint.ts';
import { edgeFilter } from './class-sets.ts';
import { symbolImageFor } from './class-symbols.ts';
import { companionLayers } from './companion-layers.ts';
import { allOf, andFilter } from './purpose-filters.ts';
import { scaminFilter } from './scamin.ts';

/** Areas of which only the edge is drawn. */
const POLYGON_EDGE_LINE_CLASSES: ReadonlySet<string> = new Set([
  'CTNARE',
  'RESARE',
  'resare',
  'MIPARE',
  'TESARE',
  'MAGVAR',
  'PRDARE',
  'TUNNEL',
  'ADMARE',
  'COSARE',
  'CONZNE',
  'EXEZNE',
  'TSEZNE',
  'DWRTPT',
  'TWRTPT',
]);

/** Classes whose features are held back one by one, each by its own SCAMIN. */
const SCAMIN_FILTERED_CLASSES: ReadonlySet<string> = new Set([
  'OFSPLF',
  'PIPSOL',
  'PIPARE',
  'CBLSUB',
  'CBLARE',
]);

/** Aids and dangers: they are drawn over whatever lies there, and larger. */
const OVERLAP_VIEWING_GROUPS: ReadonlySet<number> = new Set([24020, 27010, 27070, 27080]);
const DANGER_VIEWING_GROUP = 24020;

/** Pixels of the picture by which a symbol stands beside the aid that it belongs to. */
const ICON_OFFSETS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  FOGSIG: [-22, 18],
  RTPBCN: [22, 18],
  RETRFL: [-18, 0],
  TOPMAR: [0, -24],
  DAYMAR: [0, -20],
  LIGHTS: [14, 14],
};

const ICON_OPACITIES: Readonly<Record<string, () => ExpressionSpecification>> = {
  LIGHTS: () => ['case', extinguishedCondition(), EXTINGUISHED_LIGHT_OPACITY, 1],
  // Where a mark's symbol is its topmark, the topmark is unseen, but still tells a popup about it.
  TOPMAR: () => ['case', ['==', ['get', '_topmark_in_symbol'], true], 0, 1],
};

const OVERLAP_ICON_SIZE = zoomRamp([6, 0.4], [10, 0.46], [12, 0.63], [14, 0.85], [18, 1.4]);
const LIGHT_ICON_SIZE = zoomRamp([6, 0.3], [12, 0.42], [14, 0.6], [18, 1]);
/** Harbours have dozens, which mustn't hide channels and marks. */
const POST_ICON_SIZE = zoomRamp([10, 0.2], [12, 0.35], [14, 0.6], [18, 1]);
const DANGER_ICON_SIZE = zoomRamp(
  [10, 0.16],
  [11, 0.22],
  [12, 0.3],
  [13, 0.5],
  [14, 0.9],
  [16, 1.2],
  [18, 1.5],
);

/** Every layer that draws the features of one class, the lowest first; labels stand elsewhere. */
export function buildObjectClassLayers(
  objectClass: string,
  table: ColourTableName,
  source: string = DEFAULT_REGION,
  options: ClassLayerOptions = {},
): FeatureLayer[] {
  const entry = OBJECT_CLASSES.get(objectClass);
  const style = resolveLayerStyle(objectClass, table, options);
  if (!entry || !style) return [];
  const primary = primaryLayer(entry, style, source);
  if (objectClass === 'LNDMRK') return landmarkLayers(primary);
  return [
    primary,
    ...companionLayers({
      objectClass,
      primaryType: primary.type,
      isDanger: primary.type === 'symbol' && entry.viewingGroup === DANGER_VIEWING_GROUP,
      table,
      source,
      safetyContour: options.safetyContour,
    }),
  ];
}

function primaryLayer(
  entry: ObjectClassEntry,
  { type, paint, layout, minzoom }: ClassLayerStyle,
  source: string,
): FeatureLayer {
  const { objectClass, displayCategory, category } = entry;
  const opacity = ICON_OPACITIES[objectClass];
  return featureLayer({
    id: `s52-${objectClass}-${type}`,
    type,
    source,
    'source-layer': objectClass,
    filter: primaryFilter(objectClass, type),
    ...(minzoom !== undefined && { minzoom }),
    ...(layout && { layout: symbolLayout(entry, layout) }),
    paint: opacity ? { 'icon-opacity': opacity() } : paint,
    metadata: {
      'zavo:part': 'main',
      's52:objectClass': objectClass,
      's52:displayCategory': displayCategory,
      's52:category': category,
    },
  });
}

function primaryFilter(objectClass: string, type: FeatureLayer['type']): LayerFilter {
  const strokesPolygons = type === 'line' && POLYGON_EDGE_LINE_CLASSES.has(objectClass);
  const conditions = [strokesPolygons ? edgeFilter(objectClass) : GEOMETRY_FILTERS[type]];
  if (SCAMIN_FILTERED_CLASSES.has(objectClass)) conditions.push(scaminFilter());
  if (objectClass === 'LIGHTS') conditions.push(['!', sectoredLightTest()]);
  return allOf(conditions);
}

function symbolLayout(
  { objectClass, viewingGroup = 0 }: ObjectClassEntry,
  layout: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  const isOverlapping = OVERLAP_VIEWING_GROUPS.has(viewingGroup);
  const offset = ICON_OFFSETS[objectClass];
  return {
    'icon-image': layout['icon-image'],
    'icon-allow-overlap': true,
    'icon-ignore-placement': false,
    'icon-optional': !isOverlapping,
    ...(offset && { 'icon-offset': offset }),
    'icon-size': isOverlapping ? OVERLAP_ICON_SIZE : smallerFromAfar(layout['icon-size']),
    ...(viewingGroup === DANGER_VIEWING_GROUP && {
      'icon-size': DANGER_ICON_SIZE,
      'icon-optional': false,
      'icon-padding': 2,
      'symbol-sort-key': dangerSortKey(),
    }),
    ...(objectClass === 'PILPNT' && { 'icon-size': POST_ICON_SIZE }),
    // Their names stand in the margins of their pictures; rooms keep other words off.
    ...(/^(LNDMRK|PILPNT|MORFAC)$/.test(objectClass) && { 'icon-ignore-placement': true }),
    ...(objectClass === 'LIGHTS' && {
      'icon-ignore-placement': true,
      'icon-size': LIGHT_ICON_SIZE,
    }),
  };
}

/** From afar many stand close together. */
const smallerFromAfar = (size: unknown) =>
  typeof size === 'number' ? zoomRamp([8, size * 0.35], [10, size * 0.7], [12, size]) : size;

/** Dangers that show above the water come first, then covered ones, then those that come and go. */
function dangerSortKey(): ExpressionSpecification {
  return ['match', attributeNumber('WATLEV', 0), [1, 2], 0, 5, 2, 4, 3, 1];
}

/** The FUNCTN of a tower that carries a light. */
const LIGHT_SUPPORT = '33';

function landmarkLayers(landmarks: FeatureLayer): FeatureLayer[] {
  const isWindPowered = listHasAnyCondition('CATLMK', ['18', '19']);
  const isTower = listHasAnyCondition('CATLMK', ['17']);
  const named = (kind: string) => ({ ...landmarks, id: `s52-LNDMRK-${kind}-symbol` });
  const ownSymbol = symbolImageFor('LNDMRK');
  const towers = {
    ...named('lighthouse'),
    layout: {
      ...landmarks.layout,
      'icon-image': [
        'case',
        listHasAnyCondition('FUNCTN', [LIGHT_SUPPORT]),
        'LIGHTHOUSE01',
        ownSymbol,
      ],
    },
  } as FeatureLayer;
  return [
    restrict(named('wind'), '', isWindPowered),
    restrict(towers, '', ['all', isTower, ['!', isWindPowered]]),
    // The tiles hold landmarks back until they are worth their room, and their names with them.
    restrict(named('other'), '', ['!', listHasAnyCondition('CATLMK', ['17', '18', '19'])]),
  ];
}

function restrict(
  layer: FeatureLayer,
  suffix: string,
  condition: ExpressionSpecification,
  minzoom?: number,
): FeatureLayer {
  const filter = andFilter(filterOf(layer), condition);
  return { ...layer, id: layer.id + suffix, filter, ...(minzoom !== undefined && { minzoom }) };
}
