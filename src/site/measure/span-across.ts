import type { Map as RendererMap } from 'maplibre-gl';
import type { Position } from '../../lib/geodesy.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import { handyLengthPx } from './measurement.ts';

/** Two places beside the middle of the chart; null on a screen too small for them. */
export function spanAcross(map: RendererMap): [Position, Position] | null {
  const { clientWidth: width, clientHeight: height } = map.getContainer();
  // From far away, the globe is narrower than the ruler would be.
  for (let length = handyLengthPx(width, height) ?? 0; length > 1; length /= 2) {
    const [from, to] = [-length, length].map((away) =>
      placeUnder(map, { x: width / 2 + away, y: height / 2 }),
    );
    if (from && to) return [from, to];
  }
  return null;
}
