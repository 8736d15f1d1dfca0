// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ConditionsTransport } from '../backend/transports/conditions-transport.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { lastKnownFix } from '../position/position-reading.ts';
import type { MarineWeather } from './marine-weather.ts';
import { type NwsClient, NwsError } from './nws-client.ts';
import { useMarineWeather } from './use-marine-weather.ts';
import { useWeatherPlace } from './use-weather-place.ts';

const MINUTE_MS = 60_000;
const MILE = 1 / 60;
const ZONE = { id: 'ANZ930', name: 'Harbor', office: 'ZVO', isOffshore: false };
const SEGMENT = { zoneCodes: ['ANZ930'], expiryRaw: '010900', headlines: [], passages: [] };

const nws = {
  zone: vi.fn<NwsClient['zone']>(),
  alerts: vi.fn<NwsClient['alerts']>(),
  forecast: vi.fn<NwsClient['forecast']>(),
};
const conditions = { conditions: vi.fn<ConditionsTransport['conditions']>() };
const calls = () =>
  [nws.zone, nws.alerts, nws.forecast, conditions.conditions].map((ask) => ask.mock.calls.length);

let weather: MarineWeather;
let boat: ReturnType<typeof trialPosition>;
let root: ReturnType<typeof createRoot>;

const lastFix = () => lastKnownFix(boat.position.get());

function Probe({ isOpen }: { isOpen: boolean }) {
  weather = useMarineWeather({
    nws: isOpen ? nws : null,
    conditions: isOpen ? conditions : null,
    place: useWeatherPlace(boat.position),
    lastFix,
  });
  return null;
}
const show = (isOpen = true) => act(async () => root.render(<Probe isOpen={isOpen} />));
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const sailTo = (latitude: number) => act(async () => boat.set(fixedReading({ latitude })));

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers({ now: Date.UTC(2025, 5, 1) });
  boat = trialPosition(fixedReading({ latitude: 42 }));
  nws.zone.mockReset().mockResolvedValue(ZONE);
  nws.alerts.mockReset().mockResolvedValue({ hazards: [], updated: null });
  nws.forecast
    .mockReset()
    .mockResolvedValue({ segment: SEGMENT, issued: Date.now(), issuingOffice: 'KZVO' });
  conditions.conditions
    .mockReset()
    .mockResolvedValue({ kind: 'unavailable', failure: 'noStationInRange' });
  root = createRoot(document.createElement('div'));
});
afterEach(() => {
  act(() => root.unmount());
  vi.useRealTimers();
});

it('asks nothing while the panel is closed, and everything when it opens', async () => {
  await show(false);
  await pass(20 * MINUTE_MS);
  expect(calls()).toEqual([0, 0, 0, 0]);
  await show();
  expect(calls()).toEqual([1, 1, 1, 1]);
  expect(weather).toMatchObject({
    zone: ZONE,
    warnings: { status: 'ready', ageMs: 0 },
    forecast: { status: 'ready', currency: { isStale: false } },
    conditions: { status: 'failed', failure: 'noStationInRange' },
  });
  await show(false);
  await pass(20 * MINUTE_MS);
  expect(calls()).toEqual([1, 1, 1, 1]);
  expect(weather.warnings).toMatchObject({ ageMs: 20 * MINUTE_MS, stale: true });
});

it('is as fresh as the last answer, not as the last tick', async () => {
  nws.alerts.mockImplementation(async () => {
    vi.setSystemTime(Date.now() + 4_000);
    return { hazards: [], updated: null };
  });
  await show();
  expect(weather.warnings).toMatchObject({ ageMs: 0, stale: false });
});

it('looks for another zone only five miles on', async () => {
  await show();
  await sailTo(42 + 4 * MILE);
  expect(calls()).toEqual([1, 1, 1, 1]);
  await sailTo(42 + 5.1 * MILE);
  expect(calls()).toEqual([2, 2, 2, 2]);
  await pass(10 * MINUTE_MS);
  expect(calls()).toEqual([2, 3, 3, 3]);
});

it('knows by the next round that she has crossed into another zone', async () => {
  await show();
  nws.zone.mockResolvedValue({ ...ZONE, id: 'ANZ931', name: 'Bar' });
  await sailTo(42 + 4 * MILE);
  await pass(10 * MINUTE_MS);
  expect(weather.zone?.name).toBe('Bar');
});

it('keeps the zone outside in a creek that belongs to none, but not for long', async () => {
  await show();
  nws.zone.mockResolvedValue(null);
  await sailTo(42 + 2 * MILE);
  await pass(10 * MINUTE_MS);
  expect(weather).toMatchObject({ zone: ZONE, warnings: { status: 'ready' } });
  await sailTo(42 + 6 * MILE);
  expect(weather.warnings).toMatchObject({ status: 'failed', failure: 'noZone' });
});

it('asks by the next round for the station as it lies from where she is', async () => {
  await show();
  await sailTo(42 + 4 * MILE);
  await pass(10 * MINUTE_MS);
  expect(conditions.conditions.mock.lastCall?.[0]).toMatchObject({ lat: 42 + 4 * MILE });
});

it('tells nothing of the last zone under the name of the next one', async () => {
  await show();
  nws.zone.mockResolvedValue({ ...ZONE, id: 'ANZ931', name: 'Sound' });
  nws.alerts.mockReturnValue(new Promise(() => {}));
  await sailTo(42 + 5.1 * MILE);
  expect(weather).toMatchObject({
    zone: { name: 'Sound' },
    warnings: { status: 'loading', ageMs: null },
    forecast: { status: 'loading', data: null },
  });
});

it('gives up what runs when the panel closes', async () => {
  let signal: AbortSignal | undefined;
  nws.zone.mockImplementation((_lat, _lon, given) => {
    signal = given;
    return new Promise(() => {});
  });
  await show();
  expect(weather.warnings.status).toBe('loading');
  await show(false);
  expect(signal?.aborted).toBe(true);
  expect(weather).toMatchObject({ warnings: { status: 'idle' }, forecast: { status: 'idle' } });
});

describe('a failure', () => {
  it('of one part leaves the others alone, and shows no older list', async () => {
    await show();
    nws.alerts.mockRejectedValue(new NwsError('http', 'NWS alerts returned 500'));
    conditions.conditions.mockRejectedValue(new DOMException('late', 'AbortError'));
    await pass(10 * MINUTE_MS);
    expect(weather).toMatchObject({
      warnings: { status: 'failed', failure: 'http', ageMs: null },
      forecast: { status: 'ready' },
      conditions: { status: 'failed', failure: 'network' },
    });
  });

  it('to tell the zone costs a boat under way no warnings', async () => {
    await show();
    nws.zone.mockRejectedValue(new NwsError('http', 'NWS zones returned 500'));
    await sailTo(42 + 2 * MILE);
    await pass(10 * MINUTE_MS);
    expect(weather).toMatchObject({ zone: ZONE, warnings: { status: 'ready', ageMs: 0 } });
    nws.zone.mockResolvedValue({ ...ZONE, name: 'Bar' });
    await pass(MINUTE_MS);
    expect(weather.zone?.name).toBe('Bar');
  });

  it('is over as soon as the device has its network again', async () => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    nws.zone.mockRejectedValueOnce(new NwsError('network', 'gone'));
    await show();
    expect(weather.warnings).toMatchObject({ status: 'failed', failure: 'offline' });
    await act(async () => window.dispatchEvent(new Event('online')));
    expect(weather.warnings.status).toBe('ready');
  });

  it('of a line that comes back without a word is over within a minute', async () => {
    nws.zone.mockRejectedValueOnce(new NwsError('network', 'silent'));
    conditions.conditions.mockResolvedValueOnce({ kind: 'unavailable', failure: 'network' });
    await show();
    expect(calls()).toEqual([1, 0, 0, 1]);
    await pass(MINUTE_MS);
    expect(weather.warnings.status).toBe('ready');
    await pass(5 * MINUTE_MS);
    expect(calls()).toEqual([2, 1, 1, 2]);
  });

  it('is also that there is no zone here; the next round looks again', async () => {
    nws.zone.mockResolvedValueOnce(null);
    await show();
    expect(weather.forecast).toMatchObject({ status: 'failed', failure: 'noZone' });
    await pass(10 * MINUTE_MS);
    expect(weather.forecast.status).toBe('ready');
  });
});

it('after a night asleep checks at once', async () => {
  await show();
  vi.setSystemTime(Date.now() + 9 * 60 * MINUTE_MS);
  nws.alerts.mockReturnValue(new Promise(() => {}));
  await act(async () => document.dispatchEvent(new Event('visibilitychange')));
  expect(calls()).toEqual([1, 2, 1, 2]);
  expect(weather.warnings.status).toBe('loading');
});

describe('a wrong clock of the device', () => {
  const onset = Date.UTC(2025, 5, 1, 1);
  const gale = {
    id: '1',
    event: { text: 'Gale Warning', attributedTo: '' },
    messageType: 'Alert',
    headline: null,
    details: null,
    instruction: null,
    code: null,
    hasMotion: false,
    sent: onset,
    onset,
    ends: onset + 6 * 60 * MINUTE_MS,
    expires: null,
  };

  it('that is behind does not put off a warning', async () => {
    nws.alerts.mockResolvedValue({ hazards: [gale], updated: onset + 2 * MINUTE_MS });
    await show();
    expect(weather.warnings.live).toHaveLength(1);
  });

  it.each([-6, -1, 1, 6])(
    'that is %s h ahead leaves a gale in force while it counts',
    async (hours) => {
      const serviceTime = () => Date.now() - hours * 60 * MINUTE_MS;
      const sent = serviceTime() - 3 * 60 * MINUTE_MS;
      const message = { ...gale, sent, onset: sent, ends: sent + 12 * 60 * MINUTE_MS };
      const hazards = [
        { ...message, expires: serviceTime() + 48 * MINUTE_MS },
        // The service goes on listing what was replaced.
        { ...message, id: '2', expires: serviceTime() - 60 * MINUTE_MS },
      ];
      nws.alerts.mockImplementation(async () => ({ hazards, updated: serviceTime() }));
      await show();
      expect(weather.warnings.live).toHaveLength(1);
      await pass(50 * MINUTE_MS);
      expect(weather.warnings.live).toHaveLength(0);
    },
  );

  it('that is set back does not make an old list new', async () => {
    await show();
    vi.setSystemTime(Date.now() - 60 * MINUTE_MS);
    await pass(15_000);
    expect(weather.warnings).toMatchObject({ ageMs: null, stale: true });
  });
});
