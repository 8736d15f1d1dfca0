// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useIsPressing } from '../chart-frame/pressing-matters.ts';
import { TideRail } from './TideRail.tsx';
import { formatTideMoment } from './tide-formats.ts';

vi.mock('../backend/backend.ts', () => ({
  mirlRestUrl: 'https://b.example/rest/v1/',
  mirlAnonKey: 'k',
}));

const HOUR_MS = 3_600_000;
const NOON = Date.UTC(2025, 2, 3, 12);
/** High at noon and midnight UTC, 1 m either way about 1 m. */
const STATION = {
  station: { id: 'noaa:1', name: 'Boston', lat: 42.35, lon: -71.05, station_type: 'R' },
  dist_m: 40_001,
  harmonics: [{ name: 'S2', amplitude_m: 1, phase_utc_deg: 0, speed_dph: 30 }],
  datums: { MSL: 1, MLLW: 0 },
};

let answer: unknown;
let page: HTMLElement;
let root: ReturnType<typeof createRoot>;
const chip = () => page.querySelector('button')!;
const press = () => act(async () => chip().click());

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', async () => Response.json(answer));
  vi.useFakeTimers({ now: NOON - 3 * HOUR_MS });
  answer = STATION;
  page = document.body.appendChild(document.createElement('div'));
  root = createRoot(page);
});
afterEach(() => {
  act(() => root.unmount());
  page.remove();
  vi.useRealTimers();
});

const show = (lat = 42, lon = -71) =>
  act(async () => root.render(<TideRail lat={lat} lon={lon} unit="M" enabled />));

it('says in one sentence how the tide stands, and that the station is far', async () => {
  await show();
  const at = formatTideMoment(NOON, NOON - 3 * HOUR_MS);
  expect(chip().getAttribute('aria-label')).toMatch(
    `Tide at Boston: 1.00 m above chart datum, the water is rising, next high water at ${at}. Far station`,
  );
  expect(chip().textContent).toBe('1.00 m FLOOD›');
  await press();
  expect(page.textContent).toContain('FAR STATION — TIMING/HEIGHT WILL DIFFER HERE');
  expect(page.querySelector('[role=slider]')?.getAttribute('aria-valuemax')).toBe('144');
});

it('does not pass a tide that hardly rises for slack water', async () => {
  answer = { ...STATION, harmonics: [{ ...STATION.harmonics[0], amplitude_m: 0.1 }] };
  await show(44);
  expect(chip().getAttribute('aria-label')).toContain('though a current may run');
  await press();
  expect(page.textContent).toContain('not of the current');
});

it('marks no pause of the tide as high and low water on the curve', async () => {
  const pausing = [
    { name: 'S1', amplitude_m: 0.3, phase_utc_deg: 0, speed_dph: 15 },
    { name: 'S2', amplitude_m: 0.08, phase_utc_deg: 0, speed_dph: 30 },
  ];
  answer = { ...STATION, harmonics: pausing };
  await show(46);
  await press();
  const curve = page.querySelector('[role=slider]')?.getAttribute('aria-label');
  expect(curve?.match(/High|Low/g)).toEqual(['High', 'Low']);
});

it('calls no station the nearest while nobody can tell', async () => {
  await show(43);
  expect(chip().getAttribute('aria-label')).toContain('this is the nearest NOAA station there is');
  vi.stubGlobal('fetch', async () => Promise.reject(new TypeError('offline')));
  await show(43.1);
  expect(chip().getAttribute('aria-label')).toMatch(
    /Far station — 4\d\.\d NM from the middle of the chart\.$/,
  );
});

it('needs the room of what only offers itself while its panel is open', async () => {
  const Offer = () => !useIsPressing() && <a href="/app">Open in app</a>;
  const offer = () => page.querySelector('a');
  await act(async () =>
    root.render(
      <>
        <TideRail lat={42} lon={-71} unit="M" enabled />
        <Offer />
      </>,
    ),
  );
  await press();
  expect(offer()).toBeNull();
  await press();
  expect(offer()).not.toBeNull();
});

it('still knows the next tides after a night on the screen', async () => {
  vi.setSystemTime(new Date(2025, 2, 3, 15));
  await show();
  await press();
  expect(page.querySelector('h3')?.textContent).toMatch(/TIMES IN \S/);
  // Before the next morning's turns stands their day.
  expect(page.querySelector('[role=slider]')?.getAttribute('aria-label')).toMatch(
    /at \p{L}+ \d\d:/u,
  );
  await act(() => vi.advanceTimersByTimeAsync(20 * HOUR_MS));
  expect(page.textContent).not.toContain('No further');
  expect(page.querySelector('line')).not.toBeNull();
});

it.each([
  {
    of: 'the Great Lakes',
    lat: 42.2,
    lon: -81.2,
    says: 'The Great Lakes have no astronomical tide',
  },
  { of: 'no station', lat: 41, answer: null, says: 'No NOAA tide station near this position.' },
  {
    of: 'a station without constants',
    lat: 40,
    answer: { ...STATION, harmonics: [] },
    says: 'Missing: station serves no harmonic constants.',
  },
])('tells of $of', async ({ lat, lon, says, ...row }) => {
  if ('answer' in row) answer = row.answer;
  await show(lat, lon);
  expect(chip().textContent).toBe('TIDE›');
  await press();
  expect(page.textContent).toContain(says);
});
