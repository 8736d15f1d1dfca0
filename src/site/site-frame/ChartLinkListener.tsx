import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { readChartLinksBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { chartLinkToRoute } from '../addresses/chart-address.ts';

/** Follows the chart links that the desktop application hands on; subscribing tells it we are ready. */
export function ChartLinkListener() {
  const navigate = useNavigate();
  const latest = useRef(navigate);
  latest.current = navigate;
  useEffect(
    () =>
      readChartLinksBridge()?.subscribe((link) => {
        const path = chartLinkToRoute(link);
        if (path) latest.current(path);
      }),
    [],
  );
  return null;
}
