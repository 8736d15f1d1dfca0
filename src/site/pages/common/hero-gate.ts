import { isRecord } from '../../../lib/unknown-values.ts';
import { whenIdle } from '../../ui/when-idle.ts';

/** Whether and when a page's live map may start: never before the page itself can be read. */

const NEAR_THE_VIEW = '200px';

/** To try the drawing takes a moment, which the page's first picture must not wait for. */
export const pageHasLoaded = (): Promise<void> =>
  new Promise((resolve) => {
    if (document.readyState === 'complete') resolve();
    else addEventListener('load', () => resolve(), { once: true });
  });

export const heroAllowed = (): boolean => hasWebGl() && !dataSaverOn();

/** Asked once, when a map starts. */
export function prefersReducedMotion(): boolean {
  try {
    return globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false;
  } catch {
    return false;
  }
}

/** Starts once the element is near the view and the browser has nothing else to do. */
export function whenNearAndIdle(element: Element, start: () => void): () => void {
  let isOver = false;
  let cancelIdle = () => {};
  let observer: IntersectionObserver | null = null;
  const whenNear = () => {
    observer?.disconnect();
    observer = null;
    cancelIdle = whenIdle(() => {
      if (isOver) return;
      isOver = true;
      start();
    });
  };
  if (typeof IntersectionObserver === 'undefined') {
    whenNear();
  } else {
    observer = new IntersectionObserver(
      (entries) => {
        if (observer && entries.some(({ isIntersecting }) => isIntersecting)) whenNear();
      },
      { rootMargin: NEAR_THE_VIEW, threshold: 0 },
    );
    observer.observe(element);
  }
  return () => {
    isOver = true;
    observer?.disconnect();
    cancelIdle();
  };
}

/** The drawing context of the trial is given back: a browser has few. */
function hasWebGl(): boolean {
  if (typeof document === 'undefined') return false;
  try {
    const canvas = document.createElement('canvas');
    const context = (canvas.getContext('webgl2') ??
      canvas.getContext('webgl') ??
      canvas.getContext('experimental-webgl')) as WebGLRenderingContext | null;
    context?.getExtension('WEBGL_lose_context')?.loseContext();
    return context !== null;
  } catch {
    return false;
  }
}

function dataSaverOn(): boolean {
  const connection: unknown =
    typeof navigator === 'undefined' ? null : Reflect.get(navigator, 'connection');
  if (!isRecord(connection)) return false;
  return connection.saveData === true || /^(slow-)?2g$/.test(String(connection.effectiveType));
}
