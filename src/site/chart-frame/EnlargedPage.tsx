import { useSyncExternalStore } from 'react';

/** Up to here everything stays in sight. */
const HARDLY_LARGER = 1.1;

/**
 * Lies on the chart while the page itself is enlarged, and leaves the fingers to the browser: the chart
 * would take them for its own, and nothing would bring back the controls that are out of sight.
 */
export function EnlargedPage() {
  const isEnlarged = useSyncExternalStore(
    subscribe,
    () => (window.visualViewport?.scale ?? 1) > HARDLY_LARGER,
  );
  return isEnlarged && <div className="mirl-enlarged-page" />;
}

function subscribe(listener: () => void): () => void {
  window.visualViewport?.addEventListener('resize', listener);
  return () => window.visualViewport?.removeEventListener('resize', listener);
}
