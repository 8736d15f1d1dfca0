// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TideReading } from './tide-reading.ts';
import { TideStations } from './tide-stations.ts';
import { useTide } from './use-tide.ts';

vi.mock('../backend/backend.ts', () => ({
  mirlRestUrl: 'https://b.example/rest/v1/',
  mirlAnonKey: 'k',
}));

const M2 = { name: 'M2', amplitude_m: 1, phase_utc_deg: 0, speed_dph: 28.9841042 };
const BOSTON = {
  station: { id: 'noaa:1', name: 'Boston', lat: 42.35, lon: -71.05, station_type: 'R' },
  dist_m: 1_800,
  harmonics: [M2],
  datums: { MSL: 1.6, MLLW: 0 },
};
/** In degrees of latitude. */
const KILOMETRE = 1 / 111.195;

const request = vi.fn<typeof fetch>();
/** What the device keeps. */
const disk = new Map<string, string>();
const store = {
  get: async (key: string) => disk.get(key) ?? null,
  set: async (key: string, text: string) => void disk.set(key, text),
};
const openPage = () => new TideStations(undefined, store);
let stations: TideStations;
let reading: TideReading;
const root = () => createRoot(document.createElement('div'));
let mounted: ReturnType<typeof root>;

function Probe({ lat, lon, enabled }: { lat: number | null; lon: number; enabled: boolean }) {
  reading = useTide(lat, lon, enabled, stations);
  return null;
}
const show = (lat: number | null, lon = -71, enabled = true) =>
  act(async () => mounted.render(<Probe lat={lat} lon={lon} enabled={enabled} />));
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', request);
  vi.useFakeTimers({ now: Date.UTC(2025, 5, 1, 3) });
  request.mockReset().mockImplementation(async () => Response.json(BOSTON));
  disk.clear();
  stations = openPage();
  mounted = root();
});
afterEach(() => {
  act(() => mounted.unmount());
  vi.useRealTimers();
});

it('asks once, and again only 4 km further on, with the old tide until the new one is there', async () => {
  await show(42);
  expect(reading).toMatchObject({ state: 'reading', proximity: 'nearby' });
  const [url, init] = request.mock.calls[0]!;
  expect(url).toBe('https://b.example/rest/v1/rpc/nearest_tide_bundle');
  expect(JSON.parse(String(init?.body))).toEqual({ in_lat: 42, in_lon: -71, in_usable_only: true });
  await show(42 + 3.9 * KILOMETRE);
  expect(request).toHaveBeenCalledTimes(1);

  let answer = (_: Response) => {};
  request.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  await show(42 + 4.1 * KILOMETRE);
  expect(request).toHaveBeenCalledTimes(2);
  expect(reading).toMatchObject({ state: 'loading', sample: { time: Date.now() } });
  // A boat under way doesn't begin anew with every fix.
  await show(42 + 4.2 * KILOMETRE);
  expect(request).toHaveBeenCalledTimes(2);
  await act(async () => answer(Response.json(null)));
  expect(reading).toMatchObject({ state: 'noStationNearby', sample: null });
});

it('asks nothing without a place, when it is not wanted, and on the Great Lakes', async () => {
  await show(null);
  await show(42, -71, false);
  expect(reading).toMatchObject({ state: 'loading', bundle: null });
  await show(42.2, -81.2);
  expect(reading).toMatchObject({ state: 'greatLakes', bundle: null });
  expect(request).not.toHaveBeenCalled();
});

it('finds the tide once the line to the shore is there again', async () => {
  request.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await show(42);
  expect(reading).toMatchObject({ state: 'unreachable', sample: null });
  await pass(59_000);
  expect(request).toHaveBeenCalledTimes(1);
  await pass(1_000);
  expect(reading.state).toBe('reading');
});

it('goes on with the last station when the line is cut under way, as far as that reaches', async () => {
  await show(42.35, -71.05);
  request.mockRejectedValue(new TypeError('Failed to fetch'));
  await show(42.35 + 30 * KILOMETRE, -71.05);
  expect(reading).toMatchObject({
    state: 'reading',
    proximity: 'distant',
    bundle: { distM: expect.closeTo(30_000, -3) },
    sample: { time: Date.now() },
  });
  await show(42.35 + 101 * KILOMETRE, -71.05);
  expect(reading).toMatchObject({ state: 'unreachable', bundle: null, sample: null });
});

it('knows every station that it was ever told, also after a look elsewhere and a reload at sea', async () => {
  await show(42.35, -71.05);
  const seattle = { ...BOSTON.station, id: 'noaa:2', name: 'Seattle', lat: 47.6, lon: -122.34 };
  let answer = (_: Response) => {};
  request.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  await show(47.6, -122.34);
  // The tide of another coast doesn't stand under this place while the answer is awaited.
  expect(reading).toMatchObject({ state: 'loading', bundle: null, sample: null });
  await act(async () => answer(Response.json({ ...BOSTON, station: seattle })));
  expect(reading.bundle?.station.name).toBe('Seattle');

  // A router without a line to the shore takes the question and stays silent.
  request.mockImplementation(() => new Promise(() => {}));
  stations = openPage();
  await show(42.39, -71.05);
  const boston = { bundle: { station: { name: 'Boston' } }, sample: { time: Date.now() } };
  expect(reading).toMatchObject({ state: 'loading', ...boston });
  await pass(12_000);
  expect(reading).toMatchObject({ state: 'reading', bundle: boston.bundle });
});

it('shows the present tide every 30 seconds, and at once after a night asleep', async () => {
  await show(42);
  const evening = reading.sample?.heightMeters;
  await pass(30_000);
  expect(reading.sample?.time).toBe(Date.now());
  // Nothing ran meanwhile.
  vi.setSystemTime(Date.now() + 9 * 3_600_000);
  await act(async () => document.dispatchEvent(new Event('visibilitychange')));
  expect(reading.sample?.time).toBe(Date.now());
  expect(reading.sample?.heightMeters).not.toBeCloseTo(evening!, 1);
});
