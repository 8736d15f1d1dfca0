import { useState } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import {
  formatBearingTrue,
  formatRange,
  NO_VALUE,
} from '../../veverer/position/position-formats.ts';
import { legKey, markDrift, type NavigationLeg } from './leg.ts';
import { NavigateChip } from './NavigateChip.tsx';
import { NavigatePanel } from './NavigatePanel.tsx';
import { useKnownMarks, useLeg, useLegReadings, useRouteFollower } from './use-navigator.ts';

/** While the boat goes somewhere: how far it is and which way, in full or as a tab. */
export function NavigateDock() {
  const leg = useLeg();
  // Every new leg opens the panel, and closes a question about the one before.
  return leg && <LegDock key={legKey(leg)} leg={leg} />;
}

function LegDock({ leg }: { leg: NavigationLeg }) {
  const readings = useLegReadings(leg);
  const marks = useKnownMarks();
  const follower = useRouteFollower();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const [isCollapsed, setCollapsed] = useState(false);
  const isLive = readings.live.kind === 'live';
  const figures = {
    bearing: isLive ? formatBearingTrue(readings.bearingDegreesTrue) : NO_VALUE,
    distance: isLive ? formatRange(readings.distanceMeters, units) : NO_VALUE,
  };
  const shown = { leg, readings, figures, isLive };
  return isCollapsed ? (
    <NavigateChip {...shown} onExpand={() => setCollapsed(false)} />
  ) : (
    <NavigatePanel
      {...shown}
      units={units}
      drift={marks && markDrift(leg, marks)}
      follower={follower}
      onCollapse={() => setCollapsed(true)}
    />
  );
}
