/*
 * Runs the search, POI and conditions transports against an invented backend, so that the real
 * request building and answer reading are exercised without a network. `backend` builds the
 * settings that a transport takes and records each request in `asked`; a test then checks the
 * outcome, the request, or both. Search and POI failures are expected as rejections with a `code`,
 * whereas conditions failures are expected as resolved values of kind "unavailable".
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { FunctionAccess } from '../function-exchange.ts';
import { createConditionsTransport } from './conditions-transport.ts';
import { observationStale, readObservation } from './observation.ts';
import { createPoiTransport } from './poi-transport.ts';
import { createSearchTransport } from './search-transport.ts';

// One test fakes the clock; without this, timeouts in later tests would wait on a clock that
// nobody moves.
afterEach(() => vi.useRealTimers());

/**
 * West, south, east, north: the order in which the numbers appear in the `bbox` parameter.
 */
const BOX = [-71.1, 42.3, -71, 42.4] as const;
const PLACE = { name: 'Wex Bay', layer: 'SEAARE', lon: -71, lat: 42.3, bbox: BOX };

/** The backend gives one answer; what it was asked is in the returned `asked`. */
function backend(body: unknown, init: ResponseInit = {}, more: Partial<FunctionAccess> = {}) {
  const asked: { url: string; headers: Headers }[] = [];
  const settings: FunctionAccess = {
    functionsUrl: 'https://b.example/functions/v1/',
    anonKey: 'public',
    accessToken: async () => 'mine',
    // A string is sent as it is, so that a test can play a page that is not JSON; other bodies are
    // serialised. `Response` throws when a 304 is given a body, hence the null there.
    fetch: async (url, request) => {
      asked.push({ url: String(url), headers: new Headers(request?.headers) });
      const text = typeof body === 'string' ? body : JSON.stringify(body);
      return new Response(init.status === 304 ? null : text, init);
    },
    ...more,
  };
  return { settings, asked };
}

/**
 * These overrides work because `backend` spreads `more` last. This fetch never settles, so only
 * the timeout or the caller's signal can end the request.
 */
const silent = { fetch: () => new Promise<never>(() => {}) };
/**
 * No token means signed out, while a token lookup that throws counts as a failed connection.
 */
const signedOut = { accessToken: async () => null };
const unreachable = {
  accessToken: async () => {
    throw new Error('no network');
  },
};

describe('the question', () => {
  it('carries the user and its parameters in order', async () => {
    const { settings, asked } = backend({ results: [] });
    await createSearchTransport(settings).search({ q: 'St Marys & co', near: [-70.6, 41.5] });
    // The limit of 20 is the transport's default, as the question names none. The blank, the
    // ampersand and the comma show that the values are encoded.
    expect(asked[0]?.url).toBe(
      'https://b.example/functions/v1/search-mirl?q=St+Marys+%26+co&near=-70.6%2C41.5&limit=20',
    );
    expect(Object.fromEntries(asked[0]!.headers)).toEqual({
      apikey: 'public',
      authorization: 'Bearer mine',
    });
  });

  it('fails in time when nobody answers, and ends with its caller before that', async () => {
    // The clock is faked before the first search, so that the timeout it sets is on the fake
    // clock.
    vi.useFakeTimers();
    const { search } = createSearchTransport(backend(null, {}, silent).settings);
    // The expectation is attached now and awaited last: the rejection comes while the clock is
    // advanced, and would otherwise be unhandled at that moment.
    const late = expect(search({ q: 'bay' })).rejects.toMatchObject({ code: 'network' });
    const caller = new AbortController();
    const cancelled = expect(search({ q: 'bay', signal: caller.signal })).rejects.toMatchObject({
      name: 'AbortError',
    });
    caller.abort();
    await cancelled;
    // Equals `SEARCH_TIMEOUT_MS`. The asynchronous variant also lets pending promises run between
    // timers.
    await vi.advanceTimersByTimeAsync(8_000);
    await late;
  });
});

describe('a search', () => {
  it('reads each result as far as it can be trusted', async () => {
    // The unknown `match` and `kind` fall back to "fuzzy" and "object", and the missing class is
    // filled from the layer. The entry with only a name and the null are dropped, so without a
    // `total_count` the total is the 1 result left.
    const results = [{ ...PLACE, match: 'guess', kind: 'rock' }, { name: 'Nowhere' }, null];
    const coverage = { covered: false, message: 'No charts here.' };
    const answer = await createSearchTransport(backend({ results, coverage }).settings).search({
      q: 'wex',
    });
    expect(answer).toMatchObject({
      results: [{ name: 'Wex Bay', klass: 'SEAARE', kind: 'object', match: 'fuzzy', cellId: '' }],
      totalCount: 1,
      coverage: { message: 'No charts here.', chartSources: null },
    });
  });

  // Only the 403 brings words of its own; "busy" is no record and the empty objects hold no
  // message, so those rows get the standard sentence. The last row is a success by status, yet its
  // page is no record and must not pass for an empty result.
  it.each([
    {
      status: 403,
      body: { message: 'Who are you?' },
      code: 'unauthenticated',
      says: 'Who are you?',
    },
    { status: 429, body: 'busy', code: 'rate', says: 'ZAVO could not be reached.' },
    { status: 402, body: {}, code: 'quota', says: 'ZAVO could not be reached.' },
    { status: 500, body: {}, code: 'upstream', says: 'ZAVO could not be reached.' },
    { status: 200, body: '<html>Harbour Wi-Fi', code: 'network', says: 'Check your connection.' },
  ])('answered $status with $body fails as "$code"', async ({ status, body, code, says }) => {
    const { search } = createSearchTransport(backend(body, { status }).settings);
    await expect(search({ q: 'wex' })).rejects.toMatchObject({
      name: 'SearchError',
      code,
      message: expect.stringContaining(says),
    });
  });

  it.each([
    { who: signedOut, code: 'unauthenticated' },
    { who: unreachable, code: 'network' },
  ])('without a usable sign-in fails as "$code"', async ({ who, code }) => {
    const { search } = createSearchTransport(backend({}, {}, who).settings);
    await expect(search({ q: 'wex' })).rejects.toMatchObject({ code });
  });
});

describe('a question for marinas', () => {
  const covered = { state: 'covered', message: 'All charted.' };
  // A single point, so its box has no size: west equals east and south equals north.
  const marina = { id: 'm1', lon: -71, lat: 42.3, bbox: [-71, 42.3, -71, 42.3] };

  it('sends the earlier tag and takes "unchanged" for an answer', async () => {
    const { settings, asked } = backend(null, { status: 304, headers: { etag: '"7"' } });
    const outcome = await createPoiTransport(settings).pois({
      bbox: BOX,
      category: 'marina',
      ifNoneMatch: '"7"',
    });
    expect(outcome).toEqual({ kind: 'unchanged', etag: '"7"' });
    // Anchored at the end, so an additional parameter after the default limit of 200 would fail
    // the test.
    expect(asked[0]?.url).toMatch(/\?bbox=-71\.1%2C42\.3%2C-71%2C42\.4&category=marina&limit=200$/);
    expect(asked[0]?.headers.get('if-none-match')).toBe('"7"');
  });

  it('reads marinas, also none', async () => {
    const ask = (pois: unknown) =>
      createPoiTransport(backend({ coverage: covered, pois }).settings).pois({ bbox: BOX });
    // The entry with only an id is dropped and not counted. The other one has no name and no
    // member count, and is read as null and 1.
    expect(await ask([marina, { id: 'm2' }])).toMatchObject({
      answer: { pois: [{ id: 'm1', name: null, members: 1 }], totalCount: 1 },
    });
    // With coverage stated, an empty list is a valid answer; the cases below show that it is not
    // believed without.
    expect(await ask([])).toMatchObject({ kind: 'answer', answer: { pois: [] } });
  });

  // Each body arrives with status 200, so it is the reader that has to reject it. An answer taken
  // for empty here would tell a sailor that no marinas are charted.
  it.each([
    { why: 'an unknown state', body: { coverage: { state: 'maybe', message: 'x' }, pois: [] } },
    { why: 'no coverage', body: { pois: [marina] } },
    { why: 'no list', body: { coverage: covered } },
    { why: 'a list alone', body: [marina] },
  ])('never takes $why for "nothing is charted"', async ({ body }) => {
    await expect(
      createPoiTransport(backend(body).settings).pois({ bbox: BOX }),
    ).rejects.toMatchObject({
      code: 'upstream',
      message: 'ZAVO returned a POI answer VEVErer could not read.',
    });
  });

  it('passes on that the service cannot tell what is charted', async () => {
    const { pois } = createPoiTransport(backend({}, { status: 503 }).settings);
    await expect(pois({ bbox: BOX })).rejects.toMatchObject({ code: 'coverage_indeterminate' });
  });
});

describe('a question for conditions', () => {
  const ask = (settings: FunctionAccess, station?: string, isOffline = () => false) =>
    createConditionsTransport(settings, isOffline).conditions({ lat: 42.3, lon: -71, station });

  // The wait is rounded up, 12.2 to 13 seconds, so that nobody asks too early; the header serves
  // when the body gives no time, and with neither the field is absent. A 404 names the station
  // only in the row that asked for one. A record without a usable observation is "unreadable",
  // while a page that is no record counts as "network".
  it.each([
    {
      status: 429,
      body: { error: 'conditions_rate_limited', retry_after: 12.2 },
      outcome: { failure: 'rateLimited', retryAfterSeconds: 13 },
    },
    {
      status: 429,
      headers: { 'retry-after': '30' },
      outcome: { failure: 'rateLimited', retryAfterSeconds: 30 },
    },
    { status: 429, outcome: { failure: 'rateLimited' } },
    {
      status: 404,
      body: { code: 'station_out_of_range' },
      station: '44013',
      outcome: { failure: 'stationUnavailable', stationId: '44013' },
    },
    {
      status: 404,
      body: { code: 'station_out_of_range', error: 'no_observation' },
      outcome: { failure: 'stationUnavailable' },
    },
    {
      status: 502,
      body: { error: 'upstream_unavailable' },
      outcome: { failure: 'serviceUnavailable' },
    },
    { status: 500, body: 'broken', outcome: { failure: 'upstream' } },
    { status: 200, body: { conditions: {} }, outcome: { failure: 'unreadable' } },
    { status: 200, body: '<html>Harbour Wi-Fi', outcome: { failure: 'network' } },
  ])('answered $status with $body is $outcome', async (row) => {
    const { settings } = backend(row.body ?? {}, { status: row.status, headers: row.headers });
    expect(await ask(settings, row.station)).toEqual({ kind: 'unavailable', ...row.outcome });
  });

  it('says offline only when the device does', async () => {
    const { settings, asked } = backend({});
    // Being offline is decided before anything is sent, hence the empty `asked`. The same device
    // online with a failing token lookup reports "network" instead.
    expect(await ask(settings, undefined, () => true)).toMatchObject({ failure: 'offline' });
    expect(asked).toEqual([]);
    expect(await ask({ ...settings, ...unreachable })).toMatchObject({ failure: 'network' });
    expect(await ask({ ...settings, ...signedOut })).toMatchObject({ failure: 'unauthenticated' });
  });

  it('reads an observation with its age, and takes one without a time for old', () => {
    const observed = readObservation({
      station: { id: '44013', distance_nm: 4.2 },
      observed: { time: '2026-05-01T10:00:00Z', age_minutes: 12 },
      conditions: { wind_speed: { value: 14, unit: 'kt' }, air_temperature: { value: null } },
      nearby: [{ id: '44029', reports: ['wind_speed'], age_minutes: 40 }, {}],
    });
    expect(observed).toMatchObject({
      station: { distanceNm: 4.2 },
      conditions: { wind_speed: { value: 14, unit: 'kt' } },
      nearby: [{ id: '44029', ageMinutes: 40 }],
    });
    // `toMatchObject` tolerates extra keys, so the keys are compared here to prove that the
    // temperature without a value was left out.
    expect(Object.keys(observed!.conditions)).toEqual(['wind_speed']);
    const time = Date.parse('2026-05-01T10:00:00Z');
    // The limit belongs to the old side: 89 minutes after the observation it is still current, at
    // exactly 90 it is stale.
    expect(observationStale(observed!, time + 89 * 60_000)).toBe(false);
    expect(observationStale(observed!, time + 90 * 60_000)).toBe(true);
    expect(observationStale({ observedAt: null }, time)).toBe(true);
  });
});
