/*
 * Mounts what surrounds the chart: map layers, rail, recording bar, cards, panels and the dock for
 * a dropped mark, all inside the providers whose data they share. Work is staged by `isIdle`:
 * layers, rail and recording bar are drawn at once, while the point menu, the inspect card, the
 * settings sync and the loading of remaining parts wait for it. The boat's position is held as a
 * store and read on demand.
 */
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { readOvernightBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { AisProvider, useAis } from '../ais/ais-context.tsx';
import { pageFunctions } from '../auth/page-functions.ts';
import { ChromeLayer } from '../chart-frame/ChromeLayer.tsx';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { AtFramePlace } from '../chart-frame/FramePlace.tsx';
import { useWasOpened } from '../chart-frame/panels/use-open-panel.ts';
import { usePressing } from '../chart-frame/pressing-matters.ts';
import { onLineMaybeBack } from '../device/line-back.ts';
import { InspectCardPlace } from '../inspect/card/InspectCardPlace.tsx';
import { InspectionProvider } from '../inspect/inspection-context.tsx';
import { LogbookProvider } from '../logbook/logbook-context.tsx';
import { RecordingBar } from '../logbook/RecordingBar.tsx';
import { MarinasProvider } from '../marinas/marinas-context.tsx';
import type { DroppedMark } from '../marks/DropCard.tsx';
import { NavigatorProvider, useNavigatorSource } from '../navigation/use-navigator.ts';
import { RegionsOnChartProvider } from '../offline/regions-on-chart.tsx';
import { useClearOfCard } from '../own-ship/follow/use-clear-of-card.ts';
import { isUnderWay } from '../position/position-reading.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { DropCardPlace } from '../routes/DropCardPlace.tsx';
import { SavedItems } from '../routes/saved-items.ts';
import { SavedItemsProvider, useSavedItems } from '../routes/saved-items-context.tsx';
import { useReportOutbox } from '../support/use-report-outbox.ts';
import { startSettingsSyncTrigger } from '../sync/settings/settings-sync-trigger.ts';
import { tellClientComplete } from '../tiles/tile-worker.ts';
import { loadedQuietly, loadPartsAhead } from '../ui/loaded-later.tsx';
import { useStoreValue } from '../ui/use-store-value.ts';
import { LeftRail } from './LeftRail.tsx';
import { LeaveQuestion } from './leaving/LeaveQuestion.tsx';
import { MapLayers } from './MapLayers.tsx';
import { Panels, type PanelsProps } from './Panels.tsx';
import { PointMenu } from './PointMenu.tsx';

// Only the desktop application hears other vessels.
const AisCardPlace = loadedQuietly(() =>
  import('../ais/cards/AisCardPlace.tsx').then((module) => module.AisCardPlace),
);

/**
 * Rendered only where the overnight bridge was found, which is looked up once when this module
 * loads.
 */
const OvernightAgent = loadedQuietly(() =>
  import('../offline/overnight/OvernightAgent.tsx').then((module) => module.OvernightAgent),
);
/** The application downloads charts by itself, with the help of this page. */
const HAS_OVERNIGHT = readOvernightBridge() !== null;

/**
 * What the chart screen does beside showing the chart. None of it is needed for the first picture,
 * so all of it comes right after that, with one file.
 */
export const ChartFeatures = memo(function ChartFeatures(chart: Omit<PanelsProps, 'outbox'>) {
  const { isIdle, panels, userId } = useChartScreen();
  // Made here and handed to the panels, so it is already there before they are first mounted.
  const outbox = useReportOutbox(pageFunctions, userId);
  // A panel opened before the idle moment mounts them early. Closing it does not take them away
  // again, since `useWasOpened` stays true from the first panel on, and so what was typed in them
  // is kept.
  const hasPanels = useWasOpened(panels) || isIdle;
  // The returned function ends the waiting for a connection if the screen goes away before
  // everything is loaded.
  useEffect(() => (isIdle ? loadAllAhead() : undefined), [isIdle]);
  const position = useBoatPosition();
  useEffect(() => {
    if (!isIdle) return;
    return startSettingsSyncTrigger({
      atOnce: true,
      // A function, so that the sync asks for the position of that moment and not the one from
      // when the effect ran. The inner call goes to the imported `isUnderWay`, not to this
      // property.
      isUnderWay: () => isUnderWay(position.get()),
    });
  }, [isIdle, position]);
  return (
    <FeatureProviders>
      <AtFramePlace name="map">
        <MapLayers />
        {isIdle && <PointMenu />}
      </AtFramePlace>
      <AtFramePlace name="rail">
        <LeftRail soundings={chart.soundings} />
      </AtFramePlace>
      <AtFramePlace name="recording">
        <RecordingBar />
      </AtFramePlace>
      <Cards />
      {HAS_OVERNIGHT && <OvernightAgent />}
      {hasPanels && <Panels {...chart} outbox={outbox} />}
      <Dock />
      <LeaveQuestion />
    </FeatureProviders>
  );
});

/** Goes on until there is nothing left that the next stretch without a connection would hide. */
function loadAllAhead(): () => void {
  // Tries to load everything that is left. If that does not succeed, it returns with the listener
  // still in place, so the next sign of a connection tries again. Once all is there, it stops
  // listening and reports the client complete.
  const load = async () => {
    if (!(await loadPartsAhead())) return;
    end();
    void tellClientComplete();
  };
  // Registered before the first attempt, so a connection that returns during it is not missed.
  // `load` reads `end` only after its await, by which time this constant is set.
  const end = onLineMaybeBack(load);
  void load();
  return end;
}

/**
 * The order matters: the navigator is built from the places in `items`, and its provider is the
 * outermost, so the logbook, the other vessels and everything further in can reach it.
 */
function FeatureProviders({ children }: { children: ReactNode }) {
  const { userId, panels } = useChartScreen();
  // Created once and kept for as long as this component is mounted, with the user and panels of
  // the first render. A new object on each render would hand every reader a different store and
  // lose the dropped mark.
  const [items] = useState(() => new SavedItems({ userId, panels }));
  const navigator = useNavigatorSource(items.places, userId);
  return (
    <NavigatorProvider value={navigator}>
      <LogbookProvider>
        <AisProvider>
          <SavedItemsProvider items={items}>
            <MarinasProvider>
              <InspectionProvider>
                <RegionsOnChartProvider>{children}</RegionsOnChartProvider>
              </InspectionProvider>
            </MarinasProvider>
          </SavedItemsProvider>
        </AisProvider>
      </LogbookProvider>
    </NavigatorProvider>
  );
}

/**
 * The two cards wait for different things: the one for other vessels needs a lookout and ignores
 * `isIdle`, the inspect card needs just the idle moment.
 */
function Cards() {
  const { isIdle } = useChartScreen();
  const { lookout } = useAis();
  return (
    <>
      {lookout && <AisCardPlace />}
      {isIdle && <InspectCardPlace />}
    </>
  );
}

/**
 * `DropDock` exists only while there is a dropped mark, so its effects begin and end with the
 * card.
 */
function Dock() {
  const dropped = useStoreValue(useSavedItems().dropped);
  return (
    dropped && (
      <ChromeLayer layer="dock" anchor="bottom-trailing">
        <DropDock dropped={dropped} />
      </ChromeLayer>
    )
  );
}

/** What is drawn around a dropped mark in its first moments: a ring, and the position below it. */
const DROPPED = { aside: 20, above: 20, below: 48 };

/** The card of the mark that was just dropped. */
function DropDock({ dropped }: { dropped: DroppedMark }) {
  const dock = useRef<HTMLDivElement>(null);
  useClearOfCard(dock, dropped.lat, dropped.lon, DROPPED);
  // Constantly true, because mounting is the condition: the shared count goes up when the card
  // appears and down when it is removed, and things that merely offer themselves give way in
  // between.
  usePressing(true);
  return (
    <div ref={dock} className="mirl-dock">
      <DropCardPlace dropped={dropped} />
    </div>
  );
}
