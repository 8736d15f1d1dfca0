import type { Map as RendererMap } from 'maplibre-gl';
import { BackOff } from '../../../lib/map/back-off.ts';
import {
  failedGlyphRange,
  hasStyle,
  tileStatesInView,
} from '../../../lib/map/renderer-questions.ts';
import type { RequestTransform } from '../../../lib/map/tile-stall-watchdog.ts';
import { refreshErroredTiles } from '../../tiles/errored-tiles.ts';

/** How long one tile after the other is asked for often. */
const HOPEFUL_MS = 10 * 60_000;
const SELDOM_MS = 30_000;

/**
 * Asks again for tiles that failed while the network seemed to be there: a router that stays up says
 * nothing of the line behind it. After a first time for all, one tile is asked for on behalf of the
 * others. To be called from time to time.
 */
export function createTileRetry(map: RendererMap): () => void {
  let failedSince: number | null = null;
  let askedAt = 0;
  return () => {
    const states = tileStatesInView(map);
    const now = Date.now();
    if (states.includes('errored')) {
      const isFirst = failedSince === null;
      failedSince ??= now;
      if (now - failedSince >= HOPEFUL_MS && now - askedAt < SELDOM_MS) return;
      askedAt = now;
      refreshErroredTiles(map, isFirst ? undefined : 1);
    } else if (states.every((state) => state === 'loaded')) {
      failedSince = null;
    }
  };
}

/** The first failed tile that comes after all has the others asked for at once. */
export function wakeFailedTiles(map: RendererMap): () => void {
  const failed = new WeakSet<object>();
  const noteFailure = (event: object) => {
    const tile = tileObjectOfEvent(event);
    if (tile) failed.add(tile);
  };
  const noteData = (event: object) => {
    const tile = tileObjectOfEvent(event);
    if (tile && failed.delete(tile)) refreshErroredTiles(map);
  };
  map.on('error', noteFailure);
  map.on('sourcedata', noteData);
  return () => {
    map.off('error', noteFailure);
    map.off('sourcedata', noteData);
  };
}

const tileObjectOfEvent = (event: object): object | null => {
  const tile: unknown = Reflect.get(event, 'tile');
  return typeof tile === 'object' ? tile : null;
};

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
