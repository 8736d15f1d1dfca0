import type { Map as RendererMap } from 'maplibre-gl';
import {
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { refreshErroredTiles } from '../../tiles/errored-tiles.ts';
import {
  type ReconnectState,
  type RecoveryAction,
  tileRecoveryPlan,
} from '../../tiles/reconnect-policy.ts';
import { tileServiceAnswers } from '../../tiles/service-reach.ts';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';

export interface ReconnectStore {
  subscribe(listener: () => void): () => void;
  read(userId: string, region: string): ReconnectState | null;
  settle(userId: string, region: string): void;
}

export interface TileRecovery {
  state: ReconnectState | null;
  action: RecoveryAction;
  /** Changes when the map is to be built anew. */
  rebuildEpoch: number;
  /** Leaves the charts on the device, unless the line has gone again since. */
  loadNow(): Promise<void>;
  dismiss(): void;
}

/** Brings the chart up to date once the tile service can be reached again. */
export function useTileRecovery(
  {
    reconnect: store,
    provider,
  }: { reconnect: ReconnectStore | null; provider: Pick<TileTokenProvider, 'noteCutOff'> | null },
  userId: string,
  region: string,
  map: RendererMap | null,
): TileRecovery {
  const state = useSyncExternalStore(
    store?.subscribe ?? subscribeToNothing,
    () => store?.read(userId, region) ?? null,
  );
  const action = tileRecoveryPlan(state);
  const [rebuildEpoch, setRebuildEpoch] = useState(0);
  const acted = useRef<ReconnectState | null>(null);
  const rebuild = useCallback(() => setRebuildEpoch((epoch) => epoch + 1), []);
  const loadNow = useCallback(async () => {
    if (await tileServiceAnswers()) rebuild();
    else provider?.noteCutOff();
  }, [rebuild, provider]);
  const settle = useCallback(() => store?.settle(userId, region), [store, userId, region]);
  const refetch = useEffectEvent(() => refreshErroredTiles(map));

  useEffect(() => {
    if (!state || acted.current === state || action === 'none' || action === 'retry-card') return;
    acted.current = state;
    if (action === 'refetch' || action === 'prompt') refetch();
    if (action === 'rebuild') rebuild();
    if (action === 'refetch' || action === 'settle') settle();
  }, [state, action, rebuild, settle]);
  return { state, action, rebuildEpoch, loadNow, dismiss: settle };
}

/** Asks for access once more when there is somebody to ask again. */
export function MintRetryOnReconnect({
  state,
  retry,
}: {
  state: ReconnectState | null;
  retry(): void;
}): null {
  const acted = useRef<ReconnectState | null>(null);
  useEffect(() => {
    if (!state || acted.current === state || tileRecoveryPlan(state) !== 'retry-card') return;
    acted.current = state;
    retry();
  }, [state, retry]);
  return null;
}

const subscribeToNothing = () => () => {};
