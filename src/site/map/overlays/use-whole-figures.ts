import type { Map as RendererMap } from 'maplibre-gl';
import { type RefObject, useEffect } from 'react';
import { isPageHidden, onPageVisible } from '../../device/page-hidden.ts';

/** Cards come, move and go without telling what lies under them. */
const LOOK_EVERY_MS = 250;
/** To look takes long where thousands of marks lie under the figures; the rest of the page gets most of the time. */
const REST = 30;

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
    let timer: ReturnType<typeof setTimeout>;
    const look = () => {
      clearTimeout(timer);
      if (isPageHidden()) return;
      const startedAt = performance.now();
      const marks = [...document.querySelectorAll('[data-above-figures]')].map((mark) =>
        mark.getBoundingClientRect(),
      );
      const figures = around.current?.querySelectorAll<HTMLElement | SVGElement>('span, text');
      for (const figure of figures ?? [])
        if (figure.textContent)
          figure.style.visibility = isCovered(figure, marks) ? 'hidden' : 'visible';
      const took = performance.now() - startedAt;
      timer = setTimeout(look, Math.max(LOOK_EVERY_MS, REST * took));
    };
    timer = setTimeout(look, LOOK_EVERY_MS);
    const endSight = onPageVisible(look);
    return () => {
      clearTimeout(timer);
      endSight();
    };
  }, [map, around]);
}
