import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { chartLinkToRoute } from '../chart-address.ts';
import { readChartLinksBridge } from '../sync/desktop-bridge.ts';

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
