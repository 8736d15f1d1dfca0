import { solarAltitude } from '../../lib/solar-altitude.ts';
import type { ChartTheme, ThemeAutomationMode } from '../daylight/chart-theme.ts';
import {
  type BandMark,
  followSun,
  isDarker,
  NO_BAND,
  pauseStillHolds,
  type SunBand,
} from '../daylight/sun-band.ts';
import type { SunPlace } from '../daylight/sun-place.ts';

/** What the user is told, or asked, as the light changes. */
export type ThemePopup =
  | { kind: 'switched'; theme: ChartTheme; previous: ChartTheme }
  | { kind: 'prompt'; theme: ChartTheme }
  | { kind: 'redNightOff' };

export interface ThemeSituation {
  mode: ThemeAutomationMode;
  /** Follow the sun although the mode is off, because something else needs to know. */
  readsSky: boolean;
  nowMs: number;
  /** When the sun was last looked at. */
  lookedAt: number;
  place: SunPlace;
  band: SunBand;
  /** The theme that the user has picked. */
  pick: ChartTheme;
  /** Since when the user's pick overrides the sun; null while it doesn't. */
  pause: BandMark | null;
  /** Red night, and whether it was switched on by hand; one forced by the address is not listed. */
  redNight: { isOn: boolean; act: BandMark | null };
  /** The theme that was last announced, so that it isn't announced twice in one evening. */
  announced: ChartTheme | null;
}

export interface AutoThemeOutcome {
  altitudeDegrees: number | null;
  band: SunBand;
  pause: BandMark | null;
  releasesRedNight: boolean;
  popup: ThemePopup | null;
  announced: ChartTheme | null;
}

/** The theme on the screen. */
export const shownTheme = (
  mode: ThemeAutomationMode,
  committed: ChartTheme | null,
  pause: BandMark | null,
  pick: ChartTheme,
): ChartTheme => (mode === 'auto' && !pause && committed ? committed : pick);

export function evaluateAutoTheme(situation: ThemeSituation): AutoThemeOutcome {
  const { mode, readsSky, nowMs, lookedAt, place, pick } = situation;
  const quiet = {
    pause: null,
    releasesRedNight: false,
    popup: null,
    announced: situation.announced,
  };
  if (mode === 'off' && !readsSky) return { altitudeDegrees: null, band: NO_BAND, ...quiet };

  const altitudeDegrees = solarAltitude(nowMs, place.lat, place.lon);
  const band = followSun(situation.band, altitudeDegrees, nowMs, lookedAt);
  if (mode === 'off') return { altitudeDegrees, band, ...quiet };

  const before = situation.band.committed;
  const committed = band.committed;
  const holds = (mark: BandMark | null) => pauseStillHolds(mark, committed, nowMs, place);
  const hasDarkened = before !== null && committed !== null && isDarker(committed, before);
  const announced = committed === before || hasDarkened ? situation.announced : null;
  const news = hasDarkened && committed !== announced ? committed : null;

  if (mode === 'popupOnly') {
    const offered = news && isDarker(news, pick) ? news : null;
    return {
      altitudeDegrees,
      band,
      pause: null,
      releasesRedNight: false,
      popup: offered && { kind: 'prompt', theme: offered },
      announced: offered ?? announced,
    };
  }

  const pause = holds(situation.pause) ? situation.pause : null;
  const previous = shownTheme(mode, before, situation.pause, pick);
  const switched = news && !pause && isDarker(news, previous) ? news : null;
  const { isOn, act } = situation.redNight;
  const releasesRedNight = isOn && committed === 'day' && !holds(act);
  return {
    altitudeDegrees,
    band,
    pause,
    releasesRedNight,
    popup: releasesRedNight
      ? { kind: 'redNightOff' }
      : switched && { kind: 'switched', theme: switched, previous },
    announced: switched ?? announced,
  };
}
