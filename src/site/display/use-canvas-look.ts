import { useMemo } from 'react';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { chartLayerFilter } from './chart-layer-filter.ts';
import type { ChartDisplay } from './use-chart-display.ts';

/** From the deck, depths farther off are only in the way. */
const HORIZON_SOUNDINGS_M = 600;

/** What the display modes ask of the chart itself. */
export function useCanvasLook({ look, nightWatch, symbols }: ChartDisplay, isHorizon: boolean) {
  const [complexity] = usePreference(PREFERENCES.complexity);
  const { thinsDetail } = nightWatch;
  const layerFilter = useMemo(
    () => chartLayerFilter(complexity, thinsDetail, isHorizon),
    [complexity, thinsDetail, isHorizon],
  );
  return {
    palette: look.colourTable,
    still: look.eink !== null,
    symbolFamily: symbols.symbolFamily,
    symbolFamilyAttempt: symbols.symbolFamilyAttempt,
    layerFilter,
    lamps: isHorizon && look.colourTable === 'NIGHT',
    soundingsWithinM: isHorizon ? HORIZON_SOUNDINGS_M : null,
  };
}
