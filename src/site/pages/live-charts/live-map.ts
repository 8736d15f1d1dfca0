import './live-map.css';
import {
  type MapOptions,
  Map as RendererMap,
  NavigationControl as ZoomControl,
} from '../../../lib/map/renderer.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';

export { type RendererMap, ZoomControl };

type LiveMapOptions = Omit<MapOptions, 'container' | 'style'> & {
  element: HTMLElement;
  /** The browser took its drawing context away. */
  onLost: () => void;
};

/** A map of the site's pages, over the dark basemap. Throws where none can be made. */
export function openLiveMap({ element, onLost, ...options }: LiveMapOptions) {
  const map = new RendererMap({
    container: element,
    style: BUILD_SETTINGS.basemapStyle,
    attributionControl: false,
    refreshExpiredTiles: false,
    ...options,
  });
  let isOver = false;
  const repaint = () => {
    if (!document.hidden) map.triggerRepaint();
  };
  // What doesn't come isn't drawn, and the credits don't name it.
  map.on('error', () => undefined);
  map.on('webglcontextlost', () => {
    if (!isOver) onLost();
  });
  map.on('sourcedata', ({ isSourceLoaded }) => {
    if (isSourceLoaded) map.triggerRepaint();
  });
  document.addEventListener('visibilitychange', repaint);
  const close = () => {
    isOver = true;
    document.removeEventListener('visibilitychange', repaint);
    map.remove();
  };
  return { map, close };
}

/** Whether any of the source layers has come with something in it. */
export function holdsFeatures(
  map: RendererMap,
  source: string,
  sourceLayers: readonly string[],
): boolean {
  try {
    return sourceLayers.some(
      (sourceLayer) => map.querySourceFeatures(source, { sourceLayer }).length > 0,
    );
  } catch {
    return false;
  }
}
