import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';
import { type Overlay, type ShownOverlay, showOverlay } from './map-overlays.ts';

/** Draws features over the chart for as long as the component is there; the map once it is ready. */
export function useOverlay(
  map: RendererMap | null,
  overlay: Overlay,
  features: readonly GeoJSON.Feature[],
): void {
  const [shown, setShown] = useState<ShownOverlay | null>(null);
  useEffect(() => {
    if (!map) return;
    const drawn = showOverlay(map, overlay);
    setShown(drawn);
    return () => drawn.remove();
  }, [map, overlay]);
  useEffect(() => shown?.setFeatures(features), [shown, features]);
}
