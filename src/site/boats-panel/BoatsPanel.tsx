import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { BoatGarage } from './BoatGarage.tsx';
import { SETTINGS_SYNC_HREF } from './GarageSyncLine.tsx';

/** The boats, beside the chart that goes by one of them. */
export function BoatsPanel() {
  const { userId, goToPage } = useChartScreen();
  return (
    <BoatGarage
      signedIn
      userId={userId}
      inPanel
      onOpenSyncSettings={() => goToPage(SETTINGS_SYNC_HREF)}
    />
  );
}
