/*
 * Turns what the display modes know, such as the height of the sun, a theme popup or the desktop
 * platform, into texts and icon names. It keeps no state: the functions map one value to words,
 * and the tables are read by key. The sun line and the popups take theme names from one table, in
 * capitals where they are seen and as written where they are spoken.
 */
import type { DesktopPlatform } from '../../desktop-bridge/desktop-bridge.ts';
import type { ChartTheme } from '../daylight/chart-theme.ts';
import type { SfName } from '../ui/icons/SfIcon.tsx';
import type { AutoThemeState } from './auto-theme.ts';
import type { ThemePopup } from './theme-automation.ts';

export const CHART_THEME_LABELS = { day: 'Day', dusk: 'Dusk', night: 'Night' } as const;

const THEME_ICONS: Readonly<Record<ChartTheme, SfName>> = {
  day: 'sun.max.fill',
  dusk: 'sunset.fill',
  night: 'moon.stars.fill',
};

/**
 * A fix needs no remark. The other two sources warn that the altitude was worked out for a
 * remembered place or one guessed from the clock.
 */
const SOURCE_SUFFIXES = { fix: '', lastKnown: ' · LAST POSITION', clock: ' · FROM THE CLOCK' };

const loud = (theme: ChartTheme): string => CHART_THEME_LABELS[theme].toUpperCase();

/** Null while nothing is known of the sun. */
export function sunStatus({ altitudeDegrees, sky }: AutoThemeState): string | null {
  if (altitudeDegrees === null || sky.band === null) return null;
  const suffix = SOURCE_SUFFIXES[sky.place.source];
  // An altitude of -7.6 in the night band at a remembered place reads “SUN -8° · NIGHT · LAST
  // POSITION”.
  return `SUN ${formatSunAltitude(altitudeDegrees)} · ${loud(sky.band)}${suffix}`;
}

export function formatSunAltitude(degrees: number): string {
  // Rounded before the sign is chosen: -0.4 becomes minus zero, which is not below zero, so it
  // reads “+0°” and never “-0°”.
  const whole = Math.round(degrees);
  return `${whole < 0 ? '-' : '+'}${Math.abs(whole)}°`;
}

export interface PopupWords {
  message: string;
  action: string;
  /**
   * Names the theme in full, because an action such as “SWITCH” says too little when heard without
   * the message.
   */
  spoken: string;
  icon: SfName;
}

export function themePopupWords(popup: ThemePopup): PopupWords {
  switch (popup.kind) {
    // The change has already happened, so the action offers the way back: from dusk to night it
    // reads “KEEP DUSK”.
    case 'switched':
      return {
        message: `GETTING DARK — CHART SET TO ${loud(popup.theme)}.`,
        action: `KEEP ${loud(popup.previous)}`,
        spoken: `Keep ${CHART_THEME_LABELS[popup.previous]} theme`,
        icon: THEME_ICONS[popup.theme],
      };
    case 'prompt':
      return {
        message: `GETTING DARK — SWITCH CHART TO ${loud(popup.theme)}?`,
        action: 'SWITCH',
        spoken: `Switch chart to ${CHART_THEME_LABELS[popup.theme]}`,
        icon: THEME_ICONS[popup.theme],
      };
    // This popup carries no theme of its own; the sun stands for the daylight that ended red
    // night.
    case 'redNightOff':
      return {
        message: 'DAYLIGHT — RED NIGHT TURNED OFF.',
        action: 'KEEP RED NIGHT',
        spoken: 'Keep red night on',
        icon: THEME_ICONS.day,
      };
  }
}

export const NIGHT_WATCH_STATUS = {
  paused: 'SHOWING EVERYTHING UNTIL THE LIGHT CHANGES',
  unknown: 'WAITING FOR THE FIRST READING OF THE SUN',
  day: 'DAY · NOTHING DIMMED',
  dusk: 'DUSK · CONTROLS DIMMED',
  night: 'NIGHT · CONTROLS FADE UNTIL TOUCHED',
} as const;

const EINK_GIVES =
  'E-ink mode turns on paper colours, stops animation and moves the chart in steps. You can change it in SETTINGS.';

const FULL_SCREEN_KEYS =
  'Esc or F11 does the same, and Alt shows the menu bar without leaving full screen.';

export const EXIT_FULL_SCREEN_HINTS: Readonly<Record<DesktopPlatform, string>> = {
  mac: 'Esc or Control-Command-F does the same, and the menu bar appears when the pointer rests at the top of the screen.',
  windows: FULL_SCREEN_KEYS,
  linux: FULL_SCREEN_KEYS,
  unknown: 'Esc does the same.',
};

/** The texts of the banners over the chart. */
export const DISPLAY_WORDS = {
  dismiss: 'Dismiss',
  einkOffer: {
    display: (label: string) =>
      `A display named “${label}” is connected, and it may be e-ink. ${EINK_GIVES}`,
    slow: `This screen reports a slow refresh, like e-ink. ${EINK_GIVES}`,
    accept: 'Use e-ink mode',
    dismiss: 'Not now',
  },
} as const;
