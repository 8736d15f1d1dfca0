import { type CSSProperties, type DependencyList, useEffect, useRef, useState } from 'react';

const SHRINK_TO_FIT_PASSES = 3;
const DEFAULT_FONT_PX = 16;
const NO_TRACKING = ['', 'normal', 'var(--mirl-tracking-none)'];

const STYLE: CSSProperties = {
  whiteSpace: 'nowrap',
  letterSpacing: 'var(--mirl-tracking-none)',
  // Letters may stand out above and below a tight line.
  overflowX: 'clip',
};

interface Fit {
  scale: number;
  overflowing: boolean;
}

const FITS: Fit = { scale: 1, overflowing: false };

/** One line of text whose letters shrink until it fits, down to a part of their size. */
export function useShrinkToFit<Text extends HTMLElement>(minScale: number, deps: DependencyList) {
  const element = useRef<Text | null>(null);
  const [fit, setFit] = useState(FITS);
  const [ref] = useState(() => (text: Text | null) => {
    element.current = text;
    if (!text) return;
    const refit = () => {
      const next = fitText(text, minScale);
      setFit((kept) =>
        kept.scale === next.scale && kept.overflowing === next.overflowing ? kept : next,
      );
    };
    refit();
    if (typeof ResizeObserver === 'undefined') return;
    const observer = new ResizeObserver(refit);
    observer.observe(text.parentElement ?? text);
    return () => observer.disconnect();
  });
  const isFirst = useRef(true);
  useEffect(() => {
    if (!isFirst.current && element.current) setFit(fitText(element.current, minScale));
    isFirst.current = false;
  }, [minScale, ...deps]);
  return { ref, style: STYLE, ...fit };
}

export function fitText(text: HTMLElement, minScale: number): Fit {
  text.style.fontSize = '';
  const { fontSize, letterSpacing } = getComputedStyle(text);
  const base = Number.parseFloat(fontSize) > 0 ? Number.parseFloat(fontSize) : DEFAULT_FONT_PX;
  if (!NO_TRACKING.includes(letterSpacing) && Number.parseFloat(letterSpacing) !== 0) {
    console.warn(
      '[useShrinkToFit] letter-spacing is %s on a shrink-to-fit element. Tracking is applied after the fit measures, so the line reports itself wider than it is and truncates.',
      letterSpacing,
    );
  }
  let scale = 1;
  for (let pass = 0; pass < SHRINK_TO_FIT_PASSES && scale > minScale; pass += 1) {
    const { clientWidth, scrollWidth } = text;
    if (clientWidth === 0 || scrollWidth === 0 || scrollWidth <= clientWidth) break;
    scale = Math.max(minScale, (scale * clientWidth) / scrollWidth);
    text.style.fontSize = `${base * scale}px`;
  }
  return { scale, overflowing: text.scrollWidth > text.clientWidth + 0.5 };
}
