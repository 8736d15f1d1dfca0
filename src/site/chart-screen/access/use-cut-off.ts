import type { MapEventType, Map as RendererMap } from 'maplibre-gl';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { tileOfEvent } from '../../../lib/map/renderer-questions.ts';
import { isCutOff, type ReconnectState } from '../../tiles/reconnect-policy.ts';
import { ServiceReach } from '../../tiles/service-reach.ts';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';

/** Longer than a device takes to change from one network to another. */
const GAP_MS = 20_000;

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
  const [hasGaps, setGaps] = useState(false);
  const hadPack = useRef(false);
  const lacksAccess = useEffectEvent(() => isCutOff(state));
  useEffect(() => {
    if (drawsPack) hadPack.current = true;
    if (!map || drawsPack) return;
    // What an earlier watch learned late is no news of this one.
    setGaps(false);
    const watched = new ServiceReach();
    const ask = () => void watched.ask();
    const noteError = async (event: MapEventType['error']) => {
      if (!tileOfEvent(event)) return;
      if (!Reflect.get(event.error, 'status')) await watched.ask();
      // While the service is there, the tile comes with the next try.
      if (lacksAccess() || watched.isCutOff.get()) setGaps(true);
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
  useEffect(() => (isCut ? () => setGaps(false) : undefined), [isCut]);
  useEffect(() => {
    // What is drawn may be newer than the charts on the device: they are for what stays missing.
    if (!isCut || !hasGaps) return;
    const timer = setInterval(() => provider?.noteCutOff(), GAP_MS);
    return () => clearInterval(timer);
  }, [isCut, hasGaps, provider]);
  return isCut;
}

const subscribeToNothing = () => () => {};
