import type { Map as RendererMap } from 'maplibre-gl';
import { useLayoutEffect } from 'react';

/** Places what lies over the map in pixels: at once, and whenever the map moves or changes its size. */
export function useMapMoves(map: RendererMap | null, place: (map: RendererMap) => void): void {
  useLayoutEffect(() => {
    if (!map) return;
    const follow = () => place(map);
    follow();
    map.on('move', follow);
    map.on('resize', follow);
    return () => {
      map.off('move', follow);
      map.off('resize', follow);
    };
  }, [map, place]);
}
