import type {
  LayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { BASE_TILE_SET, LAND_TILE_SET } from '../catalogue/tile-sets.ts';
import { metadataOf } from '../language/feature-layer.ts';
import { MARK_PRIORITY } from '../layers/label-priorities.ts';
import type { SymbolScales } from './chart-style.ts';

/** What the user sizes together. */
export type SymbolScaleGroup = keyof SymbolScales;

export const SYMBOL_SCALE_GROUPS: readonly SymbolScaleGroup[] = [
  'landLabels',
  'waterLabels',
  'depthNumbers',
  'chartIcons',
];

const DEPTH_NUMBER_CLASSES = ['SOUNDG', 'DEPCNT', 'UWTROC', 'OBSTRN', 'WRECKS', 'DRGARE'];
const LAND_LABEL_CLASSES = [
  'BUAARE',
  'LNDARE',
  'LNDRGN',
  'AIRARE',
  'PRDARE',
  'LNDMRK',
  'BUISGL',
  'SLCONS',
  'HRBFAC',
  'BRIDGE',
];
const WATER_LABEL_CLASSES = [
  'SEAARE',
  'DRGNOTE',
  'SBDARE',
  'WEDKLP',
  'ACHARE',
  'LAKARE',
  'RIVERS',
  'CANALS',
  'CBLOHD',
  'cblohd',
  'PIPOHD',
];
const CHART_ICON_CLASSES = [
  'LIGHTS',
  'FOGSIG',
  'BOYCAR',
  'BOYINB',
  'BOYISD',
  'BOYLAT',
  'BOYSAW',
  'BOYSPP',
  'BCNCAR',
  'BCNISD',
  'BCNLAT',
  'BCNSAW',
  'BCNSPP',
  'MORFAC',
  'PILPNT',
];

const LAND_LABEL_SOURCE_LAYERS = [
  `${LAND_TILE_SET}/land_town`,
  `${LAND_TILE_SET}/land_summit`,
  `${LAND_TILE_SET}/land_poi`,
  `${BASE_TILE_SET}/state_label`,
];
const WATER_LABEL_SOURCE_LAYERS = [
  `${BASE_TILE_SET}/inland_water_label`,
  `${BASE_TILE_SET}/inland_water_label_detail`,
];

/** The groups by object class, or by source and source layer for the world and the land. */
const LABEL_GROUPS: ReadonlyMap<string, SymbolScaleGroup> = new Map([
  ...grouped('depthNumbers', DEPTH_NUMBER_CLASSES),
  ...grouped('landLabels', [...LAND_LABEL_CLASSES, ...LAND_LABEL_SOURCE_LAYERS]),
  ...grouped('waterLabels', [...WATER_LABEL_CLASSES, ...WATER_LABEL_SOURCE_LAYERS]),
  ...grouped('chartIcons', CHART_ICON_CLASSES),
]);

function grouped(group: SymbolScaleGroup, members: readonly string[]) {
  return members.map((member) => [member, group] as const);
}

const BASEMAP_SOURCE_IDS: ReadonlySet<string> = new Set([LAND_TILE_SET, BASE_TILE_SET]);

interface LayerFacts {
  source?: string;
  sourceLayer?: string;
  /** The object class; layers of the world and the land have none. */
  objectClass?: string;
  labelPriority?: number;
}

export function readLayerMetadata(layer: LayerSpecification): LayerFacts {
  const { 's52:objectClass': named, 'zavo:labelPriority': labelPriority } = metadataOf(layer);
  if (layer.type === 'background') return { objectClass: named?.toUpperCase(), labelPriority };
  const { source, 'source-layer': sourceLayer } = layer;
  const objectClass = BASEMAP_SOURCE_IDS.has(source)
    ? undefined
    : (named ?? sourceLayer)?.toUpperCase();
  return { source, sourceLayer, objectClass, labelPriority };
}

export function labelGroupOf(layer: LayerSpecification): SymbolScaleGroup | null {
  const { objectClass, source, sourceLayer } = readLayerMetadata(layer);
  return LABEL_GROUPS.get(objectClass ?? `${source}/${sourceLayer}`) ?? null;
}

export function iconGroupOf(layer: LayerSpecification): SymbolScaleGroup | null {
  return readLayerMetadata(layer).objectClass === undefined ? null : 'chartIcons';
}

export function hasText(layer: LayerSpecification): layer is SymbolLayerSpecification {
  return layer.type === 'symbol' && layer.layout?.['text-field'] !== undefined;
}

export function isSoundingsLabel(layer: LayerSpecification): boolean {
  return hasText(layer) && readLayerMetadata(layer).objectClass === 'SOUNDG';
}

/** The priority of lights, dangers and overhead clearances, which never give way. */
export const TOP_LABEL_PRIORITY = 100;

/** The words of lights, marks and bridges: under the soundings, the marks' own pictures would block them. */
export function isPlacedBeforeMarks(layer: LayerSpecification): boolean {
  const { objectClass, labelPriority = MARK_PRIORITY } = readLayerMetadata(layer);
  return labelPriority < MARK_PRIORITY || objectClass === 'BRGNOTE';
}

/** Names that lie far from the soundings. */
const ZOOM_SPLIT_EXEMPT_CLASSES = ['SEAARE', 'LNDARE', 'LNDRGN'];

/** The label stays above the soundings when others move under them. */
export function isZoomSplitExempt(layer: LayerSpecification, splitLights: boolean): boolean {
  const { objectClass = '', source = '' } = readLayerMetadata(layer);
  if (splitLights && objectClass === 'LIGHTS') return false;
  return (
    isPlacedBeforeMarks(layer) ||
    BASEMAP_SOURCE_IDS.has(source) ||
    ZOOM_SPLIT_EXEMPT_CLASSES.includes(objectClass)
  );
}
