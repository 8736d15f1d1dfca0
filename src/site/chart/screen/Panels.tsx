/*
 * Renders the side panels of the chart screen next to one another, each reading its own open state
 * from the shared `panels` of `useChartScreen` and closing only itself with `closeThis`. What
 * fills them is mounted by different rules: the report form only while open, the weather from its
 * first opening onwards, the menu at once, and position, layers and settings when open or when
 * `isIdle` is true. The chart's props reach the report, layers and settings panels; the others
 * take what they need from hooks.
 */
import { lazy, Suspense, useState } from 'react';
import { AisLegend } from '../../ais/AisLegend.tsx';
import { useAis, useAisPicture } from '../../ais/ais-context.tsx';
import { useBoatPosition } from '../../boat/position/use-boat-position.ts';
import { WhereAmIPanel } from '../../boat/readouts/WhereAmIPanel.tsx';
import { MarinaSwitch } from '../../marinas/MarinaSwitch.tsx';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { HAS_SEARCH, SearchSidePanel } from '../../search/SearchSidePanel.tsx';
import type { ChartContext } from '../../support/chart-context.ts';
import { REPORT_COPY } from '../../support/support-words.ts';
import { useReportOutbox } from '../../support/use-report-outbox.ts';
import { pageFunctions } from '../../sync/page-functions.ts';
import { WHERE_AM_I_WORDS } from '../../veverer/position/words/where-am-i-words.ts';
import { WEATHER_WORDS } from '../../weather/weather-words.ts';
import { DrawerAccountSection, DrawerMenu } from '../menu/MenuDrawer.tsx';
import { menuStatuses } from '../menu/menu-statuses.ts';
import { MENU_COPY } from '../menu/menu-words.ts';
import { loadedLater } from '../panels/loaded-later.tsx';
import { SidePanel } from '../panels/SidePanel.tsx';
import { AisTargetsControl } from '../settings/AisTargetsControl.tsx';
import { LayersCard, type OfferedGround } from '../settings/LayersCard.tsx';
import { SettingsDrawer } from '../settings/SettingsDrawer.tsx';
import { SettingsFooter } from '../settings/SettingsFooter.tsx';
import { LAYERS_CARD_WORDS, SETTINGS_COPY } from '../settings/settings-words.ts';
import { useMenuFacts } from './boards.ts';
import { useChartScreen } from './chart-screen.ts';
import type { SoundingsUnit } from './chart-state.ts';

/**
 * `lazy` wants a module with a `default`, so the named export is wrapped as one. Whatever renders
 * this needs a `Suspense` above it.
 */
const ReportForm = lazy(() =>
  import('../../support/ReportForm.tsx').then((module) => ({ default: module.ReportForm })),
);
/**
 * Unlike `lazy`, `loadedLater` is given the component itself, so the promise resolves to the named
 * export without a `default` around it.
 */
const PositionFeedSettings = loadedLater(() =>
  import('../../position-feed/PositionFeedSettings.tsx').then(
    (module) => module.PositionFeedSettings,
  ),
);
const MarineWeather = lazy(() => import('../../weather/MarineWeather.tsx'));

/**
 * `office`, `band` and `soundings` end in the settings footer, while `offered` feeds both the
 * layers card and the settings drawer.
 */
interface PanelsProps {
  office?: string;
  band?: string;
  soundings?: SoundingsUnit;
  offered: OfferedGround;
  /**
   * Anything but null makes the form start in the category `chart_issue`; null leaves the category
   * unset.
   */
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
      <WeatherSidePanel />
      <MenuPanel />
      <SettingsPanel {...chart} />
    </>
  );
}

function ReportPanel({ context }: { context: ChartContext | null }) {
  const { panels, userId } = useChartScreen();
  // Called outside the `isOpen` branch, so the outbox does not go away with the form when the
  // panel closes.
  const outbox = useReportOutbox(pageFunctions, userId);
  // The form is unmounted on closing, so state held in the form itself starts afresh at the next
  // opening.
  const isOpen = panels.isOpen('report');
  const close = () => panels.closeThis('report');
  return (
    <SidePanel open={isOpen} title={REPORT_COPY.title} onRequestClose={close}>
      {isOpen && (
        <Suspense fallback={<PanelBusy />}>
          <ReportForm
            presetCategory={context ? 'chart_issue' : undefined}
            chartContext={context}
            outbox={outbox}
            signedIn
            onClose={close}
          />
        </Suspense>
      )}
    </SidePanel>
  );
}

/** While the code of a panel is on its way. */
export const PanelBusy = () => <div className="mirl-panel-busy" aria-busy="true" />;

function WeatherSidePanel() {
  const { panels } = useChartScreen();
  const isOpen = panels.isOpen('weather');
  // What it found stays for the menu to tell.
  const [wasOpened, setOpened] = useState(isOpen);
  // Setting state during render makes React render again before it goes on to the children, and
  // `!wasOpened` keeps that from looping. On the first opening the pair goes from open/not opened
  // to open/opened; after closing it is closed/opened, so `MarineWeather` stays mounted with
  // `isOpen` false.
  if (isOpen && !wasOpened) setOpened(true);
  return (
    <SidePanel
      open={isOpen}
      title={WEATHER_WORDS.title}
      onRequestClose={() => panels.closeThis('weather')}
    >
      {wasOpened && (
        <Suspense fallback={<PanelBusy />}>
          <MarineWeather isOpen={isOpen} />
        </Suspense>
      )}
    </SidePanel>
  );
}

function MenuPanel() {
  const { panels, goToPage, report } = useChartScreen();
  const [showsWeather] = usePreference(PREFERENCES.weatherPanel);
  const closeMenu = () => panels.closeThis('menu');
  // The menu's content does not wait for `open`: `useMenuFacts()` is called inside the JSX below,
  // and putting that behind a condition would break React's rule that hooks run in the same order
  // on each render.
  return (
    <SidePanel
      open={panels.isOpen('menu')}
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
          // Given whatever `showsWeather` says, which is passed on only as `weatherVisible`. The
          // search action differs: without `HAS_SEARCH` its key is absent.
          weather: () => panels.open('weather'),
        }}
      />
    </SidePanel>
  );
}

function PositionPanel() {
  const { panels, isIdle } = useChartScreen();
  // Opening mounts the content even before `isIdle`; once idle, it is already there when the panel
  // opens.
  const isOpen = panels.isOpen('position');
  return (
    <SidePanel
      open={isOpen}
      title={WHERE_AM_I_WORDS.title}
      onRequestClose={() => panels.closeThis('position')}
    >
      {(isOpen || isIdle) && <WhereAmIPanel />}
    </SidePanel>
  );
}

/**
 * A component of its own because a hook may not be called conditionally: `useAisPicture` runs only
 * where `LayersPanel` finds a `lookout`, and its changes render this part without the whole panel.
 */
function AisLayer() {
  const { isFeedOpen, targets } = useAisPicture();
  return (
    <AisTargetsControl isListening={isFeedOpen} vessels={targets.length} legend={<AisLegend />} />
  );
}

function LayersPanel({ offered }: Pick<PanelsProps, 'offered'>) {
  const { panels, isIdle } = useChartScreen();
  const { lookout } = useAis();
  const isOpen = panels.isOpen('layers');
  return (
    <SidePanel
      open={isOpen}
      title={LAYERS_CARD_WORDS.title}
      onRequestClose={() => panels.closeThis('layers')}
    >
      {(isOpen || isIdle) && (
        <LayersCard
          offered={offered}
          marinePoi={<MarinaSwitch />}
          aisTargets={lookout && <AisLayer />}
        />
      )}
    </SidePanel>
  );
}

function SettingsPanel({ office, band, soundings, offered }: PanelsProps) {
  const { panels, isIdle, goToPage } = useChartScreen();
  const { comesFrom } = useBoatPosition();
  // Passed on to the position feed settings as well, since they can be mounted while the panel is
  // shut and could not tell otherwise.
  const isOpen = panels.isOpen('settings');
  return (
    <SidePanel
      open={isOpen}
      title={SETTINGS_COPY.title}
      trapFocus
      onRequestClose={() => panels.closeThis('settings')}
      footer={<SettingsFooter office={office} scaleBand={band} soundings={soundings} />}
    >
      {(isOpen || isIdle) && (
        <SettingsDrawer
          offered={offered}
          onBoats={() => goToPage('/account#garage')}
          positionFeed={<PositionFeedSettings chartUses={comesFrom} isOpen={isOpen} />}
        />
      )}
    </SidePanel>
  );
}
