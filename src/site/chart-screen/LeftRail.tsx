import { useAis } from '../ais/ais-context.tsx';
import { useChartPicture, useChartScreen } from '../chart-frame/chart-screen.ts';
import { MeasureChip } from '../measure/MeasureChip.tsx';
import { NavigateDock } from '../navigation/NavigateDock.tsx';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { TideRail } from '../tides/TideRail.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import type { PanelsProps } from './Panels.tsx';

// Only the desktop application hears other vessels.
const AisTab = loadedQuietly(() => import('../ais/tab/AisTab.tsx').then((module) => module.AisTab));
const AisRailCard = loadedQuietly(() =>
  import('../ais/cards/AisCardPlace.tsx').then((module) => module.AisRailCard),
);

/** What the features put into the rail on the leading side, from top to bottom. */
export function LeftRail({ soundings = 'M' }: Pick<PanelsProps, 'soundings'>) {
  const { isIdle } = useChartScreen();
  const { center } = useChartPicture();
  const { lookout } = useAis();
  const [showsTide] = usePreference(PREFERENCES.tideReadout);
  return (
    <>
      {lookout && <AisRailCard />}
      {isIdle && (
        <TideRail
          lat={center?.lat ?? null}
          lon={center?.lon ?? null}
          unit={soundings}
          enabled={showsTide}
        />
      )}
      <MeasureChip />
      <NavigateDock />
      {lookout && <AisTab />}
    </>
  );
}
