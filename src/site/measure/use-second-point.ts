import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';
import type { Position } from '../../lib/geodesy.ts';
import { isMapTapTarget } from '../chart-frame/panels/map-tap.ts';
import { placeUnder, pointOnMap } from '../map/overlays/map-point.ts';

/** While a second point is awaited: where the pointer is on the chart. A click there is the point. */
export function useSecondPoint(
  map: RendererMap,
  isAwaited: boolean,
  onPoint: (at: Position) => void,
): Position | null {
  const [pointer, setPointer] = useState<Position | null>(null);
  useEffect(() => {
    if (!isAwaited) return;
    const chart = map.getContainer();
    const under = (event: MouseEvent) => placeUnder(map, pointOnMap(map, event));
    const follow = (event: MouseEvent) => setPointer(under(event));
    const leave = () => setPointer(null);
    const take = (event: MouseEvent) => {
      if (!isMapTapTarget(event.target)) return;
      // Without this the press would also open the card of what is charted there.
      event.stopPropagation();
      const at = under(event);
      if (at) onPoint(at);
    };
    chart.addEventListener('pointermove', follow);
    chart.addEventListener('pointerleave', leave);
    chart.addEventListener('click', take, true);
    return () => {
      chart.removeEventListener('pointermove', follow);
      chart.removeEventListener('pointerleave', leave);
      chart.removeEventListener('click', take, true);
      leave();
    };
  }, [map, isAwaited, onPoint]);
  return isAwaited ? pointer : null;
}
