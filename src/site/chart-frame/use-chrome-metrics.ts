/*
 * Measures the elements of the chart's frame and derives its metrics from them. Each returned ref
 * watches one element with its own ResizeObserver and passes on just the sizes it knows; these are
 * merged into one shared state, from which `chromeMetrics` is computed again when a measure or
 * `mobStanding` changes.
 */
import { type RefCallback, useCallback, useMemo, useState } from 'react';
import {
  type ChromeMeasures,
  chromeMetrics,
  NOTHING_MEASURED,
  settleMeasures,
} from './chrome-metrics.ts';

/** The frame's metrics, and what to attach to the elements that they are taken from. */
export function useChromeMetrics(mobStanding: boolean) {
  const [measures, setMeasures] = useState(NOTHING_MEASURED);
  // Merges into the latest state, not the one last drawn, because several observers can report
  // before the next render and would otherwise overwrite each other.
  const take = useCallback(
    (change: Partial<ChromeMeasures>) =>
      setMeasures((kept) => settleMeasures(kept, { ...kept, ...change })),
    [],
  );
  const containerRef = useSizeRef(({ width, height }) => take({ width, height }));
  const topRowRef = useSizeRef(({ height }) => take({ row: height }));
  const topClusterRef = useSizeRef(({ height }) => take({ top: height }));
  const bottomStripRef = useSizeRef(({ height }) => take({ bottom: height }));
  const marginaliaRef = useSizeRef(({ width, height }) =>
    take({ footer: height, footerWidth: width }),
  );
  const railRef = useSizeRef(({ width, height }) => take({ railWidth: width, railHeight: height }));
  const controlsRef = useSizeRef(({ width, height }) =>
    take({ controls: height, controlsWidth: width }),
  );
  const metrics = useMemo(() => chromeMetrics(measures, mobStanding), [measures, mobStanding]);
  const refs = { topRowRef, topClusterRef, bottomStripRef, marginaliaRef, railRef, controlsRef };
  return { metrics, containerRef, ...refs };
}

type Size = { width: number; height: number };

/**
 * The ref must stay the same function. React detaches and attaches a ref that changes, which would
 * mean a new observer on every render.
 */
function useSizeRef(report: (size: Size) => void): RefCallback<HTMLElement> {
  // The first report function serves for good: all of them only hand on to one setter.
  const [observe] = useState(() => (element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(([entry]) => entry && report(sizeOf(entry)));
    observer.observe(element);
    // React runs this when the element goes away, which ends the watching.
    return () => observer.disconnect();
  });
  return observe;
}

function sizeOf({ borderBoxSize, contentRect }: ResizeObserverEntry): Size {
  // The border box includes padding and border, which the content box leaves out. The latter
  // serves where the browser gives no border box.
  const border = borderBoxSize?.[0];
  return {
    width: border?.inlineSize ?? contentRect.width,
    height: border?.blockSize ?? contentRect.height,
  };
}
