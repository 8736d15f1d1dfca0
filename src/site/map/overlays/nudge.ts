import type { Map as RendererMap } from 'maplibre-gl';
import type { Position } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { ARROWS } from './arrow-keys.ts';
import { placeUnder } from './map-point.ts';

const STEP_PX = { plain: 4, shift: 40 };

/** Where an arrow key takes a place; null for another key, and for what the chart can't show. */
export function nudgedPlace(
  map: RendererMap,
  from: Position,
  { key, shiftKey }: { key: string; shiftKey: boolean },
): Position | null {
  const arrow = ARROWS[key];
  const at = arrow && screenView(map).point(from);
  if (!arrow || !at) return null;
  const step = shiftKey ? STEP_PX.shift : STEP_PX.plain;
  return placeUnder(map, { x: at.x + arrow.x * step, y: at.y + arrow.y * step });
}
