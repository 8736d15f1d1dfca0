/*
 * Answers HTTP requests for chart tiles, their notices, letters, sprites and offline packages from
 * one opened build. A request first passes the control orders, then gets its cross-origin headers,
 * and is then matched against a list of address patterns whose captured parts go to the handler.
 * The tile sets under /v1/tiles need a token, while the public sets, letters and sprites do not.
 * Build tags are the state that changes while the service runs: an order replaces them, and
 * notices and the offline desk read the present value.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { gunzipSync, gzipSync } from 'node:zlib';
import { CHART_SET, isNearWorld } from '../../tiling/tile-sets.ts';
import { Faults } from '../faults.ts';
import { listen } from '../listen.ts';
import type { RunningService, ServiceOptions } from '../service.ts';
import type { TileTokens } from '../tile-tokens.ts';
import type { ChartBuild, ChartBuildOptions } from './chart-build.ts';
import { ChartContents, RELIEF_SET } from './chart-contents.ts';
import { type ChartedFeature, readChartedFeatures } from './charted-features.ts';
import { readRange } from './glyphs/glyph-range.ts';
import { OfflineDesk, type OfflineGrant } from './offline/offline-desk.ts';
import { darkBasemap, PUBLIC_SETS } from './public-sets.ts';
import { NO_SPRITES } from './sprites.ts';

export interface ChartService extends RunningService {
  /** Tile set id to the tag of its present build. */
  buildTags(): Record<string, string>;
  /** What the charts hold: the sample's features and those of the user's own files. */
  chartedFeatures(): AsyncIterable<ChartedFeature>;
  /** The right to see what can be taken along, and to take those regions. */
  offlineToken(grant: OfflineGrant): string;
}

export interface ChartServiceOptions
  extends ServiceOptions,
    Pick<ChartBuildOptions, 'extraFeatureFiles' | 'hasSample'> {
  tileTokens: TileTokens;
}

/** Serves the tiles of a build, and relief, letters and sprites with them. */
export async function serveCharts(
  build: ChartBuild,
  options: ChartServiceOptions,
): Promise<ChartService> {
  const { log } = options;
  const desk = await ChartDesk.open(build, options.tileTokens);
  // Errors from the handlers end up here. Once headers are out the status can no longer change, so
  // the connection is cut and the client sees a broken answer instead of a complete one.
  const server = createServer((req, res) => {
    desk.answer(req, res).catch((error: unknown) => {
      log(`Charts: ${req.url} failed: ${error}`);
      if (!res.headersSent) refuse(res, 500, 'internal_error', 'The chart service failed.');
      else res.destroy();
    });
  });
  try {
    const running = await listen(server, options.port);
    return {
      url: running.url,
      // A copy, so that callers cannot change the tags that the service hands out.
      buildTags: () => ({ ...desk.buildTags }),
      chartedFeatures: () => readChartedFeatures(build.featureFiles),
      offlineToken: (grant) => desk.offline.token(grant),
      // The server stops before the archives close, since requests still read from them.
      close: async () => {
        await running.close();
        await desk.close();
      },
    };
  } catch (error) {
    // When the port cannot be had, nobody receives a close function, so the opened archives are
    // released here.
    await desk.close();
    throw error;
  }
}

/** Gets the parts of the path that its pattern holds. */
type Route = (parts: string[], req: IncomingMessage, res: ServerResponse) => Promise<void> | void;

/**
 * Holds the routes and the tags over one opened set of contents. Its route functions look up the
 * offline desk only when a request comes, which is why the list can be set up before the
 * constructor assigns it.
 */
class ChartDesk {
  readonly buildTags: Record<string, string>;
  readonly offline: OfflineDesk;
  readonly #faults: Faults;
  readonly #routes: [RegExp, Route][] = [
    [/^\/v1\/tiles\/(\w+)\/tiles\.json$/, (parts, req, res) => this.#notice(parts, req, res)],
    [
      /^\/v1\/tiles\/(\w+)\/(\d{1,2})\/(\d{1,8})\/(\d{1,8})\.(mvt|png)$/,
      (parts, req, res) => this.#tile(parts, req, res),
    ],
    [/^\/v1\/public\/([\w-]+)\/(?:tiles|style)\.json$/, (...call) => this.#publicNotice(...call)],
    [
      /^\/v1\/public\/([\w-]+)\/(\d{1,2})\/(\d{1,8})\/(\d{1,8})\.mvt$/,
      (...call) => this.#publicTile(...call),
    ],
    [/^\/v1\/glyphs\/([^/]+)\/([^/]+)\.pbf$/, (parts, req, res) => this.#glyphs(parts, req, res)],
    [/^\/v1\/sprites\/\w+-\w+(?:@2x)?\.(json|png)$/, sprite],
    [/^\/v1\/regions$/, (...call) => this.offline.regions(...call)],
    [/^\/v1\/regions\/([\w-]+)\/outline$/, (...call) => this.offline.outline(...call)],
    [/^\/v1\/bundles\/([\w-]+)$/, (...call) => this.offline.bundle(...call)],
    [/^\/v1\/packs\/([\w-]+)\/[\w.-]+\.pmtiles$/, (...call) => this.offline.pack(...call)],
  ];

  private constructor(
    private readonly contents: ChartContents,
    private readonly tokens: TileTokens,
  ) {
    const { build, archives, sets } = contents;
    this.buildTags = Object.fromEntries(sets.map((id) => [id, build.tag]));
    // Looks the tag up at each call, so that the offline desk sees a newly published one; a set
    // without an entry gets the build's tag.
    const tagOf = (set: string) => this.buildTags[set] ?? build.tag;
    this.offline = new OfflineDesk({ build, archives, tagOf, refuse });
    // Spread first, the offline orders cannot replace "build-tag".
    this.#faults = new Faults({
      orders: { ...this.offline.orders, 'build-tag': (order) => this.#publish(order) },
    });
  }

  /**
   * Opening the contents is asynchronous and a constructor cannot wait, so this is the only way to
   * get a desk.
   */
  static async open(build: ChartBuild, tokens: TileTokens): Promise<ChartDesk> {
    return new ChartDesk(await ChartContents.open(build), tokens);
  }

  async answer(req: IncomingMessage, res: ServerResponse): Promise<void> {
    // True means that the request has been dealt with already, and nothing more may be written to
    // it.
    if (await this.#faults.handle(req, res)) return;
    // Set before anything can be refused, because writeHead keeps headers set earlier and refusals
    // need them too.
    res.setHeader('access-control-allow-origin', '*');
    res.setHeader('access-control-expose-headers', 'X-ZAVO-Build-Id, Retry-After, Content-Range');
    // Answered for any path and before the token check, as browsers send no authorization with
    // this question.
    if (req.method === 'OPTIONS') {
      res.setHeader('access-control-allow-headers', 'authorization, apikey, content-type, range');
      res.setHeader('access-control-allow-methods', 'GET, HEAD');
      res.setHeader('access-control-max-age', 7200);
      res.writeHead(204).end();
      return;
    }
    if (req.method !== 'GET' && req.method !== 'HEAD') {
      return refuse(res, 405, 'method_not_allowed', 'Charts can only be read.');
    }
    // The patterns are anchored at the end, so a query such as ?v=first would keep them from
    // matching.
    const path = (req.url ?? '/').split('?')[0]!;
    for (const [pattern, route] of this.#routes) {
      const parts = pattern.exec(path);
      // The first element is the whole match; handlers get only the captured parts. Returning the
      // call lets its failure reach the catch in serveCharts.
      if (parts) return route(parts.slice(1), req, res);
    }
    refuse(res, 404, 'not_found', 'There is nothing at this address.');
  }

  close(): Promise<void> {
    return this.contents.close();
  }

  /** A new tag makes clients fetch all tiles of a set anew, as they do after an update of the charts. */
  #publish({ set = CHART_SET.id, tag }: Record<string, unknown>): unknown {
    const { build, sets } = this.contents;
    // Changes nothing until both values have passed; the RangeError becomes a 400 for the sender.
    if (typeof set !== 'string' || !sets.includes(set)) {
      throw new RangeError(`"set" must be one of ${sets.join(', ')}`);
    }
    if (tag !== undefined && typeof tag !== 'string') throw new RangeError('"tag" must be a text');
    // Without a tag, the time in base 36 is added to the build's tag, so that repeated orders give
    // different tags.
    this.buildTags[set] = tag ?? `${build.tag}-${Date.now().toString(36)}`;
    return { build_tags: this.buildTags };
  }

  #notice([set = '']: string[], req: IncomingMessage, res: ServerResponse): void {
    if (!this.#admit(set, req, res)) return;
    if (!this.contents.sets.includes(set)) {
      // By this status the client knows that it has to do without.
      refuse(res, 403, 'no_such_set', 'There is no such tile set.');
      return;
    }
    // The tag comes last so that it wins over one that the notice may hold.
    const notice = { ...this.contents.notice(set), build_tag: this.buildTags[set] };
    send(req, res, 'application/json', gzipSync(JSON.stringify(notice)));
  }

  async #tile(parts: string[], req: IncomingMessage, res: ServerResponse): Promise<void> {
    const [set = '', ...rest] = parts;
    const [z, x, y] = rest.slice(0, 3).map(Number) as [number, number, number];
    // Relief exists only as png and the other sets only as mvt; another ending is refused below.
    const form = set === RELIEF_SET ? 'png' : 'mvt';
    if (!this.#admit(set, req, res)) return;
    // At zoom z columns and rows run from 0 to 2 ** z - 1. The pattern admits up to eight digits,
    // so numbers beyond that have to be caught here.
    if (rest[3] !== form || z > 24 || x >= 2 ** z || y >= 2 ** z) {
      return refuse(res, 404, 'not_found', 'This set has no such tile.');
    }
    // The client keeps tiles itself, by build.
    res.setHeader('cache-control', 'no-store');
    const tile = await this.contents.tile(set, z, x, y);
    // 204 says that the tile is empty, 404 that a near view of the world is missing and the client
    // should use its last far one.
    if (!tile) res.writeHead(isNearWorld(set, z) ? 404 : 204).end();
    else if (set !== RELIEF_SET) send(req, res, 'application/vnd.mapbox-vector-tile', tile);
    else res.setHeader('content-type', 'image/png').end(tile);
  }

  /** Whose data a public set holds; of the basemap, also its style. */
  #publicNotice([id = '']: string[], req: IncomingMessage, res: ServerResponse): void {
    const set = PUBLIC_SETS[id];
    if (!set) {
      refuse(res, 404, 'not_found', 'There is no such tile set.');
      return;
    }
    // A public set borrows the notice, and with it the attribution, of the set it is taken from.
    const notice = this.contents.notice(set.from);
    // Built from the host that the client asked for, so the style leads back to the same address.
    const tiles = `http://${req.headers.host}/v1/public/${id}/{z}/{x}/{y}.mvt`;
    const answer = req.url?.includes('style.json')
      ? darkBasemap(tiles, notice.attribution)
      : notice;
    send(req, res, 'application/json', gzipSync(JSON.stringify(answer)));
  }

  async #publicTile([id = '', ...place]: string[], req: IncomingMessage, res: ServerResponse) {
    const set = PUBLIC_SETS[id];
    const [z, x, y] = place.map(Number) as [number, number, number];
    // Each public set has its own range of zooms, unlike the fixed limit for sets behind a token.
    if (!set || z < set.minzoom || z > set.maxzoom || x >= 2 ** z || y >= 2 ** z) {
      return refuse(res, 404, 'not_found', 'There is no such tile.');
    }
    const tile = await this.contents.publicTile(id, z, x, y);
    if (tile) return send(req, res, 'application/vnd.mapbox-vector-tile', tile);
    res.writeHead(204).end();
  }

  async #glyphs([stack = '', range = '']: string[], req: IncomingMessage, res: ServerResponse) {
    const start = readRange(range);
    const fontStack = decode(stack);
    // Compared with null, not tested for truth, so that a range starting at 0 goes through.
    const glyphs =
      start === null || fontStack === null ? null : await this.contents.glyphs(fontStack, start);
    if (!glyphs) return refuse(res, 404, 'not_found', 'There is no such font or range of letters.');
    // Letters may be kept for a day, 86,400 seconds; tiles above are not to be stored by HTTP
    // caches.
    res.setHeader('cache-control', 'public, max-age=86400');
    send(req, res, 'application/x-protobuf', glyphs);
  }

  /** A token opens the charts of its own region, and with them the land and the world around. */
  #admit(set: string, req: IncomingMessage, res: ServerResponse): boolean {
    // A missing or differently formed header leaves the token undefined, which ends as 401 like an
    // invalid one. The region is compared for the chart set alone. When this method returns false
    // the refusal has been sent, so callers must simply return.
    const [, token] = /^Bearer (.+)$/i.exec(req.headers.authorization ?? '') ?? [];
    const grant = token ? this.tokens.open(token) : null;
    if (!grant) {
      res.setHeader('www-authenticate', 'Bearer');
      refuse(res, 401, 'invalid_token', 'A valid tile token is needed.');
    } else if (set === CHART_SET.id && grant.region !== set) {
      refuse(res, 403, 'wrong_region', 'The token is for another region.');
    } else {
      return true;
    }
    return false;
  }
}

/**
 * The picture goes out as it is, because send expects gzipped bytes.
 */
const sprite: Route = ([form], req, res) => {
  if (form === 'json') return send(req, res, 'application/json', gzipSync(NO_SPRITES.json));
  res.setHeader('content-type', 'image/png').end(NO_SPRITES.png);
};

/**
 * The body must come gzipped: it is passed on as it is to clients that accept gzip and unpacked
 * for the rest. Vary keeps a cache from giving one form to a client that needs the other, and the
 * length is that of the form sent.
 */
function send(req: IncomingMessage, res: ServerResponse, type: string, gzipped: Uint8Array): void {
  const accepts = /\bgzip\b/.test(String(req.headers['accept-encoding'] ?? ''));
  const body = accepts ? gzipped : gunzipSync(gzipped);
  if (accepts) res.setHeader('content-encoding', 'gzip');
  res.setHeader('vary', 'accept-encoding');
  res.setHeader('content-type', type);
  res.setHeader('content-length', body.length);
  res.end(body);
}

/**
 * Ends the answer, so a caller must not write after it. Clients can go by the short error code,
 * while the message is for people.
 */
function refuse(res: ServerResponse, status: number, error: string, message: string): void {
  res.writeHead(status, { 'content-type': 'application/json' });
  res.end(JSON.stringify({ error, message }));
}

/**
 * Turns "Open%20Sans%20Italic" into "Open Sans Italic". A broken escape makes decodeURIComponent
 * throw; null turns that into a 404 instead of a 500.
 */
function decode(part: string): string | null {
  try {
    return decodeURIComponent(part);
  } catch {
    return null;
  }
}
