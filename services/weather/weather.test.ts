/*
 * Runs the site's weather client against a real service over HTTP, so that a change on either side
 * that breaks their agreement shows here. The cases share one office, and its outlook carries over
 * from one to the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { liveHazards } from '../../src/site/weather/hazard-state.ts';
import { createNwsClient } from '../../src/site/weather/nws-client.ts';
import type { RunningService } from '../service.ts';
import { startWeather } from './index.ts';

/** The client's own requests, answered by the weather office. */

let office: RunningService;
const { signal } = new AbortController();
const order = (name: string, body: object) =>
  fetch(`${office.url}/__control/${name}`, { method: 'POST', body: JSON.stringify(body) });

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so `order` reads the address at each call.
  office = await startWeather({ port: 0, pageOrigins: [] });
});
afterAll(() => office.close());

it.each([
  { water: 'a harbour', lat: 42.36, lon: -71.03 },
  { water: 'the open sea', lat: 42, lon: -69 },
])('warns of a gale and forecasts it for $water', async ({ lat, lon }) => {
  const client = createNwsClient(office.url);
  const zone = (await client.zone(lat, lon, signal))!;
  // Set in each case, because the case before leaves the outlook at `test`.
  await order('weather', { outlook: 'gale' });
  const { hazards } = await client.alerts(zone.id, signal);
  expect(liveHazards(hazards, Date.now())).toMatchObject([{ event: { text: 'Gale Warning' } }]);
  const { segment } = await client.forecast(zone, signal);
  expect(segment.headlines).toEqual(['GALE WARNING IN EFFECT UNTIL TOMORROW EVENING']);
  expect(segment.passages).toHaveLength(5);

  await order('weather', { outlook: 'test' });
  expect((await client.alerts(zone.id, signal)).hazards).toEqual([]);
  // The fault has to be spent on the one request below, since the next case needs its alerts
  // answered.
  await order('fault', { path: '/alerts', cutAfterBytes: 0 });
  await expect(client.alerts(zone.id, signal)).rejects.toMatchObject({ code: 'network' });
});
