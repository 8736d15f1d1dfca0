import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { drawOrderClasses } from '../catalogue/draw-order.ts';
import { DEFAULT_REGION } from '../catalogue/tile-sets.ts';
import {
  type FeatureLayer,
  featureLayer,
  metadataOf,
  objectClassOf,
} from '../language/feature-layer.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { MARK_PRIORITY } from '../layers/label-priorities.ts';
import { buildLabelLayer } from '../layers/labels.ts';
import { buildLampLayers, buildSectorLightLayers } from '../layers/light-symbols.ts';
import { buildDangerRooms, buildMarkRooms, buildStructureRooms } from '../layers/mark-rooms.ts';
import { buildOverscaleLayer } from '../layers/overscale.ts';
import {
  buildInlandWaterLayers,
  buildLandLayers,
  buildWorldBaseLayers,
} from '../layers/world-land.ts';
import { isChartBand } from './chart-bands.ts';
import type { ChartStyleOptions } from './chart-style.ts';
import { assembleLabels, type ClassLabel, insertByLabelPriority } from './label-list.ts';
import { stackLandAndWater } from './land-water-order.ts';
import { orderLayersByType, raiseLayers } from './layer-order.ts';
import { buildObjectClassLayers } from './object-class-layers.ts';
import { chartFan, continuousFan, type PurposeFan } from './purpose-fans.ts';
import { clampSymbolScale } from './symbol-scale-limits.ts';

/** Classes that describe the chart itself get no layers. */
const HIDDEN_META_CLASSES: ReadonlySet<string> = new Set([
  'DSID',
  'C_AGGR',
  'C_ASSO',
  'CTRPNT',
  'MAGVAR',
  'M_COVR',
  'M_NPUB',
  'M_NSYS',
  'M_QUAL',
  'M_SREL',
  'M_SDAT',
  'M_VDAT',
  'M_CSCL',
  'TS_FEB',
  'TS_TIS',
  'LOCMAG',
]);

/** Drawn over everything else. */
const RAISED_LAYERS = ['zavobase-country-boundary', 'zerevore-town-port', 'zerevore-city-major'];

/** Every layer of the chart in drawing order, before symbol families and scales. */
export function assembleLayers(
  table: ColourTableName,
  options: ChartStyleOptions,
): LayerSpecification[] {
  const { region = DEFAULT_REGION } = options;
  const { sectors, features, marksAndWords } = chartedLayers(table, options);
  const layers: LayerSpecification[] = [
    {
      id: 'zavo-background',
      type: 'background',
      paint: { 'background-color': resolveColourToken('NODTA', table) },
    },
    ...(options.base ? worldLayers(table, region) : []),
    ...(options.land ? buildLandLayers({ palette: table, relief: options.relief === true }) : []),
    ...(options.base ? buildInlandWaterLayers({ palette: table }) : []),
    // A band of colour over a buoy would give it another one.
    ...sectors,
    ...features,
    ...marksAndWords,
  ];
  const stacked = options.land ? stackLandAndWater(layers, table) : layers;
  return orderLayersByType(raiseLayers(stacked, RAISED_LAYERS));
}

interface ChartedLayers {
  sectors: readonly FeatureLayer[];
  features: readonly FeatureLayer[];
  marksAndWords: readonly FeatureLayer[];
}

/** The layers of the latest charts, by the settings that shape them; the ground doesn't. */
const charted = new Map<string, ChartedLayers>();
const MOST_CHARTED = 2;

function chartedLayers(table: ColourTableName, options: ChartStyleOptions): ChartedLayers {
  const { land, base, relief, ...look } = options;
  const key = JSON.stringify([table, look]);
  const layers = charted.get(key) ?? buildChartedLayers(table, look);
  charted.delete(key);
  charted.set(key, layers);
  const [oldest] = charted.keys();
  if (charted.size > MOST_CHARTED && oldest !== undefined) charted.delete(oldest);
  return layers;
}

function buildChartedLayers(
  table: ColourTableName,
  options: Omit<ChartStyleOptions, 'land' | 'base' | 'relief'>,
): ChartedLayers {
  const { region = DEFAULT_REGION, depthUnits = 'meters', chartMode, safetyContour } = options;
  const symbolScale = clampSymbolScale(options.symbolScales?.chartIcons) / 100;
  const fan =
    chartMode && isChartBand(chartMode.band)
      ? chartFan({ ...chartMode, bandFan: options.bandFan })
      : continuousFan(options.bandFan);
  const classes = drawOrderClasses().filter((name) => !HIDDEN_META_CLASSES.has(name));
  const labels = classes.flatMap((objectClass): ClassLabel[] => {
    const { twoShadeSoundings, soundingFontWeight } = options;
    const look = { safetyContour, twoShadeSoundings, soundingFontWeight, symbolScale };
    const label = buildLabelLayer(objectClass, table, region, depthUnits, look);
    return label ? [{ objectClass, label }] : [];
  });

  const features = classFeatureLayers(classes, fan, (name) =>
    buildObjectClassLayers(name, table, region, { safetyContour }),
  );
  const symbols = features.filter(isMark);
  const marks = [
    ...symbols.filter(isPost),
    ...symbols.filter((layer) => !isPost(layer)),
    ...buildLampLayers(region, table),
    ...buildStructureRooms(region, symbolScale).flatMap(fan.labelsOf),
  ];
  const words = assembleLabels(labels, fan, {
    table,
    region,
    depthUnits,
    placeNames: options.labels === 'placename',
  });
  return {
    sectors: buildSectorLightLayers(region, table),
    features: [...features.filter((layer) => !isMark(layer)), buildOverscaleLayer(region)],
    marksAndWords: [
      ...insertByLabelPriority(
        words.filter((layer) => !isOverhead(layer) && !isDangerDepth(layer)),
        marks,
        MARK_PRIORITY,
      ),
      ...buildDangerRooms(region).flatMap(fan.labelsOf),
      ...words.filter(isDangerDepth),
      ...buildMarkRooms(region, symbolScale).flatMap(fan.labelsOf),
      ...words.filter(isOverhead),
    ],
  };
}

/** Symbols of single things are placed before the soundings, which keep clear of them. */
function isMark(layer: FeatureLayer): boolean {
  const role = metadataOf(layer)['s52:role'];
  return layer.type === 'symbol' && (role === undefined || role === 'isolated-danger-ring');
}

/** Posts of a harbour chart would hide the beacons of a coarser one. */
const isPost = (layer: FeatureLayer): boolean =>
  /^(PILPNT|MORFAC)$/.test(objectClassOf(layer) ?? '');

/** Of a cable or pipe, whose height is told along it and nowhere else: not even marks may take the place. */
const isOverhead = (layer: FeatureLayer): boolean =>
  /^(CBLOHD|cblohd|PIPOHD)$/.test(objectClassOf(layer) ?? '');

const isDangerDepth = (layer: FeatureLayer): boolean =>
  /^(UWTROC|OBSTRN|WRECKS)$/.test(objectClassOf(layer) ?? '');

/** The world, with the water of charted areas over its no-coverage hatch. */
function worldLayers(table: ColourTableName, region: string): LayerSpecification[] {
  const world = buildWorldBaseLayers({ palette: table });
  const jurisdiction = world.findIndex(({ id }) => id === 'zavobase-jurisdiction');
  return world.toSpliced(
    jurisdiction < 0 ? world.length : jurisdiction,
    0,
    coverageGround(table, region),
  );
}

function coverageGround(table: ColourTableName, region: string): FeatureLayer {
  return featureLayer({
    id: 's52-coverage-ground',
    type: 'fill',
    source: region,
    'source-layer': 'M_COVR',
    filter: ['all', GEOMETRY_FILTERS.fill, ['==', ['to-number', ['get', 'CATCOV'], 0], 1]],
    paint: { 'fill-color': resolveColourToken('DEPDW', table) },
    metadata: { 's52:objectClass': 'M_COVR', 's52:role': 'coverage-ground' },
  });
}

/** Sea areas under everything, lights over everything; between them coarse cells under finer ones. */
function classFeatureLayers(
  classes: readonly string[],
  fan: PurposeFan,
  layersOf: (objectClass: string) => FeatureLayer[],
): FeatureLayer[] {
  const between = classes.filter((name) => name !== 'SEAARE' && name !== 'LIGHTS');
  return [['SEAARE'], between, ['LIGHTS']].flatMap((group) => {
    const layers = group.flatMap(layersOf);
    return fan.purposes.flatMap((purpose) =>
      layers.flatMap((layer) => fan.layersOf(layer, purpose)),
    );
  });
}
