import { useMemo } from 'react';
import { chartDataCredits } from '../../portrayal/catalogue/tile-credits.ts';
import {
  BASE_TILE_SET,
  LAND_TILE_SET,
  RELIEF_TILE_SET,
} from '../../portrayal/catalogue/tile-sets.ts';
import { useBoatInForce } from '../boats/use-boat-in-force.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import type { TokenGetter } from '../tiles/tile-notice.ts';
import { useTilesetAvailability } from './access/use-tile-json.ts';

/** The layers under the chart that the user wants and the tile service gives. */
export function useUnderlays(getToken: TokenGetter | null, hasBaseBundle: boolean) {
  const [wantsLand] = usePreference(PREFERENCES.landLayers);
  const [wantsRelief] = usePreference(PREFERENCES.relief);
  const [wantsBase] = usePreference(PREFERENCES.worldBase);
  const offersLand = useTilesetAvailability(getToken, LAND_TILE_SET) !== 'unavailable';
  const offersRelief = useTilesetAvailability(getToken, RELIEF_TILE_SET) !== 'unavailable';
  const offersBase = useTilesetAvailability(getToken, BASE_TILE_SET) !== 'unavailable';
  return useMemo(() => {
    const land = wantsLand && offersLand;
    const shown = {
      land,
      relief: land && wantsRelief && offersRelief,
      base: wantsBase && offersBase,
    };
    const credit = chartDataCredits({ ...shown, baseEmbedded: hasBaseBundle }) ?? undefined;
    return { shown, credit, offered: { land: offersLand, relief: offersRelief, base: offersBase } };
  }, [wantsLand, wantsRelief, wantsBase, offersLand, offersRelief, offersBase, hasBaseBundle]);
}

export function useSymbolScales() {
  const [landLabels] = usePreference(PREFERENCES.landLabelScale);
  const [waterLabels] = usePreference(PREFERENCES.waterLabelScale);
  const [depthNumbers] = usePreference(PREFERENCES.depthNumberScale);
  const [chartIcons] = usePreference(PREFERENCES.chartIconScale);
  const [waypoints] = usePreference(PREFERENCES.waypointScale);
  const symbolScales = useMemo(
    () => ({ landLabels, waterLabels, depthNumbers, chartIcons }),
    [landLabels, waterLabels, depthNumbers, chartIcons],
  );
  return { symbolScales, waypoints };
}

/** What is tinted as too shallow, by the boat that is in force now. */
export function useSafetyWash(userId: string) {
  const [enabled] = usePreference(PREFERENCES.safetyDepthWash);
  const boat = useBoatInForce(userId);
  return useMemo(
    () => ({ enabled, basis: boat.kind === 'boat' ? boat.basis : null }),
    [enabled, boat],
  );
}
