import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MarineZone } from './marine-zone.ts';
import { createNwsClient } from './nws-client.ts';

const request = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();
const client = createNwsClient('https://nws.example/');
const { signal } = new AbortController();

beforeEach(() => {
  vi.stubGlobal('fetch', request.mockReset());
});
afterEach(() => void vi.useRealTimers());

const zone = (id: string, change: Partial<MarineZone> = {}): MarineZone => ({
  id,
  name: id,
  office: 'ZVO',
  isOffshore: false,
  ...change,
});
const asked = () => request.mock.calls.map(([url]) => url.replace('https://nws.example', ''));
const bulletin = (zones: string) =>
  Response.json({
    productText: `${zones}-160900-\nWater-\n\n.TODAY...Calm.\n$$`,
    issuanceTime: '2026-11-15T20:25:00+00:00',
    issuingOffice: 'KZVO',
  });
const missing = () => new Response('', { status: 404 });

it('finds the zone nearer the coast', async () => {
  const water = (id: string, type: string) => ({ properties: { id, type, cwa: ['ZVO'] } });
  request.mockImplementation(async () =>
    Response.json({ features: [water('ANZ990', 'Offshore'), {}, water('ANZ930', 'coastal')] }),
  );
  expect(await client.zone(41.5, -70, signal)).toEqual(zone('ANZ930'));
  expect(asked()).toEqual(['/zones?type=marine&point=41.500000%2C-70.000000']);
  request.mockResolvedValueOnce(Response.json({ features: [] }));
  expect(await client.zone(41.5, -70, signal)).toBeNull();
  request.mockResolvedValueOnce(Response.json({}));
  await expect(client.zone(41.5, -70, signal)).rejects.toMatchObject({ code: 'unreadable' });
});

it.each([
  { of: zone('AMZ670'), zones: 'AMZ650-670', filed: ['CWF/locations/ZVO'] },
  { of: zone('LEZ166'), zones: 'LEZ164>168', filed: ['NSH/locations/ZVO', 'GLF/locations/LE'] },
  {
    of: zone('ANZ815', { isOffshore: true, office: 'ONA' }),
    zones: 'ANZ815',
    filed: ['OFF/locations/NT1'],
  },
])('asks for the forecast of $of.id where it is filed', async ({ of, zones, filed }) => {
  const place = filed.at(-1)!;
  request.mockImplementation(async (url) => (url.includes(place) ? bulletin(zones) : missing()));
  expect(await client.forecast(of, signal)).toMatchObject({
    segment: { passages: [{ label: 'TODAY', text: 'Calm.' }] },
    issued: Date.UTC(2026, 10, 15, 20, 25),
  });
  expect(asked()).toEqual(filed.map((path) => `/products/types/${path}/latest`));
});

it.each([
  { answers: [bulletin('ANZ931'), missing()], code: 'noBulletin' },
  { answers: [new Response('', { status: 503 }), missing()], code: 'http' },
  { answers: [new Response('<html>Harbour Wi-Fi')], code: 'network' },
  { answers: [], code: 'network' },
])('without a forecast fails as "$code"', async ({ answers, code }) => {
  request.mockRejectedValue(new TypeError('Failed to fetch'));
  for (const answer of answers) request.mockResolvedValueOnce(answer);
  await expect(client.forecast(zone('ANZ930'), signal)).rejects.toMatchObject({ code });
});

it('gives up on a silent server after 12 seconds, and at once with its caller', async () => {
  vi.useFakeTimers();
  request.mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) => {
        init.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      }),
  );
  const late = expect(client.alerts('ANZ930', signal)).rejects.toMatchObject({ code: 'network' });
  const caller = new AbortController();
  const left = expect(client.alerts('ANZ930', caller.signal)).rejects.toThrow(/abort/);
  caller.abort();
  await left;
  await vi.advanceTimersByTimeAsync(12_000);
  await late;
});
