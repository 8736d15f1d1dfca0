/*
 * Keeps one chart map alive in a container while tile access is minted, and replaces it when the
 * access or region changes. The canDraw flag steers recovery: it turns false when no map can be
 * made or a lost context stays lost, which removes the map. A timer then looks for graphics and
 * turns it true again, which makes the first effect build a new map. Changed settings are applied
 * to the running map and don't rebuild it.
 */
import {
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import type { TileTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { ChartMap, type ChartMapOptions, type ChartMapState, type MapView } from './chart-map.ts';
import type { ChartSettings } from './chart-settings.ts';
import { hasGraphics } from './graphics.ts';
import type { TileAccessState } from './use-tile-access.ts';

/** A context that is lost for an ordinary reason comes back within this time. */
const RESTORE_MS = 3_000;
const TRY_AGAIN_MS = 5_000;

interface ChartMapRequest {
  container: RefObject<HTMLElement | null>;
  access: TileAccessState;
  provider: TileTokenProvider;
  region: string;
  settings: ChartSettings;
  initialView: MapView | null;
  hasControls: boolean;
  onTileProgress(progress: TileProgress | null): void;
}

/** The chart's map while there is access to tiles; it follows the settings. */
export function useChartMap(request: ChartMapRequest): {
  chart: ChartMap | null;
  state: ChartMapState | null;
  /** False while the browser gives the page no graphics; the map comes back by itself. */
  canDraw: boolean;
} {
  const { access, region, settings } = request;
  const [chart, setChart] = useState<ChartMap | null>(null);
  const [canDraw, setCanDraw] = useState(true);
  // Lets the effect read the newest request without depending on it, so a new callback or initial
  // view alone doesn't rebuild the map.
  const latest = useEffectEvent(() => request);
  /** Where the last map was looking, for the one that takes its place. */
  const lastView = useRef<{ source: string; view: MapView } | null>(null);

  useEffect(() => {
    const { container, provider, initialView, hasControls, onTileProgress } = latest();
    if (access.kind !== 'minted' || !container.current || !canDraw) return;
    const source = `${provider.key} ${region}`;
    // The old view is reused only for the same provider key and region; after a change of region
    // the map starts from initialView.
    const carried = lastView.current?.source === source ? lastView.current.view : null;
    const created = makeMap({
      container: container.current,
      supply: { region, access: access.access },
      provider,
      settings: latest().settings,
      view: carried ?? initialView,
      hasControls,
      onTileProgress,
    });
    if (!created) {
      setCanDraw(false);
      return;
    }
    setChart(created);
    const stopWatching = whenNotRestored(created, () => setCanDraw(false));
    return () => {
      stopWatching();
      // The view has to be read before remove() ends the map. It also survives a loss of graphics,
      // since the ref outlives the map.
      lastView.current = { source, view: created.view() };
      setChart(null);
      created.remove();
      onTileProgress(null);
    };
  }, [access, region, canDraw]);

  useEffect(() => {
    if (canDraw) return;
    const timer = setInterval(() => hasGraphics() && setCanDraw(true), TRY_AGAIN_MS);
    return () => clearInterval(timer);
  }, [canDraw]);

  // Runs for a new chart too, so settings that changed while it was being made still reach it.
  useEffect(() => chart?.apply(settings), [chart, settings]);

  const state = useSyncExternalStore(
    chart ? chart.state.subscribe : subscribeToNothing,
    () => chart?.state.get() ?? null,
  );
  return { chart, state, canDraw };
}

/** Null when the browser gives the page no graphics. */
function makeMap(options: ChartMapOptions): ChartMap | null {
  try {
    return new ChartMap(options);
  } catch (failure) {
    // A failure counts as missing graphics only if the check agrees; any other error is passed on.
    // The container is emptied so that the next attempt doesn't start among leftovers.
    if (hasGraphics()) throw failure;
    options.container.replaceChildren();
    return null;
  }
}

/**
 * Waits out short losses: a context lost at 0 s and restored at 2 s changes nothing, while one
 * still lost at 3 s runs act. The returned function also clears the timer, so a removed map can't
 * switch off its successor.
 */
function whenNotRestored({ map }: Pick<ChartMap, 'map'>, act: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const lost = () => {
    clearTimeout(timer);
    timer = setTimeout(act, RESTORE_MS);
  };
  const restored = () => clearTimeout(timer);
  map.on('webglcontextlost', lost);
  map.on('webglcontextrestored', restored);
  return () => {
    clearTimeout(timer);
    map.off('webglcontextlost', lost);
    map.off('webglcontextrestored', restored);
  };
}

/**
 * Defined once outside the hook, because a new function on each render would make React subscribe
 * again.
 */
const subscribeToNothing = () => () => {};
