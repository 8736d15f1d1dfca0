/*
 * Starts one chart service over a build that holds a single buoy, and questions it over HTTP as a
 * client would. The tests share that service and its folder, and the last one changes the tag of a
 * set for good. A test that expects the tag "first" therefore has to run before it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { decodeTile, tileAt } from '../../tiling/decode-tile.ts';
import { TileTokens } from '../tile-tokens.ts';
import { type ChartService, serveCharts } from './serve.ts';
import { cutSmallBuild } from './small-build.fixture.ts';

const tokens = new TileTokens(Buffer.alloc(32, 1));
/**
 * Expiry is counted in seconds, so the clock's milliseconds are divided; 900 leaves a quarter of
 * an hour.
 */
const grant = { region: 'NOAA_ENC', userId: 'u', expiresAt: Date.now() / 1000 + 900 };
const authorization = `Bearer ${tokens.seal(grant)}`;
const buoy = { lon: -71.05, lat: 42.36 };

let folder: string;
let charts: ChartService;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'charts-'));
  const build = await cutSmallBuild(folder, [
    {
      class: 'BOYLAT',
      geometry: { type: 'Point', coordinates: [buoy.lon, buoy.lat] },
      properties: { _cell_id: 'ZV5WX22M', OBJNAM: 'Wexcombe Buoy 2' },
    },
  ]);
  // Port 0 lets the system pick a free one, which is why requests start from the url that the
  // service reports.
  charts = await serveCharts(build, {
    port: 0,
    dataDir: folder,
    tileTokens: tokens,
    extraFeatureFiles: [],
    log: () => {},
  });
});
afterAll(async () => {
  // The service holds files in the folder open, so it closes before the folder goes.
  await charts.close();
  await rm(folder, { recursive: true });
});

/**
 * Passing {} replaces the default headers altogether, and so sends no token.
 */
const get = (path: string, headers: Record<string, string> = { authorization }) =>
  fetch(`${charts.url}${path}`, { headers });

it('answers tiles to the holder of a token only', async () => {
  const { z, x, y } = tileAt(buoy.lon, buoy.lat, 14);
  // The query is cut off before the address is matched, so the version has no influence on the
  // answer.
  const path = `/v1/tiles/NOAA_ENC/${z}/${x}/${y}.mvt?v=first`;
  const answer = await get(path);
  expect(answer.status).toBe(200);
  const layers = decodeTile(new Uint8Array(await answer.arrayBuffer()), z, x, y);
  expect(layers.BOYLAT?.[0]?.properties?.OBJNAM).toBe('Wexcombe Buoy 2');
  // Nine columns further east lies a valid tile without features: empty is 204, not 404.
  expect((await get(`/v1/tiles/NOAA_ENC/14/${x + 9}/${y}.mvt`)).status).toBe(204);

  const expired = tokens.seal({ ...grant, expiresAt: 1 });
  const elsewhere = tokens.seal({ ...grant, region: 'UKHO_ENC' });
  // No token, an expired one and a malformed one all give 401; a valid one for another region
  // gives 403.
  expect((await get(path, {})).status).toBe(401);
  expect((await get(path, { authorization: `Bearer ${expired}` })).status).toBe(401);
  expect((await get(path, { authorization: 'Bearer a.b' })).status).toBe(401);
  expect((await get(path, { authorization: `Bearer ${elsewhere}` })).status).toBe(403);
  // The trial's charts have no land of their own.
  expect((await get('/v1/tiles/ZAVO_LAND/tiles.json')).status).toBe(403);
  // The notice looks the set up and refuses it, but the tile route only finds nothing to send.
  expect((await get('/v1/tiles/ZAVO_LAND/0/0/0.mvt')).status).toBe(204);
  // Zoom 2 has columns 0 to 3, so column 4 does not exist.
  expect((await get('/v1/tiles/NOAA_ENC/2/4/0.mvt')).status).toBe(404);
});

it('lets pages of other origins ask with a token and read how long to wait', async () => {
  // Browsers send this preliminary question without the token, so it must succeed without one.
  const asked = await fetch(`${charts.url}/v1/tiles/NOAA_ENC/0/0/0.mvt`, {
    method: 'OPTIONS',
    headers: {
      origin: 'http://dudariva.localhost',
      'access-control-request-headers': 'authorization',
    },
  });
  expect(asked.status).toBe(204);
  expect(asked.headers.get('access-control-allow-headers')).toBe(
    'authorization, apikey, content-type, range',
  );
  // Even a refusal needs these headers, or a page could not read its status.
  const refused = await get('/v1/tiles/NOAA_ENC/0/0/0.mvt', {});
  expect(refused.headers.get('access-control-allow-origin')).toBe('*');
  expect(refused.headers.get('access-control-expose-headers')).toBe(
    'X-ZAVO-Build-Id, Retry-After, Content-Range',
  );
});

it('draws relief, near views of the world, letters and an empty sprite on demand', async () => {
  const { x, y } = tileAt(-71.4, 42.36, 11);
  const relief = await get(`/v1/tiles/ZAVO_RELIEF/11/${x}/${y}.png`);
  const image = PNG.sync.read(Buffer.from(await relief.arrayBuffer()));
  expect(image.width).toBe(512);
  const [red = 0, green = 0, blue = 0] = image.data;
  // Height is spread over three channels: red 128, green 100 and blue 0 give 32,768 + 100 - 32,768
  // = 100 metres.
  const metres = red * 256 + green + blue / 256 - 32_768;
  expect(metres).toBeGreaterThanOrEqual(0);
  expect(metres).toBeLessThan(2000);
  expect((await get('/v1/tiles/ZAVO_RELIEF/8/1/1.png')).status).toBe(204);

  const kansas = tileAt(-98, 38.5, 11);
  const world = await get(`/v1/tiles/ZAVO_BASE/11/${kansas.x}/${kansas.y}.mvt`);
  const layers = decodeTile(new Uint8Array(await world.arrayBuffer()), 11, kansas.x, kansas.y);
  expect(Object.keys(layers)).toContain('base_earth');
  // In the open Atlantic: a near view that is missing is drawn from the last far one.
  const sea = [8, 9, 11, 12].map((zoom) => {
    const { z, x, y } = tileAt(-40, 30, zoom);
    return get(`/v1/tiles/ZAVO_BASE/${z}/${x}/${y}.mvt`);
  });
  // Promise.all keeps the order of the zooms, so the change from 204 to 404 falls between 8 and 9.
  expect((await Promise.all(sea)).map(({ status }) => status)).toEqual([204, 404, 404, 404]);

  const letters = await get('/v1/glyphs/Open%20Sans%20Italic/0-255.pbf', {});
  expect((await letters.arrayBuffer()).byteLength).toBeGreaterThan(10_000);
  expect((await get('/v1/glyphs/Papyrus/0-255.pbf', {})).status).toBe(404);
  // The escape is cut short and cannot be decoded; that has to end as 404, not as a failure of the
  // service.
  expect((await get('/v1/glyphs/%E0%A4%A/0-255.pbf', {})).status).toBe(404);
  expect(await (await get('/v1/sprites/s52-eink_color@2x.json', {})).json()).toEqual({});
});

it('announces a newly published build', async () => {
  const order = (body: object) =>
    fetch(`${charts.url}/__control/build-tag`, { method: 'POST', body: JSON.stringify(body) });
  expect((await order({ set: 'NOAA_ENC', tag: 'second' })).status).toBe(200);
  // Only the named set changes; the others keep the tag of the build.
  expect(charts.buildTags()).toEqual({
    NOAA_ENC: 'second',
    ZAVO_BASE: 'first',
    ZAVO_RELIEF: 'first',
  });
  const notice = await (await get('/v1/tiles/NOAA_ENC/tiles.json')).json();
  expect(notice).toMatchObject({
    build_tag: 'second',
    disclaimer: expect.stringContaining('Not for navigation'),
  });
  // An unknown set raises a RangeError in the service, which comes back as 400.
  expect((await order({ set: 'nowhere' })).status).toBe(400);
});
