import { type FunctionComponent, memo, useEffect, useState } from 'react';
import type { ChartPanelId } from '../../desktop-bridge/chart-panels.ts';
import { readHostModeBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { AisLegend } from '../ais/AisLegend.tsx';
import { useAis, useAisPicture } from '../ais/ais-context.tsx';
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
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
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
import { PLACE_SEARCH_WORDS } from '../search/search-words.ts';
import { REPORT_COPY } from '../support/support-words.ts';
import type { ReportOutbox } from '../support/use-report-outbox.ts';
import { loadedLater } from '../ui/loaded-later.tsx';
import { useStoreValue } from '../ui/use-store-value.ts';
import { WEATHER_WORDS } from '../weather/weather-words.ts';
import type { ChartOrigin } from './access/use-chart-origin.ts';
import { DrawerAccountSection, DrawerMenu, type MenuView } from './menu/MenuDrawer.tsx';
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
const LiveSearchPanel = loadedLater(() =>
  import('../search/LiveSearchPanel.tsx').then((module) => module.LiveSearchPanel),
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
  outbox: ReportOutbox;
}

/** What fills a panel, or its foot. It stays once it was opened, so that it keeps what was typed and found. */
type PanelPart = FunctionComponent<{ isOpen: boolean; chart: PanelsProps }>;

interface ChartPanel {
  title: string;
  Body: PanelPart;
  /** Its entry in the menu; null where a button or another panel leads to it. */
  entry: Pick<MenuView, 'label' | 'icon'> | null;
  Foot?: PanelPart;
  side?: 'leading';
  trapFocus?: boolean;
  /** Drawn before it is opened, because a glance is all that it is opened for. */
  isDrawnAhead?: boolean;
}

/** The side panels, in the order of the menu. */
const PANELS: Record<ChartPanelId, ChartPanel> = {
  search: {
    title: PLACE_SEARCH_WORDS.title,
    Body: LiveSearchPanel,
    entry: { label: 'SEARCH', icon: 'magnifyingglass' },
  },
  logbook: {
    title: PASSAGE_LOG.title,
    Body: LogbookPanel,
    entry: { label: 'LOGBOOK', icon: 'book.closed.fill' },
  },
  waypoints: {
    title: WAYPOINT_PANEL.title,
    Body: MarksPanel,
    entry: { label: 'WAYPOINTS', icon: 'mappin.and.ellipse' },
  },
  routes: {
    title: ROUTES_WORDS.title,
    Body: RoutesPanel,
    entry: { label: 'ROUTES', icon: 'arrow.triangle.turn.up.right.diamond.fill' },
  },
  weather: {
    title: WEATHER_WORDS.title,
    Body: LiveWeatherPanel,
    entry: { label: 'WEATHER', icon: 'wind' },
  },
  boats: {
    title: BOAT_WORDS.panelTitle,
    Body: BoatsPanel,
    entry: { label: 'BOATS', icon: 'sailboat.fill' },
  },
  menu: {
    title: MENU_COPY.title,
    Body: MenuBody,
    Foot: MenuFoot,
    entry: null,
    side: 'leading',
    trapFocus: true,
    isDrawnAhead: true,
  },
  settings: {
    title: SETTINGS_COPY.title,
    Body: ({ chart }) => <SettingsContent offered={chart.offered} origin={chart.origin} />,
    Foot: ({ chart }) => (
      <SettingsFooter office={chart.office} scaleBand={chart.band} soundings={chart.soundings} />
    ),
    entry: null,
    trapFocus: true,
    isDrawnAhead: true,
  },
  layers: {
    title: LAYERS_CARD_WORDS.title,
    Body: ({ chart }) => <LayersContent offered={chart.offered} />,
    entry: null,
    isDrawnAhead: true,
  },
  position: {
    title: WHERE_AM_I_WORDS.title,
    Body: () => <PositionContent />,
    entry: null,
    isDrawnAhead: true,
  },
  charts: {
    title: OFFLINE_CHARTS.eyebrow,
    Body: ({ isOpen }) => isOpen && <OfflineChartsPanel />,
    entry: null,
  },
  report: {
    title: REPORT_COPY.title,
    Body: ReportBody,
    entry: null,
  },
};

const OFFERED = (Object.keys(PANELS) as ChartPanelId[]).filter(
  (id) => id !== 'search' || HAS_SEARCH,
);

export const Panels = (chart: PanelsProps) =>
  OFFERED.map((id) => <Panel key={id} id={id} chart={chart} />);

function Panel({ id, chart }: { id: ChartPanelId; chart: PanelsProps }) {
  const { panels, isIdle } = useChartScreen();
  const { building } = useSavedItems();
  const isBuilding = useStoreValue(building).open !== null;
  const isOpen = useIsOpen(panels, id);
  const { title, Body, Foot, side, trapFocus, isDrawnAhead } = PANELS[id];
  const isWanted = isOpen || (isDrawnAhead === true && isIdle);
  const [isDrawn, setDrawn] = useState(isWanted);
  if (isWanted && !isDrawn) setDrawn(true);
  return (
    <SidePanel
      open={isOpen}
      title={title}
      side={side}
      trapFocus={trapFocus}
      // While a route is built on the chart, a press beside a mark has only missed it.
      closeOnClickOff={id !== 'routes' || !isBuilding}
      onRequestClose={() => panels.closeThis(id)}
      footer={Foot && <Foot isOpen={isOpen} chart={chart} />}
    >
      {isDrawn && <Body isOpen={isOpen} chart={chart} />}
    </SidePanel>
  );
}

/** What was typed stays until it is sent or cancelled, or the next report is about another place. */
function ReportBody({ isOpen, chart }: { isOpen: boolean; chart: PanelsProps }) {
  const { panels } = useChartScreen();
  const [isTyped, setTyped] = useState(false);
  if (!isOpen && !isTyped) return null;
  const { reportContext: context, outbox } = chart;
  return (
    <ReportForm
      key={JSON.stringify(context)}
      presetCategory={context ? 'chart_issue' : undefined}
      chartContext={context}
      outbox={outbox}
      signedIn
      onTyped={setTyped}
      onClose={() => {
        setTyped(false);
        panels.closeThis('report');
      }}
    />
  );
}

/** Phones aboard are served by the desktop application only. */
const HOST_MODE = readHostModeBridge();

function MenuBody() {
  const { panels, goToPage, userId } = useChartScreen();
  const boat = useBoatInForce(userId);
  useReportToMenu('activeBoatName', boat.kind === 'boat' ? boatDisplayName(boat.boat) : null);
  const [showsWeather] = usePreference(PREFERENCES.weatherPanel);
  const [hostAsks, setHostAsks] = useState(false);
  useEffect(() => HOST_MODE?.onAsks?.(setHostAsks), []);
  const statuses = menuStatuses(useMenuFacts());
  const views = OFFERED.filter((id) => id !== 'weather' || showsWeather).flatMap(
    (id): MenuView[] => {
      const { entry } = PANELS[id];
      return entry ? [{ id, ...entry, status: statuses[id], open: () => panels.open(id) }] : [];
    },
  );
  const pages: MenuView[] = [
    {
      id: 'maintenance',
      label: 'MAINTENANCE',
      icon: 'wrench.and.screwdriver',
      open: () => goToPage('/account#maintenance'),
    },
    { id: 'crew', label: 'CREW', icon: 'person.2.fill', open: () => goToPage('/crew') },
  ];
  const hostMode: MenuView | null = HOST_MODE && {
    id: 'hostMode',
    label: HOST_MODE.label.toUpperCase(),
    icon: 'dot.radiowaves.left.and.right',
    status: hostAsks ? { text: MENU_COPY.asks, tier: 'warning' } : null,
    open: () => HOST_MODE.open(),
  };
  return (
    <DrawerMenu
      onRequestClose={() => panels.closeThis('menu')}
      chartStatus={statuses.nav ?? null}
      views={[...views, ...pages, ...(hostMode ? [hostMode] : [])]}
    />
  );
}

function MenuFoot() {
  const { panels, goToPage, report } = useChartScreen();
  return (
    <DrawerAccountSection
      onRequestClose={() => panels.closeThis('menu')}
      onAccount={() => goToPage('/account')}
      onReport={() => report(null)}
    />
  );
}

/** What fills a panel stays as it was drawn when the panel opens. */
const PositionContent = memo(WhereAmIPanel);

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
