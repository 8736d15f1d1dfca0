type OnStep = (event: PopStateEvent) => void;

let hold: OnStep | null = null;

/**
 * Told of each step through the browser's history before the router is. The page loads this first, since
 * a window calls its listeners in the order in which they came.
 */
export function holdSteps(onStep: OnStep): () => void {
  hold = onStep;
  return () => {
    if (hold === onStep) hold = null;
  };
}

globalThis.addEventListener?.('popstate', (event) => hold?.(event));
