import { type KeyboardEvent, type MouseEvent, type PointerEvent, useState } from 'react';

const KEY_STEPS: Readonly<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
};

/** Reads a strip of values, such as the hours of a curve, under the pointer, by a tap or by keys. */
export function useScrubSlider({
  count,
  describe,
  onScrub,
  pageStep = Math.max(1, Math.round(count / 10)),
}: {
  count: number;
  describe(index: number): string;
  onScrub?(index: number | null): void;
  pageStep?: number;
}) {
  const [index, setIndex] = useState<number | null>(null);
  const scrubTo = (wanted: number | null) => {
    const next = wanted === null ? null : Math.min(Math.max(wanted, 0), count - 1);
    if (next === index) return;
    setIndex(next);
    onScrub?.(next);
  };
  const clear = () => scrubTo(null);

  const readPoint = ({ clientX, currentTarget }: MouseEvent<Element>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    if (count === 0 || width === 0) return;
    scrubTo(Math.round(((clientX - left) / width) * (count - 1)));
  };
  const onPointerMove = (event: PointerEvent<Element>) => {
    // A finger that moves on the slider scrolls the page.
    if (event.pointerType !== 'touch') readPoint(event);
  };
  const onKeyDown = (event: KeyboardEvent<Element>) => {
    if (event.key === 'Escape' && index !== null) {
      event.preventDefault();
      event.stopPropagation();
      clear();
      return;
    }
    const next = indexAfter(event.key, index ?? Math.floor((count - 1) / 2), count, pageStep);
    if (next === null || count === 0) return;
    event.preventDefault();
    scrubTo(next);
  };
  return {
    index,
    clear,
    trackProps: {
      role: 'slider',
      tabIndex: 0,
      'aria-valuemin': 0,
      'aria-valuemax': Math.max(0, count - 1),
      'aria-valuenow': index ?? undefined,
      'aria-valuetext': index === null ? undefined : describe(index),
      onPointerMove,
      onClick: readPoint,
      onPointerLeave: clear,
      onBlur: clear,
      onKeyDown,
    },
  };
}

function indexAfter(key: string, index: number, count: number, pageStep: number): number | null {
  const step = KEY_STEPS[key];
  if (step) return index + step;
  if (key === 'PageUp') return index + pageStep;
  if (key === 'PageDown') return index - pageStep;
  if (key === 'Home') return 0;
  return key === 'End' ? count - 1 : null;
}
