import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react';
import { scrollContainerOf } from './bring-into-sight.ts';
import { LIST_WINDOWING, type ListView, listWindow } from './list-window.ts';

/** Draws only the rows of a long list that are near what is seen; spacers stand for the others. */
export function useListWindow(
  count: number,
  list: RefObject<HTMLElement | null>,
  pinned: readonly number[] = [],
) {
  const isLong = count > LIST_WINDOWING.thresholdRows;
  const [view, setView] = useState<ListView | null>(null);
  const shown = listWindow(count, view, pinned);
  const rowPx = view?.rowPx ?? LIST_WINDOWING.estimatedRowPx;
  const spacers = { above: shown.first * rowPx, below: (count - shown.last) * rowPx };
  const drawn = useEffectEvent(() => ({
    rows: shown.last - shown.first,
    spacersPx: spacers.above + spacers.below,
  }));
  useLayoutEffect(() => {
    if (!isLong || !list.current) return;
    const page = document.documentElement;
    const container = scrollContainerOf(list.current) ?? page;
    const scrolling = container === page ? window : container;
    const measure = () => {
      if (!list.current || container.clientHeight === 0) return;
      const { rows, spacersPx } = drawn();
      const measured = rows > 0 ? (list.current.scrollHeight - spacersPx) / rows : 0;
      const seenFrom = container === page ? 0 : container.getBoundingClientRect().top;
      const topPx = seenFrom - list.current.getBoundingClientRect().top;
      setView((before) => {
        // Measured once: with rows of many heights, an average that follows the few in sight would move
        // the list away from under them.
        const rowPx = before?.rowPx ?? (measured > 1 ? measured : LIST_WINDOWING.estimatedRowPx);
        const next = { topPx, heightPx: container.clientHeight, rowPx };
        const [kept, wanted] = [listWindow(count, before), listWindow(count, next)];
        return before && kept.first === wanted.first && kept.last === wanted.last ? before : next;
      });
    };
    measure();
    scrolling.addEventListener('scroll', measure, { passive: true });
    window.addEventListener('resize', measure);
    const observer = new ResizeObserver(measure);
    observer.observe(container);
    return () => {
      scrolling.removeEventListener('scroll', measure);
      window.removeEventListener('resize', measure);
      observer.disconnect();
    };
  }, [isLong, count, list]);
  return { ...shown, spacers };
}
