import { useEffect, useMemo, useState } from 'react';
import { ChartChrome } from '../chart-frame/ChartChrome.tsx';
import { ChromeLayer } from '../chart-frame/ChromeLayer.tsx';
import type { ChartContext } from '../chart-frame/chart-context.ts';
import { useChartPicture, useChartScreen } from '../chart-frame/chart-screen.ts';
import {
  scaleBandText,
  soundingsUnit,
  type TileStore,
  tilesCompleteness,
} from '../chart-frame/chart-state.ts';
import { chromeSpace } from '../chart-frame/chrome-space.ts';
import { DailyDisclaimerBanner } from '../chart-frame/DailyDisclaimerBanner.tsx';
import { useWasOpened } from '../chart-frame/panels/use-open-panel.ts';
import { useWasRecording } from '../logbook/use-was-recording.ts';
import { MobButton } from '../man-overboard/MobButton.tsx';
import { MobCardPlace } from '../man-overboard/MobCardPlace.tsx';
import { MOB_MARK } from '../man-overboard/mob-mark.ts';
import { ScaleRail } from '../measure/ScaleRail.tsx';
import { useViewMode } from '../own-ship/view-mode.ts';
import { MotionReadout } from '../position/readouts/MotionReadout.tsx';
import { PositionNotices } from '../position/readouts/PositionNotices.tsx';
import { WhereAmICard } from '../position/readouts/WhereAmICard.tsx';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import type { TileJsonNotice } from '../tiles/tile-notice.ts';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import type { ChartOrigin } from './access/use-chart-origin.ts';
import type { TileRecovery } from './access/use-tile-recovery.ts';
import { Banners } from './Banners.tsx';
import { ChartBoot, ChartProgress } from './ChartActivity.tsx';
import { ControlColumn, MenuButton, TopControls, ViewControls } from './Controls.tsx';
import type { useUnderlays } from './use-drawing-choices.ts';

const HeadingTape = loadedQuietly(() =>
  import('../chart-frame/controls/HeadingTape.tsx').then((module) => module.HeadingTape),
);
const ChartFeatures = loadedQuietly(() =>
  import('./ChartFeatures.tsx').then((module) => module.ChartFeatures),
);

export interface ChartFrameProps {
  tiles: TileStore;
  /** The chart can be read. */
  isDrawn: boolean;
  hasProvider: boolean;
  hasMintFailed: boolean;
  drawsPack: boolean;
  origin: ChartOrigin;
  notice: TileJsonNotice | null;
  underlays: ReturnType<typeof useUnderlays>;
  recovery: TileRecovery;
  /** The chart gets no new tiles. */
  isCutOff: boolean;
  reportContext: ChartContext | null;
}

/** Everything around the chart, by its place. */
export function ChartFrame(props: ChartFrameProps) {
  const { tiles, isDrawn, hasProvider, hasMintFailed, drawsPack, notice, underlays } = props;
  const { map, panels, userId } = useChartScreen();
  const { canvas } = useChartPicture();
  const { isHorizon } = useViewMode();
  const [showsScale] = usePreference(PREFERENCES.scaleBar);
  const [showsBand] = usePreference(PREFERENCES.scaleBandChip);
  const [showsMotion] = usePreference(PREFERENCES.instrumentPills);
  const [showsPosition] = usePreference(PREFERENCES.positionBar);
  const [mobMark] = usePreference(MOB_MARK);
  const wasOpened = useWasOpened(panels);
  const wasRecording = useWasRecording(userId);
  const isUsed = wasOpened || wasRecording || mobMark !== null;
  const hasFeatures = useFeaturesDue(isDrawn || hasMintFailed || isUsed);
  const completeness = useMemo(() => tilesCompleteness(tiles), [tiles]);
  const band = scaleBandText(canvas, drawsPack || props.isCutOff);
  const soundings = soundingsUnit(canvas);
  return (
    <>
      {/* Nothing may cover the way back to who fell over board. */}
      {!isDrawn && !hasMintFailed && !mobMark && canvas?.canDraw !== false && (
        <ChartBoot tiles={tiles} hasMintFailed={hasMintFailed} hasProvider={hasProvider} />
      )}
      <ChartChrome
        office={notice?.attribution}
        contextCredit={underlays.credit}
        disclaimerSentence={notice?.disclaimer}
        soundings={soundings}
        scaleBand={showsBand ? band : undefined}
        completeness={completeness}
        banner={
          <Banners recovery={props.recovery} isCutOff={props.isCutOff} origin={props.origin} />
        }
        menu={<MenuButton />}
        topControls={<TopControls />}
        view={<ViewControls />}
        topMiddle={isHorizon && <HeadingTape map={map} />}
        instruments={showsMotion && <MotionReadout />}
        whereAmI={showsPosition && <WhereAmICard />}
        degradations={<PositionNotices />}
        mobStanding={mobMark !== null}
        mobButton={<MobButton />}
        controls={<ControlColumn />}
        scaleBar={showsScale && <ScaleRail map={map} />}
        onMetrics={chromeSpace.set}
      >
        <ChromeLayer layer="daily-banner" anchor="center" inert nightWatch="dailyBanner">
          <DailyDisclaimerBanner enabled={isDrawn} sentence={notice?.disclaimer} />
        </ChromeLayer>
        {hasFeatures && (
          <ChartFeatures
            office={notice?.attribution}
            band={band}
            soundings={soundings}
            offered={underlays.offered}
            origin={props.origin}
            reportContext={props.reportContext}
          />
        )}
        <ChromeLayer layer="progress" anchor="top" inert nightWatch="progress">
          <ChartProgress tiles={tiles} hasMintFailed={hasMintFailed} />
        </ChromeLayer>
        {mobMark && (
          <ChromeLayer layer="mob" anchor="top-leading" nightWatch="mobCard">
            <MobCardPlace />
          </ChromeLayer>
        )}
      </ChartChrome>
    </>
  );
}

/** Alarms and a recording can't wait forever for a chart that doesn't come. */
const LONGEST_WAIT_MS = 10_000;

/** True once the chart screen is used, and from then on. */
function useFeaturesDue(isUsed: boolean): boolean {
  const [isDue, setDue] = useState(isUsed);
  if (isUsed && !isDue) setDue(true);
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), LONGEST_WAIT_MS);
    return () => clearTimeout(timer);
  }, []);
  return isDue;
}
