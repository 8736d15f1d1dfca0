import { useState } from 'react';
import {
  formatBearingTrue,
  formatRange,
  NO_VALUE,
} from '../../instruments/position-fix/position-formats.ts';
import { RailPart } from '../chart-frame/RailPart.tsx';
import type { RailClaim } from '../chart-frame/rail-room.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { legKey, markDrift, type NavigationLeg } from './leg.ts';
import { NavigateChip } from './NavigateChip.tsx';
import { NavigatePanel } from './NavigatePanel.tsx';
import { NavigateStrip } from './NavigateStrip.tsx';
import { useStopConfirm } from './StopNavigatingConfirm.tsx';
import { useKnownMarks, useLeg, useNavigationSolution, useRouteFollower } from './use-navigator.ts';

const CHIP: RailClaim = [{ rank: 'way', least: 60 }];
const PANEL: RailClaim = [
  { rank: 'way', least: 62 },
  { rank: 'details', least: 280 },
  { rank: 'room', least: 330 },
];

/** While the boat goes somewhere: how far it is and which way, in full or as a tab. */
export function NavigateDock() {
  const leg = useLeg();
  // Every new leg opens the panel, and closes a question about the one before.
  return leg && <LegDock key={legKey(leg)} leg={leg} />;
}

function LegDock({ leg }: { leg: NavigationLeg }) {
  const readings = useNavigationSolution(leg);
  const marks = useKnownMarks();
  const follower = useRouteFollower();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const [isCollapsed, setCollapsed] = useState(false);
  const isLive = readings.live.kind === 'live';
  const figures = {
    bearing: isLive ? formatBearingTrue(readings.bearingDegreesTrue) : NO_VALUE,
    distance: isLive ? formatRange(readings.distanceMeters, units) : NO_VALUE,
  };
  const question = useStopConfirm(legKey(leg));
  const shown = { leg, readings, figures, isLive };
  const ending = { question, follower };
  return (
    <RailPart steps={isCollapsed ? CHIP : PANEL}>
      {(granted) =>
        isCollapsed ? (
          <NavigateChip {...shown} onExpand={() => setCollapsed(false)} />
        ) : granted < 2 ? (
          <NavigateStrip {...shown} {...ending} />
        ) : (
          <NavigatePanel
            {...shown}
            {...ending}
            isTight={granted < PANEL.length}
            units={units}
            drift={marks && markDrift(leg, marks)}
            onCollapse={() => setCollapsed(true)}
          />
        )
      }
    </RailPart>
  );
}
