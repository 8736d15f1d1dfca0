import type { Map as RendererMap } from 'maplibre-gl';
import { type PointerEvent, useRef, useState } from 'react';
import type { Position } from '../../lib/geodesy.ts';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { placeUnder, pointOnMap } from '../map/overlays/map-point.ts';
import { pointerDistance } from '../ui/pointer-tuning.ts';
import { usePointerDrag } from '../ui/use-pointer-drag.ts';

interface Held {
  index: number;
  at: Position;
}

/** Moves points of the chart with the pointer. A point keeps its distance from the finger. */
export function usePointDrag({
  map,
  points,
  onGrab,
  onDrop,
}: {
  map: RendererMap;
  points: readonly Position[];
  onGrab(index: number): void;
  onDrop(index: number, at: Position): void;
}) {
  const grabbed = useRef({ index: 0, dx: 0, dy: 0 });
  const [held, setHeld] = useState<Held | null>(null);
  /** In the sky, the point stays where it was last. */
  const heldAt = ({ x, y }: ScreenPoint): Held | null => {
    const { index, dx, dy } = grabbed.current;
    const on = pointOnMap(map, { clientX: x, clientY: y });
    const at = placeUnder(map, { x: on.x + dx, y: on.y + dy });
    return at ? { index, at } : held;
  };
  const { dragging, handlers } = usePointerDrag({
    isOnChart: true,
    onMove: (_, point) => setHeld(heldAt(point)),
    onEnd(_, point) {
      const end = heldAt(point);
      if (end) onDrop(end.index, end.at);
    },
  });
  /** Handles may lie over each other: the nearest point is meant, and among equals the handle's own. */
  const grab = (own: number) => (event: PointerEvent<Element>) => {
    const press = pointOnMap(map, event);
    const view = screenView(map);
    const away = points.map((point) => {
      const at = view.point(point);
      return at ? pointerDistance(press, at) : Number.POSITIVE_INFINITY;
    });
    const least = Math.min(...away);
    const index = away[own] === least ? own : away.indexOf(least);
    const at = points[index] && view.point(points[index]);
    if (event.button !== 0 || !at) return;
    grabbed.current = { index, dx: at.x - press.x, dy: at.y - press.y };
    setHeld(null);
    onGrab(index);
    handlers.onPointerDown(event);
  };
  return { held: dragging ? held : null, grab };
}
