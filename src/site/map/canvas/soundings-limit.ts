import type { Polygon } from 'geojson';
import type {
  ExpressionFilterSpecification,
  LayerSpecification,
  Map as RendererMap,
} from 'maplibre-gl';
import { ROUNDED_EARTH_RADIUS_M, toDegrees, toRadians } from '../../../lib/geodesy.ts';
import { appendFilterConditions } from '../../../portrayal/expressions/depth-area-fill.ts';

const CIRCLE_STEPS = 32;

/** Draws soundings around the middle of the map only; null draws them all. */
export function limitSoundings(
  map: RendererMap,
  /** Every layer of soundings as the map was last given it, those out of sight too. */
  layers: readonly LayerSpecification[],
  withinM: number | null,
): void {
  const circle = withinM === null ? null : circleAround(map.getCenter(), withinM);
  for (const layer of layers) {
    if (layer.type === 'background' || !map.getLayer(layer.id)) continue;
    const filter = layer.filter as ExpressionFilterSpecification | undefined;
    const limited = circle ? appendFilterConditions(filter, [['within', circle]]) : filter;
    map.setFilter(layer.id, limited ?? null, { validate: false });
  }
}

function circleAround({ lng, lat }: { lng: number; lat: number }, radiusM: number): Polygon {
  const degrees = toDegrees(radiusM / ROUNDED_EARTH_RADIUS_M);
  const ring = Array.from({ length: CIRCLE_STEPS + 1 }, (_, step) => {
    const angle = ((step % CIRCLE_STEPS) * 2 * Math.PI) / CIRCLE_STEPS;
    const east = (degrees * Math.sin(angle)) / Math.cos(toRadians(lat));
    return [lng + east, lat + degrees * Math.cos(angle)];
  });
  return { type: 'Polygon', coordinates: [ring] };
}
