import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useRef, useState } from 'react';
import type { Position } from '../../../lib/geodesy.ts';
import type { PlaceAtBoat } from '../words/place-words.ts';
import { type KnownPlace, placeNeedsRead, rememberedPlace } from './place-memory.ts';
import { readPlaceAtBoat } from './read-place.ts';

/** The name of the water at the boat, read anew as she moves and the chart around her is drawn. */
export function usePlaceName(
  map: RendererMap | null,
  region: string,
  boat: Position | null,
): PlaceAtBoat | null {
  const [place, setPlace] = useState<PlaceAtBoat | null>(null);
  const known = useRef<KnownPlace | null>(null);
  const [latitude, longitude] = [boat?.latitude, boat?.longitude];
  useEffect(() => {
    if (!map || latitude === undefined || longitude === undefined) {
      known.current = null;
      setPlace(null);
      return;
    }
    const at = { latitude, longitude };
    const name = () => {
      const [zoom, now] = [map.getZoom(), Date.now()];
      if (placeNeedsRead(known.current, at, zoom, now)) {
        const read = readPlaceAtBoat(map, region, at);
        known.current = read
          ? { place: read, at, zoom, readAt: now }
          : rememberedPlace(known.current, at);
      }
      setPlace(known.current?.place ?? null);
    };
    name();
    map.on('idle', name);
    return () => void map.off('idle', name);
  }, [map, region, latitude, longitude]);
  return place;
}
