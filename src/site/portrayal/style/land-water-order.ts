/*
 * Reorders the layers so that charted land and water lie beneath the land tiles, and adds copies
 * of them that are painted again higher up. The charted fills are sorted by purpose, and both the
 * lower stack and the copies come from that one sorted list. Coastlines stay where they were and
 * gain copies too. A last step lifts land cover, roads and names above the copies, so it has to
 * run once these are in place; it finds them by the marker in their ids.
 */
import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { isLandOverlayLayer, landBaseColour } from '../layers/world-land.ts';
import { copyLayer, type FeatureLayer, filterOf, metadataOf } from './chart-style.ts';
import {
  finerPurposes,
  type NavigationalPurpose,
  purposeMinZoom,
} from './navigational-purposes.ts';
import { andFilter, dominatedByFilter, UNDOMINATED_FILTER } from './purpose-filters.ts';

const LAND_FILL = /^s52-LNDARE-fill-band\d+$/;
const WATER_FILL = /^s52-(DEPARE|DRGARE|UNSARE)-fill-band\d+$/;
const LAKE_FILL = /^s52-LAKARE-fill-band\d+$/;
const SEA_FILL = /^s52-SEAARE-fill-band\d+$/;
const COASTLINE = /^s52-COALNE-line-band\d(-domBy\d)?$/;
/**
 * Matches the plain copies as well as those with a further ending, such as -overpair-terminal and
 * -overpair-domBy5.
 */
const REPAINT = /-overpair(?=-|$)/;

/** Cells from this purpose on know their land better than the land tiles do. */
const LAND_REPAINT_FROM_PURPOSE = 4;
/** Coastlines of the ends of the chart are drawn below this zoom, all of them from it on. */
const COASTLINE_REPAINT_ZOOM = 9;

/**
 * The land tiles cover the ground, charted land and water included. The charted areas therefore move
 * under them, and are drawn over them again where the chart knows better.
 */
export function stackLandAndWater(
  layers: readonly LayerSpecification[],
  table: ColourTableName,
): LayerSpecification[] {
  const fills = stackedFills(layers, landBaseColour(table));
  const isFill = ({ id }: LayerSpecification) =>
    LAND_FILL.test(id) || WATER_FILL.test(id) || LAKE_FILL.test(id);
  const isSea = ({ id }: LayerSpecification) => SEA_FILL.test(id);
  // Whatever comes first among the remaining layers is taken for the background and put at the
  // very bottom, so the incoming list must have it ahead of the others.
  const [background, ...rest] = layers.filter(
    (layer) => !isFill(layer) && !isSea(layer) && !isWorldGround(layer),
  );
  // The copies go in directly before this layer, so that inland water is painted over them. If the
  // style doesn't have it, no copies are added.
  const inlandWater = rest.findIndex(({ id }) => id === 'zavobase-inland-water');
  const repaints = [
    ...fills.flatMap(repaintsOf),
    ...layers.filter(isCoastline).flatMap(coastlineRepaints),
  ];
  return liftLandOverlays([
    ...(background ? [background] : []),
    ...layers.filter(isWorldGround),
    ...layers.filter(isSea),
    ...fills.map(({ layer }) => layer),
    ...(inlandWater < 0 ? rest : rest.toSpliced(inlandWater, 0, ...repaints)),
  ]);
}

/**
 * The inland layers of the base map are left out here and keep their place among the other layers.
 */
function isWorldGround({ id }: LayerSpecification): boolean {
  if (id === 's52-coverage-ground') return true;
  return id.startsWith('zavobase-') && !id.startsWith('zavobase-inland-');
}

interface ChartedFill {
  layer: FeatureLayer;
  isLand: boolean;
  purpose: NavigationalPurpose;
}

/** The charted areas of each purpose: water, then land in the colour of the land tiles, then lakes. */
function stackedFills(layers: readonly LayerSpecification[], landColour: string): ChartedFill[] {
  const charted = (pattern: RegExp) =>
    layers
      .filter((layer): layer is FeatureLayer => pattern.test(layer.id))
      .map(
        (layer): ChartedFill => ({
          layer,
          isLand: pattern === LAND_FILL,
          purpose: layer.id.slice(-1) as NavigationalPurpose,
        }),
      );
  const land = charted(LAND_FILL).map((fill) => ({
    ...fill,
    layer: {
      ...fill.layer,
      paint: { ...fill.layer.paint, 'fill-color': landColour },
    } as FeatureLayer,
  }));
  // The sort is stable, so within a purpose the order stays water, land, lakes. Higher purposes
  // come later and cover lower ones: the land of 3 lies under the water of 5.
  return [...charted(WATER_FILL), ...land, ...charted(LAKE_FILL)].sort(
    (a, b) => Number(a.purpose) - Number(b.purpose),
  );
}

function repaintsOf({ layer, isLand, purpose }: ChartedFill): FeatureLayer[] {
  const id = `${layer.id}-overpair`;
  const { minzoom } = layer;
  const filter = filterOf(layer);
  if (isLand) {
    if (Number(purpose) < LAND_REPAINT_FROM_PURPOSE) return [];
    const metadata = withRole(layer, 'charted-land-repaint');
    // Handing over the lowest zoom keeps it, while a highest zoom is left out and thereby dropped:
    // the land stays painted however far one zooms in.
    return [copyLayer(layer, { id, metadata, ...(minzoom !== undefined && { minzoom }) })];
  }
  const metadata = withRole(layer, 'charted-water-repaint');
  // Areas that pass the undominated filter are repainted at all zooms. The others get a copy for
  // each finer purpose, which ends at the zoom where that purpose begins, so the coarser water
  // doesn't cover the finer chart.
  return [
    copyLayer(layer, { id, filter: andFilter(filter, UNDOMINATED_FILTER), metadata }),
    ...finerPurposes(purpose).map((finer) =>
      copyLayer(layer, {
        id: `${id}-domBy${finer}`,
        filter: andFilter(filter, dominatedByFilter(finer)),
        maxzoom: purposeMinZoom(finer),
        metadata,
      }),
    ),
  ];
}

function isCoastline(layer: LayerSpecification): layer is FeatureLayer {
  return COASTLINE.test(layer.id);
}

function coastlineRepaints(layer: FeatureLayer): FeatureLayer[] {
  const { id, maxzoom } = layer;
  const metadata = withRole(layer, 'charted-water-repaint');
  // The two copies meet at zoom 9 without overlapping, because a layer's lowest zoom is inclusive
  // and its highest exclusive. Below 9 only features with _terminal_shore set to true are drawn.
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

function withRole(layer: FeatureLayer, role: string) {
  return { ...metadataOf(layer), 'zavo:role': role };
}

/** Land cover, roads and names lie over the charted areas that were drawn again. */
function liftLandOverlays(layers: readonly LayerSpecification[]): LayerSpecification[] {
  // Only layers up to the last copy are regrouped. Both groups keep their inner order, and what
  // follows the last copy isn't touched.
  const lastRepaint = layers.findLastIndex(({ id }) => REPAINT.test(id));
  if (lastRepaint < 0) return [...layers];
  const below = layers.slice(0, lastRepaint + 1);
  return [
    ...below.filter(({ id }) => !isLandOverlayLayer(id)),
    ...below.filter(({ id }) => isLandOverlayLayer(id)),
    ...layers.slice(lastRepaint + 1),
  ];
}
