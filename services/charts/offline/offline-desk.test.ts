/*
 * Runs the chart service on a small build and goes through the offline routes as a client would:
 * list, ticket, download. Two cells and two buoys are placed so that one tile lies on the seam of
 * two areas and another far from it. The service is shared by all the tests, and control orders
 * change how it delivers, so those orders are taken back after each test.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PMTiles } from 'pmtiles';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { tileAt } from '../../../tiling/decode-tile.ts';
import type { ChartFeature } from '../../../tiling/feature-files.ts';
import { TileTokens } from '../../tile-tokens.ts';
import { type ChartService, serveCharts } from '../serve.ts';
import { cutSmallBuild } from '../small-build.fixture.ts';

const HARBOR = 'NOAA_ENC-us-wexcombe-harbor';
const BAY = 'NOAA_ENC-us-gannet-bay';
/**
 * On the edge that both areas share, at longitude -70.95, and at a latitude that lies within both.
 */
const SEAM: [number, number] = [-70.95, 42.36];

/**
 * The ring ends on the point it began with, as a GeoJSON polygon must.
 */
const cell = (name: string, [west, south, east, north]: number[]): ChartFeature => ({
  class: 'M_COVR',
  geometry: {
    type: 'Polygon',
    coordinates: [
      [
        [west!, south!],
        [east!, south!],
        [east!, north!],
        [west!, north!],
        [west!, south!],
      ],
    ],
  },
  properties: { _cell_id: name, CATCOV: 1 },
});
/**
 * Gives the tiles at a known place something to hold.
 */
const buoy = (name: string, coordinates: [number, number]): ChartFeature => ({
  class: 'BOYLAT',
  geometry: { type: 'Point', coordinates },
  properties: { _cell_id: name },
});

let folder: string;
let charts: ChartService;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'offline-'));
  // The first cell is coarse and covers the harbour and far beyond. The second is finer and
  // crosses the seam, from -71 to -70.9.
  const build = await cutSmallBuild(folder, [
    cell('ZV3WX10M', [-71.6, 41.7, -69.8, 43.1]),
    cell('ZV5WX22M', [-71, 42.325, -70.9, 42.395]),
    buoy('ZV5WX22M', SEAM),
    buoy('ZV3WX10M', [-70.1, 42]),
  ]);
  const tileTokens = new TileTokens(Buffer.alloc(32, 1));
  // Port 0 lets the system choose a free port, so requests take their address from charts.url.
  const options = { port: 0, dataDir: folder, tileTokens, extraFeatureFiles: [], log: () => {} };
  charts = await serveCharts(build, options);
});
afterAll(async () => {
  await charts.close();
  await rm(folder, { recursive: true });
});
afterEach(async () => {
  // An order that names just the region clears the pack's earlier settings, and a budget order
  // without bytes ends the counting. The expiry of addresses isn't taken back, so each test needs
  // a ticket of its own.
  await order('pack', { region: HARBOR });
  await order('offline-budget', {});
});

const order = (name: string, body: object) =>
  fetch(`${charts.url}/__control/${name}`, { method: 'POST', body: JSON.stringify(body) });

/**
 * The token carries just the regions given. None are needed for the list, which asks only for a
 * valid token.
 */
const ask = (path: string, regions: string[] = []) =>
  fetch(charts.url + path, {
    headers: { authorization: `Bearer ${charts.offlineToken({ userId: 'u', regions })}` },
  });
const ticketOf = async (region: string) =>
  (await ask(`/v1/bundles/${region}?format=pmtiles`, [region])).json();

const digest = (bytes: ArrayBuffer) =>
  createHash('sha256').update(new Uint8Array(bytes)).digest('hex');

async function archiveOf(region: string): Promise<PMTiles> {
  const { signed_url: url } = await ticketOf(region);
  // The whole pack is fetched once, and the archive reader then takes its slices from memory
  // instead of sending range requests.
  const bytes = await (await fetch(url)).arrayBuffer();
  return new PMTiles({
    getKey: () => region,
    getBytes: async (at, length) => ({ data: bytes.slice(at, at + length) }),
  });
}

it('lists whole sets and areas, each with what it is published with', async () => {
  const { bundles, areas } = await (await ask('/v1/regions')).json();
  const harbor = bundles.find(({ bundle }: { bundle: string }) => bundle === HARBOR);
  // Both cells are partial: the coarse one passes the harbour on every side, and the fine one ends
  // at -70.9, east of the area's edge at -70.95.
  expect(harbor).toMatchObject({
    source: 'NOAA_ENC',
    kind: 'area',
    build_id: 'build-first',
    build_tag: 'first',
    cells: { total: 2, partial: 2 },
  });
  const outline = await ask(harbor.outline.href, [HARBOR]);
  expect(outline.headers.get('x-zavo-build-id')).toBe('build-first');
  const text = await outline.text();
  expect(createHash('sha256').update(text).digest('hex')).toBe(harbor.outline.sha256);
  const { geometry, bbox, properties } = JSON.parse(text);
  // The finer cell lies within the coarser one, and adds nothing to the outline.
  expect([geometry.coordinates.length, bbox]).toEqual([1, [-71.22, 42.28, -70.95, 42.42]]);
  expect(properties.cells).toEqual(['ZV3WX10M', 'ZV5WX22M']);

  const states = areas.map(({ bytes, outlines }: { bytes: object; outlines: unknown[] }) => [
    'pmtiles' in bytes && bytes.pmtiles !== null,
    outlines.length,
  ]);
  // In the order of the areas: the third has no browser format and the fourth no outline. The
  // fifth lacks only its digest, which shows in the ticket and not here.
  expect(states).toEqual([
    [true, 1],
    [true, 1],
    [false, 1],
    [true, 0],
    [true, 1],
  ]);
  expect((await ticketOf('NOAA_ENC-us-hook-spit')).sha256).toBeNull();
  // No token at all gives 401; a valid one for another region gives 403.
  expect((await fetch(`${charts.url}/v1/regions`)).status).toBe(401);
  expect((await ask(`/v1/bundles/${HARBOR}?format=pmtiles`, [BAY])).status).toBe(403);
});

it('cuts areas into whole tiles, those of a seam into both neighbours', async () => {
  // At zoom 14, (-70.95 + 180) / 360 * 16384 is about 4962.99, so the tile in column 4962 reaches
  // just over the seam and belongs to both areas.
  const { x, y } = tileAt(...SEAM, 14);
  const [harbor, bay, whole] = await Promise.all([HARBOR, BAY, 'NOAA_ENC'].map(archiveOf));
  const tiles = await Promise.all([harbor, bay, whole].map((each) => each!.getZxy(14, x, y)));
  expect(tiles.map((tile) => tile && digest(tile.data))).toEqual(
    Array(3).fill(digest(tiles[2]!.data)),
  );
  const away = tileAt(-70.1, 42, 14);
  // The buoy at -70.1 lies outside the harbour. Its tile has to be missing there and present in
  // the whole set, which shows that the area was really cut.
  expect(await harbor!.getZxy(14, away.x, away.y)).toBeUndefined();
  expect(await whole!.getZxy(14, away.x, away.y)).toBeDefined();
});

it('sends a pack from where it was asked, and as badly as ordered', async () => {
  const { signed_url: url, bytes, sha256 } = await ticketOf(HARBOR);
  const get = async (range?: string, at = url) => {
    const answer = await fetch(at, { headers: range ? { range } : {} });
    return { status: answer.status, headers: answer.headers, body: await answer.arrayBuffer() };
  };
  const whole = await get();
  expect([whole.status, digest(whole.body)]).toEqual([200, sha256]);
  const rest = await get(`bytes=${bytes - 10}-`);
  // The last position is counted from 0, so it is one less than the size. Asking from the size
  // itself is already past the end and gives 416.
  expect(rest.headers.get('content-range')).toBe(`bytes ${bytes - 10}-${bytes - 1}/${bytes}`);
  expect([rest.status, rest.body]).toEqual([206, whole.body.slice(-10)]);
  expect((await get(`bytes=${bytes}-`)).status).toBe(416);

  await order('pack', { region: HARBOR, spoiledByte: 200 });
  expect(digest((await get()).body)).not.toBe(sha256);
  // The ticket keeps the digest of the sound pack, which is how a client can notice the spoiled
  // byte.
  expect((await ticketOf(HARBOR)).sha256).toBe(sha256);
  await order('pack', { region: HARBOR, ignoresRange: true, bytes: 3_000_000 });
  // A new ticket is needed because the ordered size changes the digest. The range is ignored, so
  // all 3,000,000 bytes come with status 200 instead of the last 10.
  const large = await ticketOf(HARBOR);
  const ranged = await get('bytes=2999990-', large.signed_url);
  expect([ranged.status, ranged.body.byteLength, digest(ranged.body)]).toEqual([
    ...[200, 3_000_000],
    large.sha256,
  ]);
  await order('pack', { region: HARBOR, holdsAt: 100 });
  // The answer stops after 100 bytes and stays open, so reading to the end would hang; the test
  // takes one piece and cancels. Going on from byte 100 then brings the rest.
  const held = (await fetch(url)).body!.getReader();
  expect((await held.read()).value).toHaveLength(100);
  await held.cancel();
  expect((await get('bytes=100-')).body.byteLength).toBe(bytes - 100);
  await order('expire-addresses', {});
  expect((await get()).status).toBe(403);
  expect((await get(undefined, url.replace(HARBOR, BAY))).status).toBe(403);
});

it('refuses a pack beyond the allowance, and counts what has been sent', async () => {
  const { bytes, signed_url: url } = await ticketOf(HARBOR);
  // Reads the claim from the token's payload, the middle of its three parts. It is missing, not
  // null, while nobody counts.
  const left = () =>
    JSON.parse(
      Buffer.from(
        charts.offlineToken({ userId: 'u', regions: [] }).split('.')[1]!,
        'base64url',
      ).toString(),
    ).byte_budget_remaining;
  expect(left()).toBeUndefined();
  // One byte more than the pack, so after a full download 1 is left and the next ticket for the
  // same pack is refused.
  await order('offline-budget', { bytes: bytes + 1 });
  await (await fetch(url)).arrayBuffer();
  expect(left()).toBe(1);
  const refused = await ask(`/v1/bundles/${HARBOR}?format=pmtiles`, [HARBOR]);
  expect([refused.status, (await refused.json()).error]).toEqual([403, 'byte_budget_exceeded']);
});
