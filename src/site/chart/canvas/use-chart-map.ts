/*
 * Ties the life of a ChartMap to a React component. One effect creates the map once access is
 * minted and the container exists, and removes it when access or region changes; a second hands it
 * the settings, and the map's own store supplies the returned state. A ref carries the last view
 * from one map to the next.
 */
import { type RefObject, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import type { TileTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { ChartMap, type ChartMapState, type MapView } from './chart-map.ts';
import type { ChartSettings } from './chart-settings.ts';
import type { TileAccessState } from './use-tile-access.ts';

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
} {
  const { access, region, settings } = request;
  const [chart, setChart] = useState<ChartMap | null>(null);
  // Lets the effect below read the newest request without depending on it. A changed `initialView`
  // or `hasControls` therefore builds no new map and counts only for the next one.
  const latest = useRef(request);
  latest.current = request;
  /** Where the last map was looking, for the one that takes its place. */
  const lastView = useRef<{ source: string; view: MapView } | null>(null);

  useEffect(() => {
    const { container, provider, initialView, hasControls, onTileProgress } = latest.current;
    if (access.kind !== 'minted' || !container.current) return;
    const source = `${provider.key} ${region}`;
    // New access to the same provider and region goes on where the user was looking; another
    // region starts from `initialView`.
    const carried = lastView.current?.source === source ? lastView.current.view : null;
    const created = new ChartMap({
      container: container.current,
      supply: { region, access: access.access },
      provider,
      settings: latest.current.settings,
      view: carried ?? initialView,
      hasControls,
      onTileProgress,
    });
    setChart(created);
    // The view is read before the map is removed, and the progress is cleared last, so that none
    // of the old map's is left standing.
    return () => {
      lastView.current = { source, view: created.view() };
      setChart(null);
      created.remove();
      onTileProgress(null);
    };
  }, [access, region]);

  // Runs for each new chart as well as for each change of settings.
  useEffect(() => chart?.apply(settings), [chart, settings]);

  const state = useSyncExternalStore(
    chart ? chart.state.subscribe : subscribeToNothing,
    () => chart?.state.get() ?? null,
  );
  return { chart, state };
}

/**
 * Kept outside the hook: React subscribes anew whenever it is given a different subscribe
 * function.
 */
const subscribeToNothing = () => () => {};
