import type { Map as RendererMap } from 'maplibre-gl';
import type { Position } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { boxOfTile } from '../../../lib/map/tile-box.ts';
import { erroredTilesOf } from '../../tiles/errored-tiles.ts';
import type { PlaceAtBoat } from '../words/place-words.ts';
import { insideRings, polygonRings } from './area-geometry.ts';
import { type ChartedArea, namePlaceFromAreas, PLACE_LAYERS } from './name-place.ts';

const LEAST_ZOOM = 8;

/** Reads the name of the water from the chart that is drawn already; null while that can't be told. */
export function readPlaceAtBoat(
  map: RendererMap,
  region: string,
  boat: Position,
): PlaceAtBoat | null {
  if (!map.getSource(region)) return map.isStyleLoaded() ? { kind: 'noSource' } : null;
  if (map.getZoom() < LEAST_ZOOM) return null;
  const areas = PLACE_LAYERS.flatMap((layer) =>
    map
      .querySourceFeatures(region, { sourceLayer: layer })
      .map(({ properties, geometry }): ChartedArea => ({ layer, properties, geometry })),
  );
  const place = namePlaceFromAreas(areas, boat, isCharted(map, region, boat));
  return place.kind !== 'noTile' || boatTileSettled(map, region, boat) ? place : null;
}

function isCharted(map: RendererMap, region: string, boat: Position): boolean {
  const coverages = map.querySourceFeatures(region, { sourceLayer: 'M_COVR' });
  return coverages.some(
    ({ properties, geometry }) =>
      properties.CATCOV === 1 && insideRings(polygonRings(boat, geometry)),
  );
}

/** Whether the chart around the boat is all there, so that what is missing is missing for good. */
export function boatTileSettled(map: RendererMap, region: string, boat: Position): boolean {
  if (!map.isSourceLoaded(region)) return false;
  const { latitude, longitude } = boat;
  const isErrored = erroredTilesOf(map, region).some((tile) => {
    const { west, east, north, south } = boxOfTile(tile);
    return west <= longitude && longitude <= east && south <= latitude && latitude <= north;
  });
  if (isErrored) return false;
  const { point, width, height } = screenView(map);
  const at = point(boat);
  return at !== null && at.x >= 0 && at.x <= width && at.y >= 0 && at.y <= height;
}
