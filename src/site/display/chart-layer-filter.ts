import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { metadataOf, objectClassOf } from '../../portrayal/language/feature-layer.ts';
import { COMPLEXITY_LEVELS, type ComplexityLevel } from '../preferences/chart-detail.ts';

/** Keeps the layers that a user wants to see; equal keys keep the same ones. */
export interface ChartLayerFilter {
  key: string;
  include(layer: LayerSpecification): boolean;
}

/** Hazards, depths, the shoreline and fixed structures: no choice of the user hides them. */
const ALWAYS_KEPT_CLASSES = new Set([
  ...['WRECKS', 'UWTROC', 'OBSTRN', 'WATTUR', 'RAPIDS', 'FSHFAC', 'OILBAR', 'NEWOBJ'],
  ...['DEPARE', 'DRGARE', 'DEPCNT', 'SOUNDG', 'UNSARE', 'SWPARE', 'SNDWAV'],
  ...['LNDARE', 'COALNE', 'SLCONS', 'DYKCON', 'CAUSWY', 'BRIDGE', 'CBLOHD', 'PIPOHD'],
  ...['CRANES', 'PYLONS', 'PILPNT', 'PILBOP', 'OFSPLF', 'HULKES', 'MORFAC', 'PONTON'],
  ...['FLODOC', 'DRYDOC', 'GATCON', 'DAMCON', 'LOGPON', 'MARCUL', 'WEDKLP'],
]);

/** The highest level at which a class is still hidden. */
const HIDDEN_UP_TO: Readonly<Record<string, ComplexityLevel>> = {
  CTNARE: 'advanced',
  PIPSOL: 'advanced',
  PIPARE: 'advanced',
  CBLSUB: 'advanced',
  CBLARE: 'advanced',
  ACHARE: 'medium',
  ACHBRT: 'medium',
  DMPGRD: 'medium',
};

const CATEGORIES_HIDDEN_AT_SIMPLE = ['Regulated Areas', 'Infrastructure'];
/** The names of minor features and the notes of the seabed. */
const MINOR_LABEL_PRIORITIES = [400, 500];

/** What the user wants to see of the chart now. */
export function chartLayerFilter(
  level: ComplexityLevel,
  thinsLabels: boolean,
  isHorizon: boolean,
): ChartLayerFilter {
  return {
    key: `complexity:${level}${thinsLabels ? ':night' : ''}${isHorizon ? ':horizon' : ''}`,
    include: (layer) =>
      !isHiddenAt(level, layer) &&
      !(thinsLabels && isMinorLabel(layer)) &&
      !(isHorizon && isLabelOverWater(layer)),
  };
}

function isHiddenAt(level: ComplexityLevel, layer: LayerSpecification): boolean {
  const objectClass = choosableClassOf(layer);
  if (level === 'everything' || !objectClass) return false;
  if (level === 'simple' && isMinorLabel(layer)) return true;
  const category = metadataOf(layer)['s52:category'] ?? '';
  const upTo =
    HIDDEN_UP_TO[objectClass] ?? (CATEGORIES_HIDDEN_AT_SIMPLE.includes(category) ? 'simple' : null);
  return upTo !== null && COMPLEXITY_LEVELS.indexOf(level) <= COMPLEXITY_LEVELS.indexOf(upTo);
}

const isMinorLabel = (layer: LayerSpecification): boolean =>
  choosableClassOf(layer) !== null &&
  MINOR_LABEL_PRIORITIES.includes(metadataOf(layer)['zavo:labelPriority'] ?? 0);

/** Seen from the deck, words would lie over one another; depths stay. */
function isLabelOverWater(layer: LayerSpecification): boolean {
  const metadata = metadataOf(layer);
  const isLabel = metadata['zavo:part'] === 'label' || metadata['zavo:labelPriority'] !== undefined;
  return isLabel && objectClassOf(layer) !== 'SOUNDG';
}

/** Null for what is no chart object, such as the land below, and for what is always drawn. */
function choosableClassOf(layer: LayerSpecification): string | null {
  const objectClass = metadataOf(layer)['s52:objectClass']?.toUpperCase();
  return objectClass && !ALWAYS_KEPT_CLASSES.has(objectClass) ? objectClass : null;
}
