import type { Map as RendererMap } from 'maplibre-gl';
import { normalizeLongitude, type Position } from '../../../lib/geodesy.ts';
import { type ScreenPoint, screenView } from '../../../lib/map/screen-view.ts';

/**
 * The place under a point of the map; past the date line the map goes on counting. Null in the sky, for
 * which the map would name a place astern.
 */
export function placeUnder(map: RendererMap, { x, y }: ScreenPoint): Position | null {
  const { lat, lng } = map.unproject([x, y]);
  const place = { latitude: lat, longitude: normalizeLongitude(lng) };
  return screenView(map).point(place) && place;
}

/** Where a pointer is on the map, in the map's own pixels. */
export function pointOnMap(
  map: RendererMap,
  { clientX, clientY }: { clientX: number; clientY: number },
): ScreenPoint {
  const { left, top } = map.getContainer().getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}
