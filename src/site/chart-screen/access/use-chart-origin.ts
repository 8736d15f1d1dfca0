import { useCallback, useEffect, useMemo, useState } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { usePackAboard } from '../../tiles/packs/use-pack-aboard.ts';

export interface ChartOrigin {
  /** The user wants the charts that are kept on this device. */
  drawsOffline: boolean;
  packAboard: boolean;
  /** Online charts took their place, because there were none on the device. */
  fellBack: boolean;
  /** The user hasn't put the notice of that away. */
  tellsFallBack: boolean;
  dismiss(): void;
  /** Called after the user has chosen another source for the chart. */
  onChoose(): void;
}

/** Where the user wants the charts from, and what comes of it. */
export function useChartOrigin(userId: string, region: string): ChartOrigin {
  const [drawsOffline, setOffline] = usePreference(PREFERENCES.offlineRender);
  const packAboard = usePackAboard(userId, region);
  const [fallBack, setFallBack] = useState<'none' | 'told' | 'dismissed'>('none');
  useEffect(() => {
    if (!drawsOffline || packAboard !== false) return;
    setOffline(false);
    setFallBack('told');
  }, [drawsOffline, packAboard, setOffline]);
  const dismiss = useCallback(() => setFallBack('dismissed'), []);
  const onChoose = useCallback(() => setFallBack('none'), []);
  return useMemo(
    () => ({
      drawsOffline,
      packAboard: packAboard === true,
      fellBack: fallBack !== 'none',
      tellsFallBack: fallBack === 'told',
      dismiss,
      onChoose,
    }),
    [drawsOffline, packAboard, fallBack, dismiss, onChoose],
  );
}
