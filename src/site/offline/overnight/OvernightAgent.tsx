/*
 * Renders nothing and only ties the agent to the page: it starts once a bridge, endpoints and a
 * user are all there. The agent's stop function is the effect's cleanup, so a change of user ends
 * the old agent before another starts.
 */
import { useEffect } from 'react';
import { readOvernightBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { pageOfflineEndpoints } from '../service/endpoints.ts';
import { createOfflineTransport } from '../service/offline-transport.ts';
import { startOvernightAgent } from './overnight-agent.ts';

/** Serves the application's own downloads while the chart is open. */
export function OvernightAgent() {
  const { userId } = useChartScreen();
  useEffect(() => {
    const bridge = readOvernightBridge();
    if (!bridge || !pageOfflineEndpoints || !userId) return;
    const transport = createOfflineTransport(pageOfflineEndpoints, userId);
    return startOvernightAgent({ platform: hostPlatform, userId, transport }, bridge);
  }, [userId]);
  return null;
}
