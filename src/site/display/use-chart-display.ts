import {
  useCallback,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { readHostLookBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { LatLon } from '../../lib/geodesy.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { AutoTheme } from './auto-theme.ts';
import { deliverNavLights } from './deliver-nav-lights.ts';
import { NavLightsReminder } from './nav-lights-reminder.ts';
import { colourPage, keepLook } from './page-colours.ts';
import { useFullScreen } from './use-full-screen.ts';
import { useNightWatch } from './use-night-watch.ts';
import type { Watched } from './use-revealed.ts';
import { useSymbolFamily } from './use-symbol-family.ts';

export type ChartDisplay = ReturnType<typeof useChartDisplay>;

export interface ChartDisplayOptions {
  /** The page's address asks for red night. */
  redNightForcedByUrl: boolean;
  /** While someone reads a panel, the controls around the chart stay in sight. */
  openPanel: Watched;
  /** Where the boat is. */
  fix: LatLon | null;
}

/** How the chart screen looks now: by the light, the screen and the user's choices. */
export function useChartDisplay({ redNightForcedByUrl, openPanel, fix }: ChartDisplayOptions) {
  const [autoTheme] = useState(() => new AutoTheme(redNightForcedByUrl));
  const [navLights] = useState(() => new NavLightsReminder(deliverNavLights));
  // Before the next picture, so that none shows what the light has already ended.
  useLayoutEffect(() => autoTheme.start(), [autoTheme]);
  useEffect(() => navLights.start(), [navLights]);
  useEffect(() => {
    autoTheme.feedFix(fix);
    navLights.feedFix(fix);
  }, [autoTheme, navLights, fix]);

  const sun = useSyncExternalStore(autoTheme.state.subscribe, autoTheme.state.get);
  const [mode] = usePreference(PREFERENCES.themeAutomation);
  const [pause] = usePreference(PREFERENCES.themePause);
  const [boatColour] = usePreference(PREFERENCES.boatColour);
  const { theme, isRedNight, look } = sun;
  // Vessels and marks are painted by layout effects, which read their colours from the page.
  useInsertionEffect(() => colourPage(look), [look]);
  useLayoutEffect(() => keepLook(look), [look]);
  const { chartTheme, palette } = look;
  useEffect(() => {
    readHostLookBridge()?.publish({ theme: chartTheme, palette });
  }, [chartTheme, palette]);

  const setRedNight = useCallback(
    (isOn: boolean) => autoTheme.setRedNightByWatch(isOn),
    [autoTheme],
  );
  const nightWatch = useNightWatch({ sky: sun.sky, isRedNight, setRedNight, openPanel });
  const fullScreen = useFullScreen(palette === 'rednight');

  const symbols = useSymbolFamily();

  const isThemePaused = mode === 'auto' && pause !== null;
  // The same while nothing changes: much of the screen is drawn anew with it.
  return useMemo(
    () => ({
      look,
      theme,
      isRedNight,
      isThemePaused,
      sun,
      autoTheme,
      navLights,
      nightWatch,
      fullScreen,
      symbols,
      setRedNight(isOn: boolean) {
        autoTheme.setRedNight(isOn);
        nightWatch.leaveRedNight();
      },
      /** For the element around the whole chart screen. */
      rootProps: {
        className: look.className,
        'data-eink': look.eink ?? undefined,
        'data-ownship-colour': boatColour,
        'data-night-watch-stage': nightWatch.stage,
        'data-night-watch-revealed': nightWatch.isRevealed || undefined,
      },
    }),
    [
      look,
      theme,
      isRedNight,
      isThemePaused,
      sun,
      autoTheme,
      navLights,
      nightWatch,
      fullScreen,
      symbols,
      boatColour,
    ],
  );
}
