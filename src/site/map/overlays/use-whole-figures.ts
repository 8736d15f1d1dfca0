import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useEffect } from 'react';

/** Cards come, move and go without telling what lies under them. */
const LOOK_EVERY_MS = 250;

/**
 * Hides each figure that something lies over: a cut "0.25 nm" would read as 25. Nor does a figure lie over
 * a mark with the attribute `data-above-figures`.
 */
export function useWholeFigures(map: RendererMap | null, around: RefObject<Element | null>): void {
  useEffect(() => {
    if (!map) return;
    const isCovered = (figure: Element, marks: readonly DOMRect[]) => {
      const { left, right, top, bottom } = figure.getBoundingClientRect();
      const isOnMark = marks.some(
        (mark) => left < mark.right && mark.left < right && top < mark.bottom && mark.top < bottom,
      );
      return (
        isOnMark ||
        [left + 1, right - 1].some((x) => {
          const upmost = document.elementFromPoint(x, (top + bottom) / 2);
          return upmost !== null && !map.getContainer().contains(upmost);
        })
      );
    };
    const look = () => {
      const marks = [...document.querySelectorAll('[data-above-figures]')].map((mark) =>
        mark.getBoundingClientRect(),
      );
      const figures = around.current?.querySelectorAll<HTMLElement | SVGElement>('span, text');
      for (const figure of figures ?? [])
        figure.style.visibility = isCovered(figure, marks) ? 'hidden' : 'visible';
    };
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [map, around]);
}
