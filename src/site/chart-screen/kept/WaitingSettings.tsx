import { useState } from 'react';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { BannerAction, ChartBanner } from '../../chart-frame/controls/ChartBanner.tsx';
import { useAccountValue } from '../../records/use-account-value.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { SettingsStore } from '../../sync/settings/settings-store.ts';

const ANSWER_PAGE = '/account#settings-sync';

const WORDS = {
  message:
    'A safety setting was chosen on another device, and is not in force here until you say so.',
  answer: 'Answer',
  dismiss: 'Not now',
} as const;

const store = new SettingsStore(hostPlatform);

/** Leads to the safety settings that another device has changed: the chart can't apply them by itself. */
export function WaitingSettings() {
  const { userId, goToPage } = useChartScreen();
  const { reviews, heldBoats } = useAccountValue(store.watchFacts, userId, store.noFacts);
  const [isPutAway, setPutAway] = useState(false);
  if (isPutAway || reviews.length + heldBoats.length === 0) return null;
  return (
    <ChartBanner
      tone="notice"
      message={WORDS.message}
      onDismiss={() => setPutAway(true)}
      dismissLabel={WORDS.dismiss}
      testId="chart.waitingSettings"
      action={
        <BannerAction
          label={WORDS.answer}
          testId="chart.waitingSettings.answer"
          onClick={() => goToPage(ANSWER_PAGE)}
        />
      }
    />
  );
}
