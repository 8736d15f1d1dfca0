import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import {
  copyLayer,
  type FeatureLayer,
  filterOf,
  metadataOf,
  objectClassOf,
} from '../language/feature-layer.ts';
import { isLandOverlayLayer, landBaseColour } from '../layers/world-land.ts';
import {
  finerPurposes,
  type NavigationalPurpose,
  purposeMinZoom,
} from './navigational-purposes.ts';
import { andFilter, dominatedByFilter, UNDOMINATED_FILTER } from './purpose-filters.ts';

/** From this purpose on charted land is drawn over the land tiles. */
const LAND_REPAINT_FROM_PURPOSE = 4;
/** Coastlines of the ends of the chart are drawn below this zoom, all of them from it on. */
const COASTLINE_REPAINT_ZOOM = 9;

/** Where a layer goes in the stack. */
type Place = 'ground' | 'sea' | 'water' | 'land' | 'lake' | 'rest';

const AREA_PLACES: Readonly<Record<string, Place>> = {
  SEAARE: 'sea',
  DEPARE: 'water',
  DRGARE: 'water',
  UNSARE: 'water',
  LNDARE: 'land',
  LAKARE: 'lake',
};

function placeOf(layer: LayerSpecification): Place {
  if (layer.type === 'symbol') return 'rest';
  const { 'zavo:part': part, 's52:role': role } = metadataOf(layer);
  if (part === 'world' || role === 'coverage-ground') return 'ground';
  if (layer.type !== 'fill' || part !== 'main') return 'rest';
  return AREA_PLACES[objectClassOf(layer) ?? ''] ?? 'rest';
}

/**
 * The land tiles are opaque. Charted areas move under them, and are drawn again over them: water
 * everywhere, land of detailed charts.
 */
export function stackLandAndWater(
  layers: readonly LayerSpecification[],
  table: ColourTableName,
): LayerSpecification[] {
  const placed: Record<Place, LayerSpecification[]> = {
    ground: [],
    sea: [],
    water: [],
    land: [],
    lake: [],
    rest: [],
  };
  for (const layer of layers) placed[placeOf(layer)].push(layer);
  const fills = stackFills(placed, landBaseColour(table));
  const [background, ...rest] = placed.rest;
  const inlandWater = rest.findIndex(({ id }) => id === 'zavobase-inland-water');
  const stacked = [
    ...(background ? [background] : []),
    ...placed.ground,
    ...placed.sea,
    ...fills.map(({ layer }) => layer),
  ];
  if (inlandWater < 0) return [...stacked, ...rest];
  const repaints = [
    ...fills.flatMap(repaintsOf),
    ...rest.filter(isCoastline).flatMap(coastlineRepaints),
  ];
  // Land cover, roads and names lie over the charted areas that are drawn again.
  const below = [...stacked, ...rest.slice(0, inlandWater), ...repaints];
  return [
    ...below.filter((layer) => !isLandOverlayLayer(layer)),
    ...below.filter(isLandOverlayLayer),
    ...rest.slice(inlandWater),
  ];
}

interface ChartedFill {
  layer: FeatureLayer;
  isLand: boolean;
  purpose: NavigationalPurpose;
}

/** The charted areas of each purpose: water, then land in the colour of the land tiles, then lakes. */
function stackFills(
  { water, land, lake }: Record<'water' | 'land' | 'lake', LayerSpecification[]>,
  landColour: string,
): ChartedFill[] {
  const colouredLand = land.map(
    (layer) => ({ ...layer, paint: { ...layer.paint, 'fill-color': landColour } }) as FeatureLayer,
  );
  return [...water, ...colouredLand, ...lake]
    .map((layer) => ({
      layer: layer as FeatureLayer,
      isLand: objectClassOf(layer) === 'LNDARE',
      purpose: metadataOf(layer)['zavo:purpose'] ?? '1',
    }))
    .sort((a, b) => Number(a.purpose) - Number(b.purpose));
}

function repaintsOf({ layer, isLand, purpose }: ChartedFill): FeatureLayer[] {
  const id = `${layer.id}-overpair`;
  const { minzoom } = layer;
  const filter = filterOf(layer);
  if (isLand) {
    if (Number(purpose) < LAND_REPAINT_FROM_PURPOSE) return [];
    const metadata = withRole(layer, 'charted-land-repaint');
    return [copyLayer(layer, { id, metadata, ...(minzoom !== undefined && { minzoom }) })];
  }
  const metadata = withRole(layer, 'charted-water-repaint');
  return [
    copyLayer(layer, { id, filter: andFilter(filter, UNDOMINATED_FILTER), metadata }),
    ...finerPurposes(purpose).map((finer) =>
      copyLayer(layer, {
        id: `${id}-domBy${finer}`,
        filter: andFilter(filter, dominatedByFilter(finer)),
        maxzoom: purposeMinZoom(finer),
        metadata: { ...metadata, 'zavo:coveredBy': finer },
      }),
    ),
  ];
}

function isCoastline(layer: LayerSpecification): layer is FeatureLayer {
  return (
    layer.type === 'line' &&
    metadataOf(layer)['zavo:part'] === 'main' &&
    objectClassOf(layer) === 'COALNE'
  );
}

function coastlineRepaints(layer: FeatureLayer): FeatureLayer[] {
  const { id, maxzoom } = layer;
  const metadata = withRole(layer, 'charted-water-repaint');
  return [
    copyLayer(layer, {
      id: `${id}-overpair`,
      minzoom: COASTLINE_REPAINT_ZOOM,
      ...(maxzoom !== undefined && { maxzoom }),
      metadata,
    }),
    copyLayer(layer, {
      id: `${id}-overpair-terminal`,
      filter: andFilter(filterOf(layer), ['==', ['get', '_terminal_shore'], true]),
      maxzoom: COASTLINE_REPAINT_ZOOM,
      metadata,
    }),
  ];
}

/** Whether a layer draws charted water, shore or land again over the land tiles. */
export function isRepaint(layer: LayerSpecification): boolean {
  const { 'zavo:role': role } = metadataOf(layer);
  return role === 'charted-water-repaint' || role === 'charted-land-repaint';
}

function withRole(layer: FeatureLayer, role: string) {
  return { ...metadataOf(layer), 'zavo:role': role };
}
