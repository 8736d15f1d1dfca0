import type { Map as RendererMap } from 'maplibre-gl';
import { BackOff } from '../../../lib/map/back-off.ts';
import {
  failedGlyphRange,
  hasStyle,
  tileStatesInView,
} from '../../../lib/map/renderer-internals.ts';
import type { RequestTransform } from '../../../lib/map/tile-stall-watchdog.ts';
import { refreshErroredTiles } from '../../tiles/errored-tiles.ts';

/**
 * Asks again for tiles that failed while the network seemed to be there: a router that stays up says
 * nothing of the line behind it. To be called from time to time.
 */
export function createTileRetry(map: RendererMap): () => void {
  const backOff = new BackOff();
  return () => {
    const states = tileStatesInView(map);
    if (states.includes('errored')) {
      if (!backOff.isDue(Date.now())) return;
      backOff.wait(Date.now());
      refreshErroredTiles(map);
    } else if (states.every((state) => state === 'loaded')) {
      backOff.reset();
    }
  };
}

/**
 * Loads letters that failed once their service answers; until then they are drawn in another font.
 * To be called from time to time.
 */
export function createGlyphRetry(
  map: RendererMap,
  transform: RequestTransform,
  fetcher: typeof fetch = (...request) => fetch(...request),
): () => Promise<void> {
  const backOff = new BackOff();
  return async () => {
    if (!hasStyle(map) || !backOff.isDue(Date.now())) return;
    const failed = await failedGlyphRange(map);
    const template = failed && hasStyle(map) && map.getGlyphs();
    if (!template) return;
    backOff.wait(Date.now());
    const { fontstack, range } = failed;
    const url = template.replace('{fontstack}', fontstack).replace('{range}', range);
    const request = transform(url);
    const answer = await fetcher(request?.url ?? url, { headers: request?.headers }).catch(
      () => null,
    );
    await answer?.body?.cancel();
    if (!answer?.ok || !hasStyle(map)) return;
    backOff.reset();
    // The renderer forgets all letters, and lays out the words on the chart anew.
    map.setGlyphs(template);
  };
}
