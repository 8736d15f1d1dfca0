/*
 * Stacks the messages shown over the chart, in a fixed order. The first three depend on state from
 * here or from the props: being signed out or cut off, a chart source that fell back, and tiles
 * that can be loaded again. The rest are mounted without props. Three of those come through
 * dynamic imports, so their code is not part of this module's own load.
 */
import { useState } from 'react';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { useSignedInIdentity } from '../auth/signed-in-identity.ts';
import { BannerAction, ChartBanner } from '../chart-frame/controls/ChartBanner.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import { CUT_OFF_WORDS, RECONNECT_WORDS } from './access/access-error-words.ts';
import type { ChartOrigin } from './access/use-chart-origin.ts';
import type { TileRecovery } from './access/use-tile-recovery.ts';
import { DisplayBanners } from './DisplayBanners.tsx';
import { SETTINGS_COPY } from './settings/settings-words.ts';

const LostRecords = loadedQuietly(() =>
  import('./kept/LostRecords.tsx').then((module) => module.LostRecords),
);

const WaitingSettings = loadedQuietly(() =>
  import('./kept/WaitingSettings.tsx').then((module) => module.WaitingSettings),
);

const NoSafetyDepth = loadedQuietly(() =>
  import('./NoSafetyDepth.tsx').then((module) => module.NoSafetyDepth),
);

/** Once put away it stays away until the chart is cut off again, or for another reason. */
export function CutOffBanner({ isCutOff }: { isCutOff: boolean }) {
  // Keeps the text that was put away, not a flag. Someone who dismisses the cut-off message and is
  // then signed out gets a different text, which does not match, so the banner shows again.
  const [putAway, setPutAway] = useState<string | null>(null);
  const { session } = useMirlAuth();
  const identity = useSignedInIdentity();
  // A chart under way outlives a sign-in that was ended elsewhere, but not its own restart, maybe out at sea.
  const isSignedOut = !session && !identity;
  // Being signed out wins over being cut off, so one banner at most is shown for both.
  const message = isSignedOut ? CUT_OFF_WORDS.signedOut : isCutOff ? CUT_OFF_WORDS.banner : null;
  // Forgets the dismissal as soon as there is nothing to tell, so the same message can appear next
  // time. Setting state while rendering is allowed here because the condition is false once the
  // value is null; without that check it would loop.
  if (putAway && !message) setPutAway(null);
  if (!message || message === putAway) return null;
  return (
    <ChartBanner
      message={message}
      onDismiss={() => setPutAway(message)}
      dismissLabel={CUT_OFF_WORDS.dismiss}
      testId="chart.cutOff"
    />
  );
}

/** What the user is told over the chart, the most pressing first. */
export function Banners({
  recovery,
  isCutOff,
  origin,
}: {
  /**
   * The reconnect banner appears for the action `prompt` alone; its button loads at once and its
   * dismissal goes back to the recovery.
   */
  recovery: TileRecovery;
  isCutOff: boolean;
  origin: ChartOrigin;
}) {
  return (
    <>
      <CutOffBanner isCutOff={isCutOff} />
      {origin.tellsFallBack && (
        <ChartBanner
          message={SETTINGS_COPY.chartSourceFellBackBanner}
          onDismiss={origin.dismiss}
          dismissLabel={SETTINGS_COPY.chartSourceFellBackDismiss}
          testId="chart.offlineFallback"
        />
      )}
      {recovery.action === 'prompt' && (
        <ChartBanner
          tone="notice"
          message={RECONNECT_WORDS.banner}
          onDismiss={recovery.dismiss}
          dismissLabel={RECONNECT_WORDS.dismiss}
          testId="chart.reconnect"
          action={
            <BannerAction
              label={RECONNECT_WORDS.load}
              spoken={RECONNECT_WORDS.loadSpoken}
              testId="chart.reconnect.load"
              onClick={recovery.loadNow}
            />
          }
        />
      )}
      <LostRecords />
      <WaitingSettings />
      <NoSafetyDepth />
      <DisplayBanners />
    </>
  );
}
