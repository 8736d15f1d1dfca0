import type { Map as RendererMap } from 'maplibre-gl';
import { normalizeLongitude, type Position } from '../../../lib/geodesy.ts';
import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

/** The place under a point of the map; past the date line the map goes on counting. */
export function placeUnder(map: RendererMap, { x, y }: ScreenPoint): Position {
  const { lat, lng } = map.unproject([x, y]);
  return { latitude: lat, longitude: normalizeLongitude(lng) };
}

/** Where a pointer is on the map, in the map's own pixels. */
export function pointOnMap(
  map: RendererMap,
  { clientX, clientY }: { clientX: number; clientY: number },
): ScreenPoint {
  const { left, top } = map.getContainer().getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}
