/*
 * Keeps a chart screen's colours in a value store and changes them with the sun, the boat's place
 * and the preferences. The constructor puts a first theme in the store without writing a
 * preference; `start` then evaluates at once, again each minute, and when the page comes into
 * sight. An evaluation runs from place to decision to state, and afterwards keeps the pause,
 * releases red night or shows a popup. The user's choices are written as preferences, and the
 * subscriptions made in `start` bring them into the shown colours.
 */
import type { LatLon } from '../../lib/geodesy.ts';
import { solarAltitude } from '../../lib/solar-altitude.ts';
import { createValueStore } from '../../lib/value-store.ts';
import type { ChartTheme, ThemeAutomationMode } from '../daylight/chart-theme.ts';
import type { SkyReading } from '../daylight/night-watch.ts';
import { type BandMark, NO_BAND, type SunBand, themeBandFor } from '../daylight/sun-band.ts';
import {
  clockOffsets,
  isSamePlace,
  type SunPlace,
  snapSunPlace,
  sunPlaceFor,
} from '../daylight/sun-place.ts';
import { onPageVisible } from '../device/page-hidden.ts';
import {
  readPreference,
  subscribePreference,
  writePreference,
} from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { type ChartLook, chartLook } from './chart-look.ts';
import {
  type AutoThemeOutcome,
  evaluateAutoTheme,
  shownTheme,
  type ThemePopup,
} from './theme-automation.ts';

const TICK_MS = 60_000;
const POPUP_MS = { switched: 7_000, prompt: 10_000, redNightOff: 7_000 } as const;

/** What is on the screen. Whoever wants to know the theme asks for this. */
export interface ShownColours {
  theme: ChartTheme;
  isRedNight: boolean;
  look: ChartLook;
}

export interface AutoThemeState extends ShownColours {
  sky: SkyReading;
  altitudeDegrees: number | null;
  popup: ThemePopup | null;
  /** Red night for this page alone, as its address asked. */
  isRedNightForced: boolean;
}

/** Looks at the sun for one chart screen and lets the chart's colours follow it. */
export class AutoTheme {
  readonly #now: () => number;
  readonly state;
  /**
   * Goes into each decision and is replaced by its result, so one look at the sun depends on the
   * look before.
   */
  #band: SunBand = NO_BAND;
  #place: SunPlace;
  #fix: LatLon | null = null;
  #announced: ChartTheme | null = null;
  #closing: ReturnType<typeof setTimeout> | undefined;

  /** Decides the first picture's theme, but changes nothing yet. */
  constructor(isRedNightForced: boolean, now: () => number = Date.now) {
    this.#now = now;
    this.#place = this.#findPlace();
    this.state = createValueStore<AutoThemeState>({
      sky: { band: null, place: this.#place, at: now() },
      altitudeDegrees: null,
      popup: null,
      isRedNightForced,
      ...shownColours(null, isRedNightForced),
    });
    // `#decide` reads the store, so the store must exist by now. The outcome's pause, popup and
    // red night release are left for `start` to act on.
    this.#look(this.#decide());
  }

  /** Follows the sun until the returned function is called. */
  start(): () => void {
    this.#evaluate();
    const timer = setInterval(() => this.#evaluate(), TICK_MS);
    // An empty change is enough, because `#update` reads the preferences afresh and derives the
    // colours again.
    const choose = () => this.#update({});
    const stops = [
      onPageVisible(() => this.#evaluate()),
      subscribePreference(PREFERENCES.nightWatch, () => this.#evaluate()),
      subscribePreference(PREFERENCES.themeAutomation, () => this.#startAnew()),
      subscribePreference(PREFERENCES.chartTheme, choose),
      subscribePreference(PREFERENCES.themePause, choose),
      subscribePreference(PREFERENCES.redNight, choose),
      subscribePreference(PREFERENCES.einkMode, choose),
      () => clearInterval(timer),
      () => clearTimeout(this.#closing),
    ];
    // `#closing` is read when the stops run, so the timer cleared is that of the latest popup.
    return () => {
      for (const stop of stops) stop();
    };
  }

  feedFix(fix: LatLon | null): void {
    // Taken before `#fix` is replaced, so that old and new can be compared below. Losing the fix
    // does not evaluate at once; a later evaluation takes it into account.
    const previous = this.#fix && snapSunPlace(this.#fix);
    this.#fix = fix;
    if (!fix) return;
    const snapped = snapSunPlace(fix);
    if (!isSamePlace(snapped, readPreference(PREFERENCES.sunPlace))) {
      writePreference(PREFERENCES.sunPlace, snapped);
    }
    if (!isSamePlace(snapped, previous)) this.#evaluate();
  }

  pick(theme: ChartTheme): void {
    this.closePopup();
    writePreference(PREFERENCES.chartTheme, theme);
    // Under automation the pick is accompanied by a mark of the present band and time, which the
    // decision and `shownTheme` read as the pause.
    if (readPreference(PREFERENCES.themeAutomation) === 'auto') {
      this.#keep('themePause', this.#markNow());
    }
  }

  setMode(mode: ThemeAutomationMode): void {
    if (mode === readPreference(PREFERENCES.themeAutomation)) return;
    const { theme } = this.state.get();
    // Makes the theme on the screen the pick before the mode changes. With a pick of day and night
    // shown, night is written first, so the decision that follows the new mode does not start from
    // the older day.
    if (theme !== readPreference(PREFERENCES.chartTheme)) {
      writePreference(PREFERENCES.chartTheme, theme);
    }
    writePreference(PREFERENCES.themeAutomation, mode);
  }

  setRedNight(isOn: boolean): void {
    // The mark tells the decision that red night is the user's own act; ending it clears the mark.
    this.#keep('redNightAct', isOn ? this.#markNow() : null);
    writePreference(PREFERENCES.redNight, isOn);
    // A red night forced by the address outweighs the preference in `shownColours`, so it has to
    // be lifted as well.
    if (!isOn) this.#update({ isRedNightForced: false });
  }

  /** Night watch does not count as the user's own act. */
  setRedNightByWatch(isOn: boolean): void {
    this.#keep('redNightAct', null);
    writePreference(PREFERENCES.redNight, isOn);
  }

  acceptPopup(): void {
    // Read before `closePopup`, which sets it to null.
    const { popup } = this.state.get();
    this.closePopup();
    if (popup?.kind === 'redNightOff') this.setRedNight(true);
    // Undoing a switch goes through `pick` and so pauses automation, while accepting a prompt
    // writes the theme without a pause.
    if (popup?.kind === 'switched') this.pick(popup.previous);
    if (popup?.kind === 'prompt') writePreference(PREFERENCES.chartTheme, popup.theme);
  }

  closePopup(): void {
    clearTimeout(this.#closing);
    if (this.state.get().popup) this.#update({ popup: null });
  }

  #evaluate(): void {
    const place = this.#findPlace();
    // A band for a guessed place says nothing about the boat's own.
    if (place.source === 'fix' && this.#place.source !== 'fix') this.#band = NO_BAND;
    this.#place = place;
    // Uses the band and time of the previous look, so it must come before `#look` overwrites both.
    const decision = this.#decide();
    this.#announced = decision.announced;
    this.#look(decision);
    // The subscriptions to the pause and to red night lead to `#update`, not back here, so these
    // writes start no further evaluation.
    this.#keep('themePause', decision.pause);
    if (decision.releasesRedNight) this.setRedNightByWatch(false);
    if (decision.popup) this.#show(decision.popup);
  }

  /**
   * Gathers the inputs and changes nothing itself. Red night counts as off while the address
   * forces it, so daylight does not release it.
   */
  #decide(): AutoThemeOutcome {
    return evaluateAutoTheme({
      mode: readPreference(PREFERENCES.themeAutomation),
      readsSky: readPreference(PREFERENCES.nightWatch),
      nowMs: this.#now(),
      lookedAt: this.state.get().sky.at,
      place: this.#place,
      band: this.#band,
      pick: readPreference(PREFERENCES.chartTheme),
      pause: readPreference(PREFERENCES.themePause),
      redNight: {
        isOn: readPreference(PREFERENCES.redNight) && !this.state.get().isRedNightForced,
        act: readPreference(PREFERENCES.redNightAct),
      },
      announced: this.#announced,
    });
  }

  #look({ band, altitudeDegrees }: AutoThemeOutcome): void {
    this.#band = band;
    const sky = { band: band.committed, place: this.#place, at: this.#now() };
    this.#update({ sky, altitudeDegrees });
  }

  /**
   * Clears what was learnt under the former mode before evaluating, or the old band, announcement
   * and pause would enter the new decision.
   */
  #startAnew(): void {
    this.#band = NO_BAND;
    this.#announced = null;
    this.closePopup();
    this.#keep('themePause', null);
    this.#evaluate();
  }

  #findPlace(): SunPlace {
    const offsets = clockOffsets(new Date(this.#now()));
    return sunPlaceFor(this.#fix, readPreference(PREFERENCES.sunPlace), offsets);
  }

  #markNow(): BandMark {
    const at = this.#now();
    const { lat, lon } = this.#place;
    // Until a band is committed, the sun's altitude at this moment and place supplies one.
    return { band: this.#band.committed ?? themeBandFor(solarAltitude(at, lat, lon)), at };
  }

  #keep(name: 'themePause' | 'redNightAct', mark: BandMark | null): void {
    // Compares by content, so an equal mark is not written again and subscribers are left alone.
    // Null against null gives undefined on both sides and also counts as equal.
    const kept = readPreference(PREFERENCES[name]);
    if (kept?.at !== mark?.at || kept?.band !== mark?.band)
      writePreference(PREFERENCES[name], mark);
  }

  #show(popup: ThemePopup): void {
    // Without this the former timer would close the new popup early: after a prompt at 0 s and a
    // switch at 6 s, it would fire at 10 s instead of 13 s.
    clearTimeout(this.#closing);
    this.#update({ popup });
    this.#closing = setTimeout(() => this.closePopup(), POPUP_MS[popup.kind]);
  }

  #update(change: Partial<Omit<AutoThemeState, keyof ShownColours>>): void {
    const before = this.state.get();
    const now = { ...before, ...change };
    const shown = shownColours(now.sky.band, now.isRedNightForced);
    // Keeps the former look object when its content is the same, so code that depends on its
    // identity does not run again at each tick.
    const isSameLook = JSON.stringify(shown.look) === JSON.stringify(before.look);
    this.state.set({ ...now, ...shown, look: isSameLook ? before.look : shown.look });
  }
}

function shownColours(band: ChartTheme | null, isRedNightForced: boolean): ShownColours {
  const theme = shownTheme(
    readPreference(PREFERENCES.themeAutomation),
    band,
    readPreference(PREFERENCES.themePause),
    readPreference(PREFERENCES.chartTheme),
  );
  const isRedNight = isRedNightForced || readPreference(PREFERENCES.redNight);
  return {
    theme,
    isRedNight,
    look: chartLook(theme, isRedNight, readPreference(PREFERENCES.einkMode)),
  };
}
