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
    const measure = () => {
      if (!list.current) return;
      // A phone that is turned scrolls another part of the panel.
      const container = scrollContainerOf(list.current) ?? page;
      if (container.clientHeight === 0) return;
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
    document.addEventListener('scroll', measure, { capture: true, passive: true });
    window.addEventListener('resize', measure);
    const observer = new ResizeObserver(measure);
    observer.observe(scrollContainerOf(list.current) ?? page);
    return () => {
      document.removeEventListener('scroll', measure, { capture: true });
      window.removeEventListener('resize', measure);
      observer.disconnect();
    };
  }, [isLong, count, list]);
  return { ...shown, spacers };
}
