/*
 * Runs the site's own client code against a backend that startTrial sets up with invented charts,
 * so that both sides of an exchange are tested together. beforeAll starts the trial and gets one
 * member, whom the tests share. accessOf then makes the access that a client needs, for that
 * member or for nobody.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { FunctionAccess } from '../../src/site/backend/function-exchange.ts';
import { createConditionsTransport } from '../../src/site/backend/transports/conditions-transport.ts';
import { createPoiTransport } from '../../src/site/backend/transports/poi-transport.ts';
import { createSearchTransport } from '../../src/site/backend/transports/search-transport.ts';
import { submitSupportReport } from '../../src/site/support/submit-report.ts';
import { fetchNearestTideBundle } from '../../src/site/tides/fetch-station-bundle.ts';
import { readTideBundle } from '../../src/site/tides/station-bundle.ts';
import { judgeTideBasis } from '../../src/site/tides/tide-basis.ts';
import type { ChartedFeature } from '../charts/charted-features.ts';
import { startTrial } from './trial.ts';

/** The client's own requests, answered by the backend. */

const HARBOUR = {
  cell_id: 'ZV5WX21M',
  edition: 3,
  update_number: 1,
  issue_date: '2025-03-01',
  scale: 12_000,
  chart_source: 'Invented sample',
};
const APPROACH = { ...HARBOUR, cell_id: 'ZV3WX10M', scale: 180_000 };

/**
 * LNAM joins cell and name, so the same harbour in two cells gets two of them. The given
 * properties come last and could set another. The default position lies inside the box that the
 * first marina test asks for.
 */
const point = (
  layer: string,
  properties: Record<string, unknown>,
  coordinates = [-71.05, 42.35],
  cell = HARBOUR,
): ChartedFeature => ({
  class: layer,
  geometry: { type: 'Point', coordinates },
  properties: { LNAM: `${cell.cell_id}-${properties.OBJNAM}`, ...properties },
  cell,
});

/**
 * One chart covers 72 to 70 west and 42 to 43 north, and the coverage tests rest on these edges.
 * The two Saint Mary's Harbors lie about 20 m apart, in charts of different scale. Saltbox Marina
 * and Fish Pier share a point and differ in CATHAF; only the first may be given as a marina.
 */
const CHARTS: ChartedFeature[] = [
  {
    class: 'M_COVR',
    geometry: {
      type: 'Polygon',
      coordinates: [
        [
          [-72, 42],
          [-70, 42],
          [-70, 43],
          [-72, 43],
          [-72, 42],
        ],
      ],
    },
    properties: { CATCOV: 1 },
    cell: APPROACH,
  },
  point('SEAARE', { OBJNAM: "Saint Mary's Harbor" }, [-71, 42.3], APPROACH),
  point('SEAARE', { OBJNAM: "Saint Mary's Harbor" }, [-71.0002, 42.3001]),
  point('SEAARE', { OBJNAM: 'Port Orange' }),
  point('BOYLAT', { OBJNAM: 'Wexcombe Channel Lighted Buoy 2', COLOUR: '["3"]' }),
  point('HRBFAC', { OBJNAM: 'Saltbox Marina', CATHAF: '["5"]' }),
  point('HRBFAC', { OBJNAM: 'Fish Pier', CATHAF: '["4"]' }),
];

let trial: Awaited<ReturnType<typeof startTrial>>;
let ann: SupabaseClient;
/**
 * Reads trial when called, so it may be used only once beforeAll has run.
 */
const accessOf = (member: SupabaseClient | null): FunctionAccess => ({
  functionsUrl: `${trial.url}/functions/v1/`,
  anonKey: trial.anonKey,
  // The session is asked for anew at each call. Without a member this gives a text that is no
  // session, so the backend has to refuse it, whereas null would mean no token at all.
  accessToken: async () =>
    member ? ((await member.auth.getSession()).data.session?.access_token ?? null) : 'nobody',
});

beforeAll(async () => {
  trial = await startTrial('', CHARTS);
  ann = await trial.member('ann@example.com');
});
afterAll(() => trial.end());

describe('a search', () => {
  const find = async (q: string, near?: [number, number]) => {
    const answer = await createSearchTransport(accessOf(ann)).search({ q, near });
    return { ...answer, found: answer.results.map(({ name, match }) => `${match}: ${name}`) };
  };

  // The rows try different ways to match: short forms, a beginning, words in another order, and a
  // colour that stands in COLOUR but not in the buoy's name.
  it.each([
    { typed: 'St Marys Hbr', found: ["fuzzy: Saint Mary's Harbor"] },
    { typed: 'saint mary', found: ["prefix: Saint Mary's Harbor"] },
    { typed: 'marina saltbox', found: ['all_words: Saltbox Marina'] },
    { typed: 'red 2', found: ['exact: Wexcombe Channel Lighted Buoy 2'] },
    { typed: 'xyzzy', found: [] },
  ])('for "$typed" finds $found', async ({ typed, found }) => {
    expect((await find(typed)).found).toEqual(found);
  });

  it('gives each place once, from its largest chart, with its range', async () => {
    const { results, coverage } = await find("saint mary's harbor", [-71.1, 42.3]);
    // A list must match in length too, so this also shows that the second harbour is gone.
    expect(results).toMatchObject([{ cellId: 'ZV5WX21M', edition: 3, scale: 12_000 }]);
    // 0.0998 degrees of longitude at 42.3 north are about 8,208 m; a precision of -2 lets the
    // answer be off by less than 50 m.
    expect(results[0]?.distanceM).toBeCloseTo(8_208, -2);
    expect(results[0]?.bearingDeg).toBeCloseTo(90, 0);
    expect(coverage).toBeNull();
    expect((await find('saint mary', [10, 55])).coverage?.message).toContain('No chart covers');
  });

  it('answers nobody who is not signed in', async () => {
    const { search } = createSearchTransport(accessOf(null));
    await expect(search({ q: 'saint' })).rejects.toMatchObject({ code: 'unauthenticated' });
  });
});

describe('a question for marinas', () => {
  const ask = (bbox: [number, number, number, number], ifNoneMatch?: string | null) =>
    createPoiTransport(accessOf(ann)).pois({ bbox, category: 'marina', ifNoneMatch });

  it('gives those that are charted, and "unchanged" to whoever has them', async () => {
    const first = await ask([-71.1, 42.3, -71, 42.4]);
    expect(first).toMatchObject({
      kind: 'answer',
      answer: { coverage: { state: 'covered' }, pois: [{ name: 'Saltbox Marina' }] },
    });
    expect(await ask([-71.1, 42.3, -71, 42.4], first.etag)).toEqual({
      kind: 'unchanged',
      etag: first.etag,
    });
  });

  // The chart begins at -72, so the first view has a bare strip from -73 on; the second lies far
  // from it.
  it.each([
    { bbox: [-73, 42.3, -71, 42.4] as const, state: 'partial' },
    { bbox: [10, 55, 11, 56] as const, state: 'none' },
  ])('says that charts cover $bbox as "$state"', async ({ bbox, state }) => {
    expect(await ask([...bbox])).toMatchObject({ answer: { coverage: { state } } });
  });
});

it('gives the newest report of the nearest station, or says why there is none', async () => {
  const { conditions } = createConditionsTransport(accessOf(ann), () => false);
  const harbour = { lat: 42.35, lon: -71.0 };
  const near = await conditions(harbour);
  expect(near).toMatchObject({
    kind: 'observed',
    observation: { station: { id: 'ZVC02' }, dataQuality: 'live', units: 'imperial' },
  });
  const buoy = await conditions({ ...harbour, station: 'ZVB01', units: 'metric' });
  expect(buoy).toMatchObject({ observation: { conditions: { waveHeight: { unit: 'm' } } } });
  // A failure comes back as a value that names its reason, not as a rejection.
  expect(await conditions({ ...harbour, station: 'ZVS04' })).toMatchObject({
    failure: 'stationUnavailable',
    stationId: 'ZVS04',
  });
  expect(await conditions({ lat: 55, lon: 10 })).toMatchObject({ failure: 'outOfCoverage' });
});

it('keeps a report once, however often its sender repeats it', async () => {
  const report = {
    client_report_id: '11111111-2222-4333-8444-555555555555',
    category: 'chart_issue',
    subject: 'Buoy 2',
    message: 'It is not there.',
    chart_context: { lat: 42.35 },
    context_included: true,
    created_at: '2026-05-01T12:00:00.000Z',
    attempts: 0,
  } as const;
  const first = await submitSupportReport(report, accessOf(ann));
  expect(first).toMatchObject({ kind: 'stored', threadId: expect.any(String) });
  expect(await submitSupportReport(report, accessOf(ann))).toEqual(first);
  // The id is that of a report already kept, yet the blank subject is refused, since the body is
  // checked before the database is asked.
  const empty = { ...report, subject: ' ' };
  expect(await submitSupportReport(empty, accessOf(ann))).toEqual({ kind: 'refused', status: 400 });
  // Without a session the client answers "later", which is not the same as a refused report.
  expect(await submitSupportReport(report, accessOf(null))).toEqual({ kind: 'later' });
  const rows = await ann.from('support_report').select();
  // 42501 is PostgreSQL's code for missing rights: not even the sender may read the table.
  expect(rows.error?.code).toBe('42501');
});

it('tells a visitor the nearest tide station that can be predicted', async () => {
  // Only the anon key is given, as a visitor has no session.
  const backend = { restUrl: `${trial.url}/rest/v1/`, anonKey: trial.anonKey };
  const ask = async (lat: number, lon: number) =>
    readTideBundle(await fetchNearestTideBundle(lat, lon, backend));
  const boston = await ask(42.36, -71.03);
  expect(boston).toMatchObject({ station: { name: 'Boston', stationType: 'R' } });
  expect(boston?.distM).toBeCloseTo(1_799, 0);
  const follower = await ask(38.95, -76.55);
  expect(follower?.station.stationType).toBe('S');
  for (const bundle of [boston, follower]) {
    // An absent bundle stays as it is and fails the match.
    expect(bundle && judgeTideBasis(bundle)).toMatchObject({ kind: 'predictable' });
  }
  // The station that lies here has no mean level.
  expect((await ask(40.605, -74.055))?.station.name).not.toBe('Fort Wadsworth');
});
