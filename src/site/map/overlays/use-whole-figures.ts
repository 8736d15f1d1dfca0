import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useEffect } from 'react';

/** Cards come, move and go without telling what lies under them. */
const LOOK_EVERY_MS = 250;

/** Hides each figure that something lies over: a cut "0.25 nm" would read as 25. */
export function useWholeFigures(map: RendererMap | null, around: RefObject<Element | null>): void {
  useEffect(() => {
    if (!map) return;
    const isCovered = (figure: Element) => {
      const { left, right, top, height } = figure.getBoundingClientRect();
      return [left + 1, right - 1].some((x) => {
        const upmost = document.elementFromPoint(x, top + height / 2);
        return upmost !== null && !map.getContainer().contains(upmost);
      });
    };
    const look = () => {
      const figures = around.current?.querySelectorAll<HTMLElement | SVGElement>('span, text');
      for (const figure of figures ?? [])
        figure.style.visibility = isCovered(figure) ? 'hidden' : 'visible';
    };
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [map, around]);
}
