import { useState } from 'react';
import { SAFETY_DEPTH_WORDS } from '../boats/safety-depth-words.ts';
import { useBoatInForce } from '../boats/use-boat-in-force.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { BannerAction, ChartBanner } from '../chart-frame/controls/ChartBanner.tsx';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';

const WORDS = { boats: 'Boats', dismiss: 'Not now' } as const;

/**
 * Depth shading follows the account, the boat in force doesn't: on a new device nothing is tinted, and
 * the whole sea would look deep enough.
 */
export function NoSafetyDepth() {
  const { userId, panels } = useChartScreen();
  const [isWanted] = usePreference(PREFERENCES.safetyDepthWash);
  const inForce = useBoatInForce(userId);
  const [isPutAway, setPutAway] = useState(false);
  if (isPutAway || !isWanted || inForce.kind === 'unread') return null;
  if (inForce.kind === 'boat' && inForce.basis) return null;
  const missing = inForce.kind === 'boat' ? (inForce.missing ?? 'both') : 'noBoat';
  return (
    <ChartBanner
      message={SAFETY_DEPTH_WORDS.noBasis[missing]}
      onDismiss={() => setPutAway(true)}
      dismissLabel={WORDS.dismiss}
      testId="chart.noSafetyDepth"
      action={
        <BannerAction
          label={WORDS.boats}
          testId="chart.noSafetyDepth.boats"
          onClick={() => panels.open('boats')}
        />
      }
    />
  );
}
