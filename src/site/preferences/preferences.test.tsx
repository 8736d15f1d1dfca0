// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { durablePrefs } from '../storage/durable-prefs.ts';
import {
  readPreference,
  subscribePreference,
  valueFrom,
  writePreference,
} from './preference-store.ts';
import { PREFERENCES } from './table.ts';
import { usePreference } from './use-preference.ts';

// React expects this flag wherever `act` is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

afterEach(() => {
  // A method of this storage can't be put back, so its mock at least does what the method does.
  vi.resetAllMocks();
  vi.restoreAllMocks();
  // The next test must find nothing stored: the switches below start as on only because the relief
  // written as off is gone by then.
  localStorage.clear();
});

// Each row is a preference, a stored text and the value expected, with null for nothing stored.
// 'S101' passes because wordOf lowers capitals, while 'POPUPONLY' and 'OFF' meet exact forms and
// give the fallback. '7' is no listed limit and gives 10, but '300' is a number and is brought to
// 200.
it.each([
  ['symbolFamily', null, 's52'],
  ['symbolFamily', 'S101', 's101'],
  ['symbolFamily', 's-101', 's52'],
  ['themeAutomation', 'POPUPONLY', 'auto'],
  ['landLayers', 'maybe', true],
  ['landLayers', 'off', false],
  ['redNight', 'yes', false],
  ['cogLine', 'OFF', true],
  ['aisCpaLimitNm', ' 0.50 ', 0.5],
  ['aisCpaLimitNm', '2', 2],
  ['aisTcpaLimitMin', '7', 10],
  ['aisOwnMmsi', '123456789012345678901234567890', '123456789012345678901234'],
  ['boatColour', ' Blue ', 'blue'],
  ['boatColour', 'green', 'red'],
  ['waypointScale', ' 85 ', 85],
  ['waypointScale', '85%', 100],
  ['waypointScale', '300', 200],
  ['waypointScale', '87.4', 87],
] as const)('%s reads %j as %j', (name, text, value) => {
  expect(valueFrom<unknown>(PREFERENCES[name], text)).toBe(value);
});

// 'LARGE' is translated to '140' and then read like any other size. Once 90 stands under the new
// key, the older key is no longer asked.
it('reads the older size of depth numbers until a new one is chosen', () => {
  localStorage.setItem('zavo.chart.depthLabelSize', 'LARGE');
  expect(readPreference(PREFERENCES.depthNumberScale)).toBe(140);
  writePreference(PREFERENCES.depthNumberScale, 90);
  expect(readPreference(PREFERENCES.depthNumberScale)).toBe(90);
});

it('keeps a choice with its durable copy and tells those who follow it, here and in other tabs', () => {
  const write = vi.spyOn(durablePrefs, 'write');
  const heard = vi.fn();
  const stop = subscribePreference(PREFERENCES.redNight, heard);
  writePreference(PREFERENCES.redNight, true);
  expect(write).toHaveBeenCalledWith('zavo.chart.redNight', 'on');
  expect(heard).toHaveBeenCalledTimes(1);

  // Relief raises the same window event as redNight, so the listener's comparison of keys is all
  // that keeps the count at 1.
  writePreference(PREFERENCES.relief, false);
  window.dispatchEvent(new StorageEvent('storage', { key: 'zavo.chart.relief' }));
  expect(heard).toHaveBeenCalledTimes(1);

  window.dispatchEvent(new StorageEvent('storage', { key: 'zavo.chart.redNight' }));
  // A null key means a cleared storage, which concerns every follower: 1 call before, 2 from these
  // events, 3 in all.
  window.dispatchEvent(new StorageEvent('storage', { key: null }));
  expect(heard).toHaveBeenCalledTimes(3);

  stop();
  writePreference(PREFERENCES.redNight, false);
  expect(heard).toHaveBeenCalledTimes(3);
});

it('lets a choice count on the page though the storage is full', () => {
  // With nothing stored, the read below has to come from the texts that the store holds in memory
  // for the life of the page.
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  writePreference(PREFERENCES.chartTheme, 'night');
  expect(localStorage.getItem('zavo.chart.theme')).toBeNull();
  expect(readPreference(PREFERENCES.chartTheme)).toBe('night');
});

it('shows every part of the page the same choice', () => {
  const Switch = () => {
    const [isOn, set] = usePreference(PREFERENCES.relief);
    return (
      <button type="button" onClick={() => set(!isOn)}>
        {isOn ? 'on' : 'off'}
      </button>
    );
  };
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const shown = () => [...place.querySelectorAll('button')].map((button) => button.textContent);
  act(() =>
    root.render(
      <>
        <Switch />
        <Switch />
      </>,
    ),
  );
  expect(shown()).toEqual(['on', 'on']);
  // Only the first button is clicked. The second follows through the event that the write raises,
  // since the two share no React state.
  act(() => place.querySelector('button')?.click());
  expect(shown()).toEqual(['off', 'off']);
  act(() => root.unmount());
});
