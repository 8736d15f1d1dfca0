import type { MapEventType, Map as RendererMap } from 'maplibre-gl';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { tileOfEvent } from '../../../lib/map/renderer-questions.ts';
import { isCutOff, type ReconnectState } from '../../tiles/reconnect-policy.ts';
import { ServiceReach } from '../../tiles/service-reach.ts';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';

/**
 * Whether the chart gets no new tiles: it was opened out of reach of the tile service, its access has
 * run out, or the network went away under it.
 */
export function useCutOff(
  state: ReconnectState | null,
  map: RendererMap | null,
  { drawsPack, provider }: { drawsPack: boolean; provider: TileTokenProvider | null },
): boolean {
  const [reach, setReach] = useState<ServiceReach | null>(null);
  const hadPack = useRef(false);
  useEffect(() => {
    if (drawsPack) hadPack.current = true;
    if (!map || drawsPack) return;
    const watched = new ServiceReach();
    const ask = () => void watched.ask();
    const noteError = (event: MapEventType['error']) => {
      if (tileOfEvent(event) && !Reflect.get(event.error, 'status')) ask();
    };
    map.on('error', noteError);
    window.addEventListener('offline', ask);
    window.addEventListener('online', ask);
    // The network may have gone while nobody needed it.
    if (hadPack.current) ask();
    setReach(watched);
    return () => {
      setReach(null);
      watched.stop();
      map.off('error', noteError);
      window.removeEventListener('offline', ask);
      window.removeEventListener('online', ask);
    };
  }, [map, drawsPack]);
  const isOutOfReach = useSyncExternalStore(
    reach?.isCutOff.subscribe ?? subscribeToNothing,
    () => reach?.isCutOff.get() ?? false,
  );
  const isCut = isCutOff(state) || isOutOfReach;
  useEffect(() => {
    if (isCut) provider?.noteCutOff();
  }, [isCut, provider]);
  return isCut;
}

const subscribeToNothing = () => () => {};
