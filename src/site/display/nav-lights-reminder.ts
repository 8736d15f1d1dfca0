/*
 * Finds out every minute, and whenever a setting or the place changes, whether the reminder of
 * sunset is due, and keeps the schedule and the banner in a store. A due tick doesn't set the
 * banner itself: it writes the sunset to the preferences, and the subscription to that preference
 * shows it, so this tab and the others take the same path. The written sunset also goes into the
 * next schedule as the last one reminded of. Nothing runs until `start` is called, and the
 * function it returns ends it all.
 */
import type { LatLon } from '../../lib/geodesy.ts';
import { createValueStore } from '../../lib/value-store.ts';
import {
  LATE_WINDOW_MS,
  type NavLightsLead,
  type NavLightsPlace,
  type NavLightsSchedule,
  scheduleNavLightsReminder,
} from '../daylight/nav-lights.ts';
import type { SunsetNews } from '../daylight/nav-lights-words.ts';
import { asLatLon, isSamePlace, snapSunPlace } from '../daylight/sun-place.ts';
import { onPageVisible } from '../device/page-hidden.ts';
import {
  readPreference,
  subscribePreference,
  writePreference,
} from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';

const TICK_MS = 60_000;

export interface NavLightsState {
  schedule: NavLightsSchedule;
  /** When the schedule was made. */
  at: number;
  banner: SunsetNews | null;
}

/** Reminds of the navigation lights once an evening while the chart is open. */
export class NavLightsReminder {
  readonly #deliver: (news: SunsetNews, lead: NavLightsLead) => void;
  readonly #now: () => number;
  readonly state;
  #fix: LatLon | null = null;

  /** `deliver` tells those who don't look at the chart. */
  constructor(
    deliver: (news: SunsetNews, lead: NavLightsLead) => void,
    now: () => number = Date.now,
  ) {
    this.#deliver = deliver;
    this.#now = now;
    // No fix can have come yet, so this first schedule rests on the remembered place, or on none.
    this.state = createValueStore<NavLightsState>({
      schedule: this.#schedule(now()),
      at: now(),
      banner: null,
    });
  }

  start(): () => void {
    const tick = () => this.#tick();
    const timer = setInterval(tick, TICK_MS);
    const stops = [
      onPageVisible(tick),
      subscribePreference(PREFERENCES.navLights, tick),
      subscribePreference(PREFERENCES.navLightsLead, tick),
      subscribePreference(PREFERENCES.navLightsLastSunset, this.#show),
      () => clearInterval(timer),
    ];
    // Comes after the subscriptions, because a due tick writes the last sunset and `#show` must
    // already be listening.
    tick();
    return () => {
      for (const stop of stops) stop();
    };
  }

  feedFix(fix: LatLon | null): void {
    const previous = this.#fix;
    this.#fix = fix;
    // Both places are snapped first, so small movements don't cause a new schedule with every fix.
    // A lost fix causes none either; the next tick falls back to the remembered place.
    const hasMoved = fix && !isSamePlace(snapSunPlace(fix), previous && snapSunPlace(previous));
    if (hasMoved) this.#tick();
  }

  closeBanner(): void {
    // The sunset stays recorded as reminded of, so closing the banner doesn't make the reminder
    // due again.
    this.state.set({ ...this.state.get(), banner: null });
  }

  #tick(): void {
    const at = this.#now();
    const schedule = this.#schedule(at);
    if (schedule.kind !== 'due') {
      const { banner } = this.state.get();
      // After the reminder the schedule is no longer due, yet the banner must stay. It goes when
      // reminders are switched off or once the late window after its own sunset has passed.
      const isOver = schedule.kind === 'off' || (banner && at >= banner.sunsetMs + LATE_WINDOW_MS);
      this.state.set({ schedule, at, banner: isOver ? null : banner });
      return;
    }
    const { sunsetMs, late } = schedule;
    // Kept first: a reload right after the reminder must not repeat it. Every tab hears of it.
    writePreference(PREFERENCES.navLightsLastSunset, sunsetMs);
    this.#deliver({ sunsetMs, late }, readPreference(PREFERENCES.navLightsLead));
  }

  /** Shows what this tab or another one has just reminded of: the other one may be out of sight. */
  readonly #show = (): void => {
    const at = this.#now();
    const sunsetMs = readPreference(PREFERENCES.navLightsLastSunset);
    // A sunset too long past is not shown, and whatever is in the store stays as it was.
    if (sunsetMs === null || at >= sunsetMs + LATE_WINDOW_MS) return;
    // Worked out anew by this tab's clock, since only the time of sunset is shared.
    const banner = { sunsetMs, late: at > sunsetMs };
    this.state.set({ schedule: this.#schedule(at), at, banner });
  };

  #schedule(nowMs: number): NavLightsSchedule {
    return scheduleNavLightsReminder({
      enabled: readPreference(PREFERENCES.navLights),
      lead: readPreference(PREFERENCES.navLightsLead),
      nowMs,
      place: this.#place(),
      lastRemindedSunsetMs: readPreference(PREFERENCES.navLightsLastSunset),
    });
  }

  #place(): NavLightsPlace | null {
    const fix = asLatLon(this.#fix);
    if (fix) return { ...fix, source: 'fix' };
    const remembered = readPreference(PREFERENCES.sunPlace);
    return remembered && { ...remembered, source: 'lastKnown' };
  }
}
