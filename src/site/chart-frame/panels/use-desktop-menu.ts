import { useEffect } from 'react';
import { CHART_PANEL_IDS, type ChartPanelId } from '../../../desktop-bridge/chart-panels.ts';
import { readMenuBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { oneOf } from '../../../lib/unknown-values.ts';

/** The desktop application's menu opens the chart's panels for as long as the chart is there. */
export function useDesktopMenu(open: (panel: ChartPanelId) => void): void {
  useEffect(() => {
    const menu = readMenuBridge();
    if (!menu) return;
    const end = menu.onOpenPanel((id) => {
      const panel = oneOf(CHART_PANEL_IDS, id);
      if (panel) open(panel);
    });
    menu.reportSurface('chart');
    return () => {
      end();
      menu.reportSurface('other');
    };
  }, [open]);
}
