import type { ChartPanelId } from '../../desktop-bridge/chart-panels.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { ChromeButton } from '../chart-frame/controls/ChromeButton.tsx';
import { ChromeTooltip } from '../chart-frame/controls/ChromeTooltip.tsx';
import { CHROME_CONTROL_NAMES } from '../chart-frame/controls/control-names.ts';
import {
  HorizonButton,
  OrientationButton,
  orientationName,
  useMapStance,
  View3dButton,
} from '../chart-frame/controls/OrientationButton.tsx';
import { isAstray, nextOrientation } from '../chart-frame/controls/orientation.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import type { NightWatchElement } from '../display/night-watch-visibility.ts';
import { MeasureButton } from '../measure/MeasureButton.tsx';
import { describeLocateButton } from '../own-ship/follow/locate-button.ts';
import { useBoatFollower, useFollowState } from '../own-ship/follow/use-follow-boat.ts';
import { TURN_MS, useViewMode } from '../own-ship/view-mode.ts';
import { useBoatPosition, usePositionFact } from '../position/use-boat-position.ts';
import { HAS_SEARCH } from '../search/has-search.ts';
import type { SfName } from '../ui/icons/SfIcon.tsx';
import { useMotionDuration } from '../ui/use-reduced-motion.ts';
import { ExitFullScreenButton } from './ExitFullScreenButton.tsx';

/** A button that opens and closes its panel. */
function PanelButton({
  panel,
  icon,
  entry,
  side,
  anchor,
  nightWatch,
  testId,
}: {
  panel: ChartPanelId;
  icon: SfName;
  entry: keyof typeof CHROME_CONTROL_NAMES;
  side: 'leading' | 'trailing';
  anchor: 'top' | 'bottom';
  nightWatch: NightWatchElement;
  testId?: string;
}) {
  const { panels } = useChartScreen();
  const isOpen = useIsOpen(panels, panel);
  const { name, description } = CHROME_CONTROL_NAMES[entry];
  return (
    <ChromeTooltip description={description} side={side} anchor={anchor} nightWatch={nightWatch}>
      {(tipId) => (
        <ChromeButton
          icon={icon}
          label={name}
          describedBy={tipId}
          aria-expanded={isOpen}
          data-testid={testId}
          onClick={() => panels.toggle(panel)}
        />
      )}
    </ChromeTooltip>
  );
}

export const MenuButton = () => (
  <PanelButton
    panel="menu"
    icon="line.3.horizontal"
    entry="menu"
    side="trailing"
    anchor="top"
    nightWatch="menuButton"
    testId="chart.menuButton"
  />
);

/** Goes to the boat and stays with her, asking for her position first when there is none. */
function LocateButton() {
  const position = useBoatPosition();
  const follower = useBoatFollower();
  const state = useFollowState(follower);
  const describe = () => describeLocateButton(state, position.get(), position.ownSwitch);
  usePositionFact(position, () => describe().entry);
  const { entry, face, isAvailable } = describe();
  const { name, description } = CHROME_CONTROL_NAMES[entry];
  const press = () => {
    if (describe().turnsOn) position.turnOn();
    follower.toggle();
  };
  return (
    <ChromeTooltip description={description} side="trailing" anchor="top" nightWatch="locateButton">
      {(tipId) => (
        <ChromeButton
          icon="location.circle"
          label={name}
          describedBy={tipId}
          className="mirl-locate"
          aria-pressed={face !== undefined}
          data-face={face}
          data-testid="chart.locate"
          disabled={!isAvailable}
          onClick={press}
        />
      )}
    </ChromeTooltip>
  );
}

/** Puts a chart back that was turned or tilted by hand, before it offers another way up. */
function OrientationControl() {
  const { map } = useChartScreen();
  const { orientation, setOrientation, course, is3d } = useViewMode();
  const stance = useMapStance(map);
  const duration = useMotionDuration();
  const isMoved = isAstray(orientation, is3d, stance);
  const { name, description } = isMoved
    ? CHROME_CONTROL_NAMES.orientationAstray
    : orientationName(orientation, course);
  const putBack = () =>
    map?.easeTo({ bearing: 0, ...(!is3d && { pitch: 0 }), duration: duration(TURN_MS) });
  return (
    <ChromeTooltip
      description={description}
      side="trailing"
      anchor="top"
      nightWatch="orientationButton"
    >
      {(tipId) => (
        <OrientationButton
          label={name}
          mode={orientation}
          onClick={isMoved ? putBack : () => setOrientation(nextOrientation(orientation))}
          courseDegreesTrue={course}
          bearing={stance.bearing}
          describedBy={tipId}
        />
      )}
    </ChromeTooltip>
  );
}

/** How the chart is turned and tilted. */
export function TopControls() {
  const { is3d, set3d, isHorizon, setHorizon } = useViewMode();
  const names = CHROME_CONTROL_NAMES;
  return (
    <>
      <LocateButton />
      <OrientationControl />
      <ChromeTooltip
        description={names[is3d ? 'view3dOn' : 'view3dOff'].description}
        side="trailing"
        anchor="top"
        nightWatch="view3dButton"
      >
        {(tipId) => <View3dButton on={is3d} onChange={set3d} describedBy={tipId} />}
      </ChromeTooltip>
      {is3d && (
        <ChromeTooltip
          description={names[isHorizon ? 'horizonOn' : 'horizonOff'].description}
          side="trailing"
          anchor="top"
          nightWatch="horizonButton"
        >
          {(tipId) => <HorizonButton on={isHorizon} onChange={setHorizon} describedBy={tipId} />}
        </ChromeTooltip>
      )}
    </>
  );
}

export const ViewControls = () => (
  <>
    <ExitFullScreenButton />
    <PanelButton
      panel="settings"
      icon="slider.horizontal.3"
      entry="settings"
      side="leading"
      anchor="top"
      nightWatch="settingsButton"
      testId="chart.settingsButton"
    />
  </>
);

/** What is done with the chart, in reach of the thumb. */
export const ControlColumn = () => (
  <>
    {HAS_SEARCH && (
      <PanelButton
        panel="search"
        icon="magnifyingglass"
        entry="search"
        side="leading"
        anchor="bottom"
        nightWatch="searchButton"
        testId="chart.searchButton"
      />
    )}
    <PanelButton
      panel="position"
      icon="scope"
      entry="whereAmI"
      side="leading"
      anchor="bottom"
      nightWatch="whereAmIButton"
      testId="chart.whereAmIButton"
    />
    <MeasureButton />
    <PanelButton
      panel="layers"
      icon="square.3.layers.3d"
      entry="layers"
      side="leading"
      anchor="bottom"
      nightWatch="layersButton"
    />
  </>
);
