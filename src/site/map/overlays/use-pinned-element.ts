import type { Map as RendererMap } from 'maplibre-gl';
import { useCallback, useRef } from 'react';
import type { Position } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { useMapMoves } from './use-map-moves.ts';

/** Keeps an element at a place of the chart, and out of sight while the place is. */
export function usePinnedElement<Pinned extends HTMLElement | SVGElement>(
  map: RendererMap | null,
  latitude: number | undefined,
  longitude: number | undefined,
) {
  const element = useRef<Pinned>(null);
  const place = useCallback(
    (chart: RendererMap) => {
      if (!element.current || latitude === undefined || longitude === undefined) return;
      const at: Position = { latitude, longitude };
      const point = screenView(chart).point(at);
      const { style } = element.current;
      style.visibility = point ? 'visible' : 'hidden';
      if (point) style.translate = `${point.x}px ${point.y}px`;
    },
    [latitude, longitude],
  );
  useMapMoves(map, place);
  return element;
}
