import { type FunctionComponent, memo, useEffect, useState } from 'react';
import { readHostModeBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { AisLegend } from '../ais/AisLegend.tsx';
import { useAis, useAisPicture } from '../ais/ais-context.tsx';
import { pageFunctions } from '../auth/page-functions.ts';
import { boatDisplayName } from '../boats/boat.ts';
import { useBoatInForce } from '../boats/use-boat-in-force.ts';
import { BOAT_WORDS } from '../boats-panel/boat-words.ts';
import type { ChartContext } from '../chart-frame/chart-context.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import type { SoundingsUnit } from '../chart-frame/chart-state.ts';
import { useMenuFacts, useReportToMenu } from '../chart-frame/feature-reports.ts';
import { menuStatuses } from '../chart-frame/menu/menu-statuses.ts';
import { MENU_COPY } from '../chart-frame/menu/menu-words.ts';
import { SidePanel } from '../chart-frame/panels/SidePanel.tsx';
import { type ChartPanelId, useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { PASSAGE_LOG } from '../logbook/passage-words.ts';
import { MarinaSwitch } from '../marinas/MarinaSwitch.tsx';
import { WAYPOINT_PANEL } from '../marks/marks-words.ts';
import { OFFLINE_CHARTS } from '../offline/offline-words.ts';
import { useRegionsOnChart } from '../offline/regions-on-chart.tsx';
import { WhereAmIPanel } from '../position/readouts/WhereAmIPanel.tsx';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { WHERE_AM_I_WORDS } from '../position/words/where-am-i-words.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { ROUTES_WORDS } from '../routes/routes-words.ts';
import { useChartVisibility, useSavedItems } from '../routes/saved-items-context.tsx';
import { HAS_SEARCH } from '../search/has-search.ts';
import { SearchSidePanel } from '../search/SearchSidePanel.tsx';
import { REPORT_COPY } from '../support/support-words.ts';
import { useReportOutbox } from '../support/use-report-outbox.ts';
import { loadedLater } from '../ui/loaded-later.tsx';
import { useStoreValue } from '../ui/use-store-value.ts';
import { WEATHER_WORDS } from '../weather/weather-words.ts';
import type { ChartOrigin } from './access/use-chart-origin.ts';
import { DrawerAccountSection, DrawerMenu } from './menu/MenuDrawer.tsx';
import { AisTargetsControl } from './settings/AisTargetsControl.tsx';
import { LayersCard, type OfferedGround } from './settings/LayersCard.tsx';
import { SavedItemsVisibilityControl } from './settings/SavedItemsVisibilityControl.tsx';
import { SettingsDrawer } from './settings/SettingsDrawer.tsx';
import { SettingsFooter } from './settings/SettingsFooter.tsx';
import { LAYERS_CARD_WORDS, SETTINGS_COPY } from './settings/settings-words.ts';

const ReportForm = loadedLater(() =>
  import('../support/ReportForm.tsx').then((module) => module.ReportForm),
);
const OfflineChartsPanel = loadedLater(() =>
  import('../offline/OfflineChartsPanel.tsx').then((module) => module.OfflineChartsPanel),
);
const PositionFeedSettings = loadedLater(() =>
  import('../instrument-settings/PositionFeedSettings.tsx').then(
    (module) => module.PositionFeedSettings,
  ),
);
const BoatsPanel = loadedLater(() =>
  import('../boats-panel/BoatsPanel.tsx').then((module) => module.BoatsPanel),
);
const LogbookPanel = loadedLater(() =>
  import('../logbook/LogbookPanel.tsx').then((module) => module.LogbookPanel),
);
const MarksPanel = loadedLater(() =>
  import('../routes/SavedItemsPanels.tsx').then((module) => module.MarksPanel),
);
const RoutesPanel = loadedLater(() =>
  import('../routes/SavedItemsPanels.tsx').then((module) => module.RoutesPanel),
);
const LiveWeatherPanel = loadedLater(() =>
  import('../weather/LiveWeatherPanel.tsx').then((module) => module.LiveWeatherPanel),
);

export interface PanelsProps {
  office?: string;
  band?: string;
  soundings?: SoundingsUnit;
  offered: OfferedGround;
  origin: ChartOrigin;
  reportContext: ChartContext | null;
}

/** The side panels, each with what fills it. */
export function Panels(chart: PanelsProps) {
  return (
    <>
      <ReportPanel context={chart.reportContext} />
      <SearchSidePanel />
      <PositionPanel />
      <LayersPanel offered={chart.offered} />
      <OfflinePanel />
      <LastingPanel panel="weather" title={WEATHER_WORDS.title} Body={LiveWeatherPanel} />
      <LastingPanel panel="logbook" title={PASSAGE_LOG.title} Body={LogbookPanel} />
      <LastingPanel panel="boats" title={BOAT_WORDS.panelTitle} Body={BoatsPanel} />
      <LastingPanel panel="waypoints" title={WAYPOINT_PANEL.title} Body={MarksPanel} />
      <RoutesSidePanel />
      <MenuPanel />
      <SettingsPanel {...chart} />
    </>
  );
}

function ReportPanel({ context }: { context: ChartContext | null }) {
  const { panels, userId } = useChartScreen();
  const outbox = useReportOutbox(pageFunctions, userId);
  const isOpen = useIsOpen(panels, 'report');
  const close = () => panels.closeThis('report');
  return (
    <SidePanel open={isOpen} title={REPORT_COPY.title} onRequestClose={close}>
      {isOpen && (
        <ReportForm
          presetCategory={context ? 'chart_issue' : undefined}
          chartContext={context}
          outbox={outbox}
          signedIn
          onClose={close}
        />
      )}
    </SidePanel>
  );
}

/** Once opened, it keeps what was typed and found in it. */
function LastingPanel({
  panel,
  title,
  Body,
  closeOnClickOff,
}: {
  panel: ChartPanelId;
  title: string;
  Body: FunctionComponent<{ isOpen: boolean }>;
  closeOnClickOff?: boolean;
}) {
  const { panels } = useChartScreen();
  const isOpen = useIsOpen(panels, panel);
  const [wasOpened, setOpened] = useState(isOpen);
  if (isOpen && !wasOpened) setOpened(true);
  return (
    <SidePanel
      open={isOpen}
      title={title}
      closeOnClickOff={closeOnClickOff}
      onRequestClose={() => panels.closeThis(panel)}
    >
      {wasOpened && <Body isOpen={isOpen} />}
    </SidePanel>
  );
}

/** While a route is built on the chart, a press beside a mark has only missed it. */
function RoutesSidePanel() {
  const { open } = useStoreValue(useSavedItems().building);
  return (
    <LastingPanel
      panel="routes"
      title={ROUTES_WORDS.title}
      Body={RoutesPanel}
      closeOnClickOff={open === null}
    />
  );
}

function OfflinePanel() {
  const { panels } = useChartScreen();
  const isOpen = useIsOpen(panels, 'charts');
  return (
    <SidePanel
      open={isOpen}
      title={OFFLINE_CHARTS.eyebrow}
      onRequestClose={() => panels.closeThis('charts')}
    >
      {isOpen && <OfflineChartsPanel />}
    </SidePanel>
  );
}

/** Phones aboard are served by the desktop application only. */
const HOST_MODE = readHostModeBridge();

function MenuPanel() {
  const { panels, goToPage, report, userId } = useChartScreen();
  const boat = useBoatInForce(userId);
  useReportToMenu('activeBoatName', boat.kind === 'boat' ? boatDisplayName(boat.boat) : null);
  const [showsWeather] = usePreference(PREFERENCES.weatherPanel);
  const [hostAsks, setHostAsks] = useState(false);
  useEffect(() => HOST_MODE?.onAsks?.(setHostAsks), []);
  const closeMenu = () => panels.closeThis('menu');
  return (
    <SidePanel
      open={useIsOpen(panels, 'menu')}
      title={MENU_COPY.title}
      side="leading"
      trapFocus
      onRequestClose={closeMenu}
      footer={
        <DrawerAccountSection
          onRequestClose={closeMenu}
          onAccount={() => goToPage('/account')}
          onReport={() => report(null)}
        />
      }
    >
      <DrawerMenu
        onRequestClose={closeMenu}
        weatherVisible={showsWeather}
        statuses={menuStatuses(useMenuFacts())}
        actions={{
          ...(HAS_SEARCH && { search: () => panels.open('search') }),
          logbook: () => panels.open('logbook'),
          waypoints: () => panels.open('waypoints'),
          routes: () => panels.open('routes'),
          weather: () => panels.open('weather'),
          boats: () => panels.open('boats'),
          maintenance: () => goToPage('/account#maintenance'),
          crew: () => goToPage('/crew'),
        }}
        hostMode={
          HOST_MODE && { label: HOST_MODE.label, asks: hostAsks, onOpen: () => HOST_MODE.open() }
        }
      />
    </SidePanel>
  );
}

/** What fills a panel stays as it was drawn when the panel opens. */
const PositionContent = memo(WhereAmIPanel);

function PositionPanel() {
  const { panels, isIdle } = useChartScreen();
  const isOpen = useIsOpen(panels, 'position');
  return (
    <SidePanel
      open={isOpen}
      title={WHERE_AM_I_WORDS.title}
      onRequestClose={() => panels.closeThis('position')}
    >
      {(isOpen || isIdle) && <PositionContent />}
    </SidePanel>
  );
}

function AisLayer() {
  const { isFeedOpen, targets } = useAisPicture();
  return (
    <AisTargetsControl isListening={isFeedOpen} vessels={targets.length} legend={<AisLegend />} />
  );
}

function SavedItemsSwitch({ kind }: { kind: 'mark' | 'route' }) {
  const { shown } = useSavedItems();
  return (
    <SavedItemsVisibilityControl
      kind={kind === 'mark' ? 'waypoints' : 'routes'}
      isSignedIn
      isShown={useChartVisibility().showsAnything(kind)}
      onChange={(isShown) => shown.change((kept) => kept.setAll(isShown, kind))}
    />
  );
}

const LayersContent = memo(function LayersContent({ offered }: { offered: OfferedGround }) {
  const { lookout } = useAis();
  return (
    <LayersCard
      offered={offered}
      marinePoi={<MarinaSwitch />}
      aisTargets={lookout && <AisLayer />}
      waypoints={<SavedItemsSwitch kind="mark" />}
      routes={<SavedItemsSwitch kind="route" />}
    />
  );
});

function LayersPanel({ offered }: Pick<PanelsProps, 'offered'>) {
  const { panels, isIdle } = useChartScreen();
  const isOpen = useIsOpen(panels, 'layers');
  return (
    <SidePanel
      open={isOpen}
      title={LAYERS_CARD_WORDS.title}
      onRequestClose={() => panels.closeThis('layers')}
    >
      {(isOpen || isIdle) && <LayersContent offered={offered} />}
    </SidePanel>
  );
}

function FeedSection() {
  const { panels } = useChartScreen();
  const { comesFrom } = useBoatPosition();
  return <PositionFeedSettings chartUses={comesFrom} isOpen={useIsOpen(panels, 'settings')} />;
}

const SettingsContent = memo(function SettingsContent({
  offered,
  origin,
}: Pick<PanelsProps, 'offered' | 'origin'>) {
  const { goToPage, panels } = useChartScreen();
  const { setView } = useRegionsOnChart();
  return (
    <SettingsDrawer
      offered={offered}
      chartSource={origin}
      onManageOfflineCharts={() => panels.open('charts')}
      onShowRegionsOnChart={() => {
        setView('map');
        panels.open('charts');
      }}
      onBoats={() => goToPage('/account#garage')}
      positionFeed={<FeedSection />}
    />
  );
});

function SettingsPanel({ office, band, soundings, offered, origin }: PanelsProps) {
  const { panels, isIdle } = useChartScreen();
  const isOpen = useIsOpen(panels, 'settings');
  return (
    <SidePanel
      open={isOpen}
      title={SETTINGS_COPY.title}
      trapFocus
      onRequestClose={() => panels.closeThis('settings')}
      footer={<SettingsFooter office={office} scaleBand={band} soundings={soundings} />}
    >
      {(isOpen || isIdle) && <SettingsContent offered={offered} origin={origin} />}
    </SidePanel>
  );
}
