import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { mapSize, type ScreenPoint } from '../../../lib/map/screen-view.ts';
import { pointerDistance } from '../../ui/pointer-tuning.ts';
import { isShown, keptMarks } from './mark-places.ts';
import { useMapMoves } from './use-map-moves.ts';

interface MarkScene {
  marks: readonly { id: string }[];
  /** The mark that is being moved. */
  heldId?: string | null;
}

/** Draws the marks of a scene on the canvases of a layer. */
export interface MarkPainter<Scene extends MarkScene> {
  /** Answers where each mark stands; null for what the map can't show. Names change only while it is still. */
  draw(map: RendererMap, scene: Scene, isStill: boolean): readonly (ScreenPoint | null)[];
  /**
   * Takes the last picture along with a chart that moves, and answers how far it has come, as a style.
   * Null when it has to be drawn anew.
   */
  slide?(map: RendererMap, scene: Scene): string | null;
  /** A picture has been made that was begun at this moment. */
  rest?(startedAt: number): void;
}

/** The element that holds the canvases and the buttons, and where each mark stands on it. */
export interface MarkPlaces {
  layer: RefObject<HTMLDivElement | null>;
  points: RefObject<readonly (ScreenPoint | null)[]>;
}

export function useMarkPlaces(): MarkPlaces {
  const layer = useRef<HTMLDivElement>(null);
  const points = useRef<readonly (ScreenPoint | null)[]>([]);
  return useMemo(() => ({ layer, points }), []);
}

/** How often what can be pressed follows a chart that moves. */
const PLACE_EVERY_MS = 200;

/**
 * Keeps marks on the chart: their picture by a painter, and for the finger, the keyboard and a screen
 * reader a button with the attribute `data-mark` for each, in the element with `data-at-rest`. Answers
 * which marks need a button; null for all.
 */
export function useMarksOnMap<Scene extends MarkScene>(
  map: RendererMap,
  { layer, points }: MarkPlaces,
  createPainter: (layer: HTMLElement) => MarkPainter<Scene>,
  scene: Scene,
): ReadonlySet<string> | null {
  const [kept, setKept] = useState<ReadonlySet<string> | null>(null);
  const painter = useRef<MarkPainter<Scene>>(null);
  const placedAt = useRef(0);
  /** The buttons stand where the marks of the latest picture do. */
  const arePlaced = useRef(false);
  const settledFor = useRef<ReadonlySet<string> | null>(null);
  const draw = useCallback(
    (chart: RendererMap, isStill = !chart.isMoving()) => {
      const buttons = layer.current?.querySelector<HTMLElement>('[data-at-rest]');
      if (!layer.current || !buttons) return;
      painter.current ??= createPainter(layer.current);
      const atRest = String(isStill || !chart.dragPan.isActive());
      if (buttons.dataset.atRest !== atRest) buttons.dataset.atRest = atRest;
      const shift = isStill ? null : (painter.current.slide?.(chart, scene) ?? null);
      if (shift !== null) {
        if (arePlaced.current) buttons.style.translate = shift;
        return;
      }
      const startedAt = performance.now();
      points.current = painter.current.draw(chart, scene, isStill);
      painter.current.rest?.(startedAt);
      // A press during a zoom means the mark that is nearest in the picture, wherever its button stands.
      arePlaced.current =
        isStill || (!chart.isZooming() && startedAt - placedAt.current > PLACE_EVERY_MS);
      if (!arePlaced.current) return;
      placedAt.current = startedAt;
      buttons.style.translate = '';
      const { width, height } = mapSize(chart);
      const focused = document.activeElement && markIdOf({ target: document.activeElement });
      const inUse = [scene.heldId, focused];
      setKept((before) => keptMarks(before, scene.marks, points.current, { width, height }, inUse));
      const places = new Map(scene.marks.map(({ id }, index) => [id, points.current[index]]));
      for (const button of buttons.querySelectorAll<HTMLElement>('[data-mark]')) {
        const at = places.get(button.dataset.mark ?? '');
        const isVisible = at ? isShown(at, { width, height }) : false;
        const visibility = isVisible ? 'visible' : 'hidden';
        if (button.style.visibility !== visibility) button.style.visibility = visibility;
        if (at && isVisible) button.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
      }
      painter.current.rest?.(startedAt);
    },
    [layer, points, createPainter, scene],
  );
  useMapMoves(map, draw);
  useEffect(() => {
    const settle = () => draw(map, true);
    // Buttons that have just come need their place as well.
    if (kept !== settledFor.current) settle();
    settledFor.current = kept;
    map.on('moveend', settle);
    return () => void map.off('moveend', settle);
  }, [map, draw, kept]);
  return kept;
}

export const markIdOf = ({ target }: { target: EventTarget }): string | null =>
  target instanceof HTMLElement ? (target.dataset.mark ?? null) : null;

/** Marks may lie over each other: a finger means the one it is nearest to. */
export function nearestMark<Mark>(
  marks: readonly Mark[],
  { points }: MarkPlaces,
  press: ScreenPoint,
): Mark | undefined {
  const distances = points.current.map((at) =>
    at ? pointerDistance(press, at) : Number.POSITIVE_INFINITY,
  );
  return marks[distances.indexOf(Math.min(...distances))];
}
