/*
 * Gathers the state of the chart screen, tiles, preferences and overboard mark, and fills the
 * slots of ChartChrome with it. Tile progress and the canvas state are condensed into one activity
 * summary, which serves both the boot screen and the activity bar. Parts that the first picture
 * can do without are loaded separately and mounted under their own conditions. The metrics of the
 * chrome flow back out into `chromeSpace`.
 */
import { useMemo, useState, useSyncExternalStore } from 'react';
import { useAis } from '../../ais/ais-context.tsx';
import { NavigateDock } from '../../boat/navigation/NavigateDock.tsx';
import { MobCard } from '../../boat/overboard/MobCard.tsx';
import { MOB_MARK } from '../../boat/overboard/mob-mark.ts';
import { MotionReadout } from '../../boat/readouts/MotionReadout.tsx';
import { PositionNotices } from '../../boat/readouts/PositionNotices.tsx';
import { WhereAmICard } from '../../boat/readouts/WhereAmICard.tsx';
import { RecordingBar } from '../../logbook/RecordingBar.tsx';
import { MeasureChip } from '../../measure/MeasureChip.tsx';
import { ScaleRail } from '../../measure/ScaleRail.tsx';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { DropCardPlace } from '../../routes/DropCardPlace.tsx';
import { useMarkDrop } from '../../routes/saved-items.tsx';
import type { ChartContext } from '../../support/chart-context.ts';
import { isCutOff } from '../../tiles/reconnect-policy.ts';
import type { TileJsonNotice } from '../access/tile-notice.ts';
import type { TileRecovery } from '../access/use-tile-recovery.ts';
import { ActivityBar } from '../activity/ActivityBar.tsx';
import { BootScreen } from '../activity/BootScreen.tsx';
import { activityMilestones, summariseActivity } from '../activity/milestones.ts';
import { ChartChrome } from '../frame/ChartChrome.tsx';
import { chromeSpace } from '../frame/chrome-space.ts';
import { DailyDisclaimer } from '../frame/DailyDisclaimer.tsx';
import { loadedQuietly } from '../panels/loaded-later.tsx';
import { Banners } from './Banners.tsx';
import { useFeatureActivity, useMenuFacts } from './boards.ts';
import { ControlColumn, MenuButton, TopControls, ViewControls } from './Controls.tsx';
import { useChartScreen } from './chart-screen.ts';
import { scaleBandText, soundingsUnit, type TileStore, tilesCompleteness } from './chart-state.ts';
import type { useUnderlays } from './use-chart-settings.ts';

// What the first picture of the chart doesn't need comes after it.
const Panels = loadedQuietly(() => import('./Panels.tsx').then((module) => module.Panels));
/**
 * Made once for the module, like its neighbours. Made inside the component, it would be a new
 * component type in every render, and React would throw away its state and load it again.
 */
const TideRail = loadedQuietly(() =>
  import('../../tides/TideRail.tsx').then((module) => module.TideRail),
);
const InspectCardPlace = loadedQuietly(() =>
  import('../../inspect/card/InspectCardPlace.tsx').then((module) => module.InspectCardPlace),
);
/**
 * Its code is fetched only when it is first mounted, which takes a `lookout`; without one neither
 * this nor the AIS cards are loaded.
 */
const AisTab = loadedQuietly(() =>
  import('../../ais/tab/AisTab.tsx').then((module) => module.AisTab),
);
const AisCardPlace = loadedQuietly(() =>
  import('../../ais/cards/AisCardPlace.tsx').then((module) => module.AisCardPlace),
);

export interface ChartFrameProps {
  /**
   * Both a store to subscribe to, for the progress, and the source of the completeness shown in
   * the small print.
   */
  tiles: TileStore;
  /** The chart can be read. */
  isDrawn: boolean;
  /**
   * Matters to the boot screen alone, as one of its milestones.
   */
  hasProvider: boolean;
  /**
   * Ends the boot screen although nothing is drawn, and is reported as a failure in the activity
   * summary.
   */
  hasMintFailed: boolean;
  /**
   * Has the same effect on the scale band as being cut off from the tiles.
   */
  drawsPack: boolean;
  /**
   * Supplies the attribution and the disclaimer. While it is null both are undefined, and the
   * slots that use them have to do without.
   */
  notice: TileJsonNotice | null;
  underlays: ReturnType<typeof useUnderlays>;
  recovery: TileRecovery;
  /**
   * Passed through to the panels and not used here.
   */
  reportContext: ChartContext | null;
}

/** Everything around the chart, by its place. */
export function ChartFrame(props: ChartFrameProps) {
  const { tiles, isDrawn, hasProvider, hasMintFailed, drawsPack, notice, underlays } = props;
  const { canvas, center, map, isIdle, panels } = useChartScreen();
  const { lookout } = useAis();
  // Nothing sets this back to false, so panels that were mounted once stay mounted, with their
  // state, when the chart becomes busy again.
  const [hasPanels, setPanels] = useState(false);
  if (!hasPanels && (isIdle || panels.openPanel)) setPanels(true);
  // Unlike the three preferences below, which take their part away altogether, this one leaves the
  // tide rail mounted and only switches its `enabled` off.
  const [showsTide] = usePreference(PREFERENCES.tideReadout);
  const [showsScale] = usePreference(PREFERENCES.scaleBar);
  const [showsMotion] = usePreference(PREFERENCES.instrumentPills);
  const [showsPosition] = usePreference(PREFERENCES.positionBar);
  // A standing mark does three things: it keeps the boot screen away, brings the card, and tells
  // the chrome by `mobStanding` to lay itself out for it.
  const [mobMark] = usePreference(MOB_MARK);
  const { dropped } = useMarkDrop();
  const features = useFeatureActivity();
  const { recorder } = useMenuFacts();
  // Renders the whole frame again with every new progress, since both the boot screen and the
  // summary show it.
  const progress = useSyncExternalStore(tiles.subscribe, tiles.get);
  // Depends on the store and not on the progress, so it stays the same value while tiles come in
  // and changes only with another store.
  const completeness = useMemo(() => tilesCompleteness(tiles), [tiles]);
  // Before there is a canvas, each of its facts has a fallback: not mounted, not ready, nothing
  // pending and no errors. The activity of other features is spread in beside the chart's.
  const summary = summariseActivity(
    activityMilestones({
      chart: {
        mounted: canvas !== null,
        ready: canvas?.ready ?? false,
        failed: hasMintFailed,
        symbolsPending: canvas?.symbolFamilyPending ?? false,
        symbolsError: canvas?.symbolFamilyError ?? null,
        symbolsRetheme: canvas?.symbolRetheme ?? null,
        symbolsRethemeError: canvas?.symbolRethemeError ?? null,
        tiles: progress,
      },
      ...features,
    }),
  );
  const band = scaleBandText(canvas, drawsPack || isCutOff(props.recovery.state));
  // May be missing, in which case the tide rail below falls back to 'M' while the small print and
  // the panels get the value as it is.
  const soundings = soundingsUnit(canvas);
  // A switched-off preference passes `false` into its slot. For `scaleBar` the chrome then leaves
  // out the whole layer; for `instruments` its wrapper remains, empty.
  return (
    <>
      {/* Nothing may cover the way back to who fell over board. */}
      {!isDrawn && !hasMintFailed && !mobMark && (
        <BootScreen
          summary={summary}
          milestones={{ provider: hasProvider, step: canvas?.bootStep ?? null, tiles: progress }}
          recorder={recorder?.phase ?? null}
        />
      )}
      <ChartChrome
        progress={<ActivityBar summary={summary} />}
        office={notice?.attribution}
        contextCredit={underlays.credit}
        disclaimerSentence={notice?.disclaimer}
        soundings={soundings}
        scaleBand={band}
        completeness={completeness}
        dailyBanner={<DailyDisclaimer enabled={isDrawn} sentence={notice?.disclaimer} />}
        banner={<Banners recovery={props.recovery} />}
        menu={<MenuButton />}
        topControls={<TopControls />}
        view={<ViewControls />}
        instruments={showsMotion && <MotionReadout />}
        whereAmI={showsPosition && <WhereAmICard />}
        degradations={<PositionNotices />}
        recording={<RecordingBar />}
        mob={mobMark && <MobCard />}
        mobStanding={mobMark !== null}
        rail={
          <>
            {isIdle && (
              <TideRail
                lat={center?.lat ?? null}
                lon={center?.lon ?? null}
                unit={soundings ?? 'M'}
                enabled={isDrawn && showsTide}
              />
            )}
            <MeasureChip />
            <NavigateDock />
            {lookout && <AisTab />}
          </>
        }
        controls={<ControlColumn />}
        scaleBar={showsScale && <ScaleRail map={map} />}
        dock={dropped && <DropCardPlace dropped={dropped} />}
        onMetrics={chromeSpace.set}
        panels={
          <>
            {lookout && <AisCardPlace />}
            {isIdle && <InspectCardPlace />}
            {hasPanels && (
              <Panels
                office={notice?.attribution}
                band={band}
                soundings={soundings}
                offered={underlays.offered}
                reportContext={props.reportContext}
              />
            )}
          </>
        }
      />
    </>
  );
}
