import type { Map as RendererMap } from 'maplibre-gl';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import { createTileProbe, createTileStallWatchdog } from '../../../lib/map/tile-stall-watchdog.ts';
import { refreshErroredTiles, trackErroredTiles } from '../../tiles/errored-tiles.ts';
import type { BuildTags, TileTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { onNetworkChange } from '../../tiles/page-signals.ts';
import { tileServiceAnswers } from '../../tiles/service-reach.ts';
import { postBuildTagsToWorker } from '../../tiles/tile-worker.ts';
import { changedBuildTags, createBuildTagSettle, repointBuildTags } from './build-cutover.ts';
import { createGlyphRetry, createTileRetry, wakeFailedTiles } from './failed-loads.ts';
import { markStart } from './staging-trace.ts';

const READY_TICK_MS = 2_000;
const READY_GRACE_MS = 6_000;
const READY_FALLBACK_MS = 15_000;
const ERRORED_TILE_REFRESH_MS = [500, 4_000, 15_000];
const STALL_CHECK_MS = 5_000;
const CUTOVER_POLL_MS = 60_000;

/**
 * Calls back once the map can be drawn on. Its events may stay away, in a tab that is opened in the
 * background for one, so its style is looked at as well.
 */
export function whenMapReady(map: RendererMap, onReady: () => void): () => void {
  const createdAt = Date.now();
  let hasStyleData = false;
  const noteStyleData = () => {
    hasStyleData = true;
  };
  const finish = () => {
    stop();
    onReady();
  };
  const timer = setInterval(() => {
    map.triggerRepaint();
    const age = Date.now() - createdAt;
    if (age < READY_GRACE_MS) return;
    if (!isStyleLoaded(map) && !(hasStyleData && age >= READY_FALLBACK_MS)) return;
    markStart('map-ready-watchdog');
    finish();
  }, READY_TICK_MS);
  const stop = () => {
    clearInterval(timer);
    map.off('style.load', finish);
    map.off('load', finish);
    map.off('styledata', noteStyleData);
  };
  map.on('style.load', finish);
  map.on('load', finish);
  map.on('styledata', noteStyleData);
  return stop;
}

function isStyleLoaded(map: RendererMap): boolean {
  try {
    return map.isStyleLoaded() === true;
  } catch {
    return false;
  }
}

type TileProvider = Pick<TileTokenProvider, 'transformRequest'> &
  Partial<Pick<TileTokenProvider, 'canSign' | 'currentBuildTags' | 'noteRefusal'>>;

/** Keeps the tiles of a chart coming that stays open for days. */
export function guardTiles(
  map: RendererMap,
  provider: TileProvider,
  buildTags: BuildTags,
): () => void {
  const canSign = () => provider.canSign?.() !== false;
  const stops = [
    trackErroredTiles(map, () => provider.noteRefusal?.()),
    wakeFailedTiles(map),
    onNetworkReturn(() => {
      if (canSign() && hasStyle(map)) refreshErroredTiles(map);
    }),
    every(STALL_CHECK_MS, watchStalls(map, provider, canSign)),
    every(STALL_CHECK_MS, retryFailures(map, provider, canSign)),
    every(CUTOVER_POLL_MS, followBuilds(map, provider, buildTags)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function watchStalls(map: RendererMap, provider: TileProvider, canSign: () => boolean) {
  const probe = createTileProbe((url) => provider.transformRequest(url));
  const watchdog = createTileStallWatchdog(map, { ...probe, canSign });
  return () => void watchdog.check();
}

function retryFailures(map: RendererMap, provider: TileProvider, canSign: () => boolean) {
  const retryTiles = createTileRetry(map);
  const retryGlyphs = createGlyphRetry(map, provider.transformRequest);
  return () => {
    if (!canSign()) return;
    retryTiles();
    void retryGlyphs();
  };
}

/** Moves the chart to new builds of its tile sets, which replace the old ones on the service. */
function followBuilds(map: RendererMap, provider: TileProvider, buildTags: BuildTags) {
  const settle = createBuildTagSettle();
  let pinned = buildTags;
  return async () => {
    const offered = provider.currentBuildTags?.();
    const hasSources = hasStyle(map) && Object.keys(pinned).some((set) => map.getSource(set));
    if (!offered || !hasSources) return;
    const changes = settle.ready(changedBuildTags(pinned, offered), Date.now());
    const sets = Object.keys(changes);
    // The stored tiles go with the old build: a line that is gone again would leave no chart at all.
    if (sets.length === 0 || !(await tileServiceAnswers()) || !hasStyle(map)) return;
    pinned = { ...pinned, ...changes };
    postBuildTagsToWorker(pinned);
    try {
      const sources = repointBuildTags(map, changes).join(', ') || 'no source pinned to it';
      console.warn(`[ChartCanvas] new build for ${sets.join(', ')} — ${sources} re-pointed`);
    } catch (error) {
      console.warn('[ChartCanvas] build cutover failed', error);
    }
  };
}

/** Calls back a few times after the network has changed: it seldom works at once. */
function onNetworkReturn(refresh: () => void): () => void {
  let timers: ReturnType<typeof setTimeout>[] = [];
  const cancel = () => timers.forEach(clearTimeout);
  const stop = onNetworkChange(() => {
    cancel();
    timers = ERRORED_TILE_REFRESH_MS.map((ms) => setTimeout(refresh, ms));
  });
  return () => {
    cancel();
    stop();
  };
}

function every(ms: number, act: () => void): () => void {
  const timer = setInterval(act, ms);
  return () => clearInterval(timer);
}
