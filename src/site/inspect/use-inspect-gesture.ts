import type { MapMouseEvent, Map as RendererMap } from 'maplibre-gl';
import { useEffect, useEffectEvent } from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { pointOnMap } from '../map/overlays/map-point.ts';
import { PRESS_TIMINGS, pointerDistance } from '../ui/pointer-tuning.ts';

/** A point of the map, and the same point of the window. */
export type OnInspect = (at: ScreenPoint, inWindow: ScreenPoint) => void;

/** Hears the ways to ask for a place: a right click, a long press, and the menu key for the middle. */
export function useInspectGesture(map: RendererMap | null, onInspect: OnInspect): void {
  const inspect = useEffectEvent(onInspect);
  useEffect(() => {
    if (!map) return;
    const chart = map.getContainer();
    const ask = (inWindow: ScreenPoint) => {
      const { x: clientX, y: clientY } = inWindow;
      inspect(pointOnMap(map, { clientX, clientY }), inWindow);
    };
    let hold: { from: ScreenPoint; timer: ReturnType<typeof setTimeout> } | null = null;
    /** Browsers follow a long press and the menu key with a click of their own, sooner or later. */
    let isAnswered = false;

    const letGo = () => {
      clearTimeout(hold?.timer);
      hold = null;
    };
    const press = (event: PointerEvent) => {
      letGo();
      isAnswered = event.pointerType !== 'mouse' && event.button === 0;
      // With a second finger down, the user moves the chart.
      if (!isAnswered || !event.isPrimary) return;
      const from = placeOf(event);
      const complete = () => {
        hold = null;
        ignoreLift();
        ask(from);
      };
      hold = { from, timer: setTimeout(complete, PRESS_TIMINGS.inspectMs) };
    };
    const stray = (event: PointerEvent) => {
      const tolerance = PRESS_TIMINGS.moveTolerance.coarse;
      if (hold && pointerDistance(hold.from, placeOf(event)) > tolerance) letGo();
    };
    const click = ({ originalEvent }: MapMouseEvent) => {
      if (!isAnswered) ask(placeOf(originalEvent));
    };
    const key = (event: KeyboardEvent) => {
      const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
      if (!isMenuKey || !chart.contains(event.target as Node)) return;
      event.preventDefault();
      isAnswered = true;
      const { left, top, width, height } = chart.getBoundingClientRect();
      ask({ x: left + width / 2, y: top + height / 2 });
    };
    chart.addEventListener('pointerdown', press);
    chart.addEventListener('pointermove', stray);
    chart.addEventListener('pointerup', letGo);
    chart.addEventListener('pointercancel', letGo);
    chart.addEventListener('keydown', key);
    map.on('contextmenu', click);
    return () => {
      letGo();
      chart.removeEventListener('pointerdown', press);
      chart.removeEventListener('pointermove', stray);
      chart.removeEventListener('pointerup', letGo);
      chart.removeEventListener('pointercancel', letGo);
      chart.removeEventListener('keydown', key);
      map.off('contextmenu', click);
    };
  }, [map]);
}

/** The finger that asked lies on what opened under it: as it lifts, it chooses nothing there. */
function ignoreLift(): void {
  const ignore = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('click', ignore, true);
  const listenAgain = () => document.removeEventListener('click', ignore, true);
  document.addEventListener('pointerdown', listenAgain, { capture: true, once: true });
}

const placeOf = ({ clientX: x, clientY: y }: MouseEvent): ScreenPoint => ({ x, y });
