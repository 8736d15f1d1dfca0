// @vitest-environment happy-dom
import { act, useLayoutEffect } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createValueStore } from '../../lib/value-store.ts';
import { DisplayBanners } from '../chart-screen/DisplayBanners.tsx';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { DisplayProvider, useDisplay } from './display-context.ts';
import { type ChartDisplay, useChartDisplay } from './use-chart-display.ts';

// React reads this flag to know that updates here are wrapped in `act`; without it, it warns.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// On the equator at an equinox the sun is 6 degrees high at 17:43, sets at 18:10, and is 6 degrees
// deep at 18:31.
const at = (time: string) => Date.parse(`2024-03-20T${time}Z`);

let root: Root;
let display: ChartDisplay;

/**
 * Shared by the tests and not reset between them, so a test that opens a panel has to set it back
 * to null.
 */
const openPanel = createValueStore<string | null>(null);

/** The page's colours when marks were last painted. */
let painted: string;

function Marks() {
  const { look } = useDisplay();
  // React runs a child's layout effects before its parent's, so this records whether the page
  // already has its new class when the marks below the screen are painted.
  useLayoutEffect(() => {
    if (look) painted = document.documentElement.className;
  }, [look]);
  return null;
}

/**
 * There is no fix, so the place of the sun rests on the preference stored in `beforeEach`.
 */
function Screen({ redNight = false }) {
  display = useChartDisplay({ redNightForcedByUrl: redNight, openPanel, fix: null });
  return (
    <DisplayProvider value={display}>
      <DisplayBanners />
      <Marks />
    </DisplayProvider>
  );
}

const open = (time: string, props = {}) => {
  // The clock is set before rendering, because the first picture is already chosen by the hour.
  vi.setSystemTime(at(time));
  act(() => root.render(<Screen {...props} />));
};
/**
 * Moves the clock and fires the timers on the way, whereas `vi.setSystemTime` moves the clock
 * alone.
 */
const pass = (seconds: number) => act(() => vi.advanceTimersByTime(seconds * 1000));
/**
 * Counts from the faked present to a time on the same date: from 18:00, `wait('20:00')` passes
 * 7200 seconds.
 */
const wait = (until: string) => pass((at(until) - Date.now()) / 1000);
const banner = () => document.querySelector('[role=status]')?.textContent ?? null;
const press = (testId: string) =>
  act(() => document.querySelector<HTMLElement>(`[data-testid="${testId}"]`)?.click());

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  // Must follow the clearing of storage. Latitude and longitude 0 make the sun times given above
  // hold.
  writePreference(PREFERENCES.sunPlace, { lat: 0, lon: 0 });
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  // Unmounts while the timers are still faked, so that the clean-up clears the timers it set.
  act(() => root.unmount());
  vi.useRealTimers();
  document.body.replaceChildren();
});

it('opens in the palette of the hour, without a word', () => {
  // The stored pick differs from the expected theme, so night can come only from the hour.
  writePreference(PREFERENCES.chartTheme, 'day');
  open('21:00');
  expect(display.look).toMatchObject({
    className: 'theme-standard chart-night',
    colourTable: 'NIGHT',
  });
  expect(banner()).toBeNull();
  expect(document.documentElement.className).toBe('theme-standard chart-night');
});

it('tells of the dark, and lets the user keep the light until it changes', () => {
  open('18:00');
  expect(display.theme).toBe('dusk');
  // Goes minute by minute and stops at the first banner, since a long pass would run beyond the
  // few seconds for which it is shown.
  for (let minute = 0; minute < 60 && !banner(); minute += 1) pass(60);
  expect(display.theme).toBe('night');
  expect(banner()).toContain('GETTING DARK — CHART SET TO NIGHT.');
  press('chart.themeBanner.action');
  expect([display.theme, banner()]).toEqual(['dusk', null]);
  wait('20:00');
  expect(display.theme).toBe('dusk');
  // Jumps to noon of the next day without firing timers, as on a device that slept; the three
  // minutes after it let the ticks notice.
  act(() => vi.setSystemTime(at('12:00') + 86_400_000));
  pass(180);
  expect(display.theme).toBe('day');
});

describe('red night', () => {
  it('is forced by the address, whatever the light, until the user ends it', () => {
    open('12:00', { redNight: true });
    expect(display.look.className).toBe('theme-rednight chart-night');
    wait('12:10');
    expect(display.isRedNight).toBe(true);
    act(() => display.setRedNight(false));
    expect(display.isRedNight).toBe(false);
    // The marks must have been painted again with the page already in its day class.
    expect(painted).toBe('theme-standard chart-day');
  });

  it('left on from the night ends by day, unless the user keeps it', () => {
    writePreference(PREFERENCES.redNight, true);
    // Set without any act of the user on record, which is why noon ends it. Pressing the banner's
    // action records one, and red night then lasts.
    open('12:00');
    expect(banner()).toContain('DAYLIGHT — RED NIGHT TURNED OFF.');
    press('chart.themeBanner.action');
    wait('12:30');
    expect(display.isRedNight).toBe(true);
  });

  it('comes and goes with the night when night watch may, but for the night the user ends it', () => {
    writePreference(PREFERENCES.nightWatchRedNight, true);
    open('21:00');
    expect(display.isRedNight).toBe(true);
    act(() => display.nightWatch.pause());
    expect([display.nightWatch.stage, display.isRedNight]).toEqual(['day', false]);
    act(() => display.nightWatch.resume());
    expect([display.nightWatch.stage, display.isRedNight]).toEqual(['night', true]);
    act(() => display.setRedNight(false));
    // An hour of further ticks shows that night watch does not turn red night back on in the same
    // night.
    wait('22:00');
    expect(display.isRedNight).toBe(false);
  });

  it('ends by day on a device that slept from one night into the next', () => {
    writePreference(PREFERENCES.themeAutomation, 'off');
    writePreference(PREFERENCES.nightWatchRedNight, true);
    open('21:00');
    // Both ends of the jump are at 21:00, so the day between is never seen. One minute later it is
    // still night; 15 hours more lead to 12:01, when red night has to end.
    act(() => vi.setSystemTime(at('21:00') + 86_400_000));
    pass(60);
    expect(display.isRedNight).toBe(true);
    pass(15 * 3600);
    expect(display.isRedNight).toBe(false);
  });
});

it('shows the faded controls for ten seconds after a touch, and while a panel is open', () => {
  // An absent attribute counts as not revealed.
  const revealed = () => display.rootProps['data-night-watch-revealed'] ?? false;
  const touch = () => act(() => void window.dispatchEvent(new Event('pointerdown')));
  open('21:00');
  expect(revealed()).toBe(false);
  touch();
  pass(8);
  // The second touch comes at 8 s and the check at 16 s, so the controls are still shown only if a
  // touch starts the ten seconds anew. Three more seconds make 11 since that touch.
  touch();
  pass(8);
  expect(revealed()).toBe(true);
  pass(3);
  expect(revealed()).toBe(false);
  act(() => openPanel.set('menu'));
  pass(60);
  expect(revealed()).toBe(true);
  act(() => openPanel.set(null));
  pass(11);
  expect(revealed()).toBe(false);
});

it('lets a touch in the dark wake a faded control, and the next one press it', () => {
  const pressed: string[] = [];
  for (const fades of ['hide', 'keep']) {
    const control = document.body.appendChild(document.createElement('button'));
    control.dataset.nightWatch = fades;
    control.addEventListener('click', () => pressed.push(fades));
  }
  const tap = (fades: string) =>
    act(() => {
      const control = document.querySelector(`button[data-night-watch=${fades}]`)!;
      // The events bubble and can be cancelled, as real ones do, so a listener higher up can hold
      // back the click.
      for (const type of ['pointerdown', 'pointerup', 'click'])
        control.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }));
    });
  open('21:00');
  tap('hide');
  expect(pressed).toEqual([]);
  tap('hide');
  expect(pressed).toEqual(['hide']);
  // Outlasts the ten seconds, so the controls are faded again; a control marked keep nevertheless
  // answers its first tap.
  pass(11);
  tap('keep');
  expect(pressed).toEqual(['hide', 'keep']);
});

it('reminds of the navigation lights once an evening', () => {
  writePreference(PREFERENCES.navLights, true);
  open('17:30');
  // Sunset is at 18:10, so the two checks stand 16 and 14 minutes before it, on either side of the
  // moment the reminder appears.
  wait('17:54');
  expect(banner()).toBeNull();
  wait('17:56');
  expect(banner()).toMatch(/^SUNSET \d\d:\d\d — DON'T FORGET YOUR NAV LIGHTS\.$/);
  press('chart.navLightsBanner.dismiss');
  // Turning the preference off and on again must not bring back a reminder already given for this
  // sunset.
  act(() => writePreference(PREFERENCES.navLights, false));
  act(() => writePreference(PREFERENCES.navLights, true));
  wait('18:20');
  expect(banner()).toBeNull();
  expect(readPreference(PREFERENCES.navLightsLastSunset)).not.toBeNull();
});

it('shows the reminder that another tab has given, and gives none of its own', () => {
  const notified = vi.fn();
  vi.stubGlobal('Notification', Object.assign(notified, { permission: 'granted' }));
  writePreference(PREFERENCES.navLights, true);
  open('17:50');
  const { key, form } = PREFERENCES.navLightsLastSunset;
  // Written straight to storage, as another tab would do. Browsers do not send the storage event
  // to the tab that writes, so it is dispatched by hand.
  localStorage.setItem(key, form.write(at('18:10')) ?? '');
  act(() => void dispatchEvent(new StorageEvent('storage', { key })));
  expect(banner()).toMatch(/^SUNSET/);
  wait('19:00');
  expect(banner()).not.toBeNull();
  // The banner still stands 50 minutes after sunset and is gone after 62. Permission is granted in
  // the stub, so zero calls mean that this tab chose to give no notification.
  wait('19:12');
  expect([banner(), notified.mock.calls.length]).toEqual([null, 0]);
  vi.unstubAllGlobals();
});

it('reminds at once when the chart is opened after sunset', () => {
  writePreference(PREFERENCES.navLights, true);
  open('18:20');
  expect(banner()).toMatch(/^SUNSET WAS/);
});
