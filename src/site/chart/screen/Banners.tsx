/*
 * Offers to load the chart source again while the recovery asks for it, and puts the display's own
 * banners after that. The state and both answers, dismissing and loading now, belong to
 * `recovery`; nothing is remembered here.
 */
import { DisplayBanners } from '../../display/DisplayBanners.tsx';
import type { TileRecovery } from '../access/use-tile-recovery.ts';
import { BannerAction, ChartBanner } from '../controls/ChartBanner.tsx';
import { SETTINGS_COPY } from '../settings/settings-words.ts';

/** What the user is told over the chart, the most pressing first. */
export function Banners({ recovery }: { recovery: TileRecovery }) {
  // The order here is the order of urgency. Any other `action` than 'prompt' leaves only the
  // display's banners.
  return (
    <>
      {recovery.action === 'prompt' && (
        <ChartBanner
          tone="notice"
          message={SETTINGS_COPY.chartSourceReconnectBanner}
          onDismiss={recovery.dismiss}
          dismissLabel={SETTINGS_COPY.chartSourceReconnectDismiss}
          testId="chart.reconnect"
          action={
            <BannerAction
              label={SETTINGS_COPY.chartSourceReconnectLoad}
              spoken={SETTINGS_COPY.chartSourceReconnectLoadSpoken}
              testId="chart.reconnect.load"
              onClick={recovery.loadNow}
            />
          }
        />
      )}
      <DisplayBanners />
    </>
  );
}
