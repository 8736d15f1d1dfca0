import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';

/** An element within the map's own, where drags, pinches and the wheel still reach the map. */
export function usePlaceInMap(map: RendererMap | null): HTMLElement | null {
  const [place, setPlace] = useState<HTMLElement | null>(null);
  useEffect(() => {
    if (!map) return;
    const element = document.createElement('div');
    // The chart would take a press on a mark for one on what is charted below it.
    element.addEventListener('click', (event) => event.stopPropagation());
    map.getCanvasContainer().append(element);
    setPlace(element);
    return () => {
      setPlace(null);
      element.remove();
    };
  }, [map]);
  return place;
}
