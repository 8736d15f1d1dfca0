import type { Map as RendererMap } from 'maplibre-gl';
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { pageFunctions } from '../auth/page-functions.ts';
import { createPoiTransport } from '../backend/transports/poi-transport.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { onLineMaybeBack } from '../device/line-back.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import {
  MarinaFinder,
  type MarinaLayerState,
  type MarinaView,
  NO_MARINAS,
} from './marina-finder.ts';

const MarinasContext = createContext<MarinaLayerState>(NO_MARINAS);

export const useMarinas = (): MarinaLayerState => useContext(MarinasContext);

const transport = pageFunctions && createPoiTransport(pageFunctions);

export const HAS_MARINAS = transport !== null;

const SETTLE_MS = 400;

/** Keeps the charted marinas of the view, for the chart, its switch and the card of a place. */
export function MarinasProvider({ children }: { children: ReactNode }) {
  const { map } = useChartScreen();
  const [isOn] = usePreference(PREFERENCES.marinePoi);
  const [layer, setLayer] = useState(NO_MARINAS);
  useEffect(() => {
    if (!map || !isOn || !transport) return;
    const finder = new MarinaFinder(transport, setLayer);
    let settling: ReturnType<typeof setTimeout> | undefined;
    const look = () => void finder.look(viewOf(map));
    const settle = () => {
      clearTimeout(settling);
      settling = setTimeout(look, SETTLE_MS);
    };
    look();
    map.on('moveend', settle);
    const endLooks = onLineMaybeBack(() => void finder.lookAgain(viewOf(map)));
    return () => {
      endLooks();
      clearTimeout(settling);
      map.off('moveend', settle);
      finder.stop();
      setLayer(NO_MARINAS);
    };
  }, [map, isOn]);
  return <MarinasContext value={layer}>{children}</MarinasContext>;
}

function viewOf(map: RendererMap): MarinaView {
  const bounds = map.getBounds();
  return {
    box: [bounds.getWest(), bounds.getSouth(), bounds.getEast(), bounds.getNorth()],
    zoom: map.getZoom(),
  };
}
