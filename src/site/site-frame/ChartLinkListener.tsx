import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { readChartLinksBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { chartLinkToRoute } from '../addresses/chart-address.ts';

/** Follows the chart links that the desktop application hands on; subscribing tells it we are ready. */
export function ChartLinkListener() {
  const navigate = useNavigate();
  const goTo = useEffectEvent((path: string) => void navigate(path));
  useEffect(
    () =>
      readChartLinksBridge()?.subscribe((link) => {
        const path = chartLinkToRoute(link);
        if (path) goTo(path);
      }),
    [],
  );
  return null;
}
