/*
 * Starts the backend's one HTTP server and leads requests to the part that answers them.
 * startBackend takes the port first, with notYet answering 503, then opens the database, builds
 * the parts and puts serve in notYet's place. serve checks the host name, gives faults their turn,
 * picks a part by the path's prefix, checks the key and hands over a Call; send writes the Reply.
 * A Refusal thrown on the way is sent as its own reply. The same lives object goes to the accounts
 * and to the functions, and an order rewrites it in place while the service runs.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { answerFailure } from '../answer-failure.ts';
import type { ChartedFeature } from '../charts/charted-features.ts';
import type { OfflineGrant } from '../charts/offline/offline-desk.ts';
import { Faults } from '../faults.ts';
import { listen } from '../listen.ts';
import type { RunningService, ServiceOptions } from '../service.ts';
import type { TileTokens } from '../tile-tokens.ts';
import { Accounts, type TokenLives } from './accounts.ts';
import { Auth } from './auth.ts';
import { type Call, Refusal, type Reply } from './call.ts';
import { type ChartIndex, readChartIndex } from './charted/chart-index.ts';
import { Database, isDatabaseError, isUnfitValue } from './database.ts';
import { DevicePasses } from './device-passes.ts';
import { Mailbox } from './mail.ts';
import { Redirects } from './redirects.ts';
import { Rest } from './rest.ts';
import { type Backend, loadFunctions } from './server-function.ts';
import { Signer } from './signing.ts';
import { answerStorage } from './storage.ts';
import { loadTideStations } from './tide-stations.ts';

export { linksInNewestMail } from './mail.ts';
export { readAnonKey } from './signing.ts';

export interface BackendOptions extends ServiceOptions {
  siteOrigin: string;
  desktopOrigins: string[];
  /** Under which others reach it; this machine's own name and its port unless set. */
  publicUrl?: string;
  tileTokens: TileTokens;
  /** The current build tag of every tile set. */
  buildTags: () => Record<string, string>;
  /** What the charts hold; read at the first question about it. */
  chartedFeatures: () => AsyncIterable<ChartedFeature>;
  /** The offline service's own word for what an account may take along. */
  offlineToken: (grant: OfflineGrant) => string;
}

type Part = (call: Call) => Promise<Reply>;

const OWN_HOST = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i;
const LONGEST_BODY_BYTES = 20_000_000;
const LIVES: Readonly<TokenLives> = { sessionSeconds: 3600, tileSeconds: 900 };
/** The shortest time between two letters of a kind to the same person. */
const LETTER_PAUSE_SECONDS = 60;
/** Followed by a browser that cannot add a header. */
const KEYLESS = /^\/auth\/v1\/(authorize|callback|verify)$/;

/** The hosted backend, on this machine: accounts, tables, server functions, storage. */
export async function startBackend(
  options: BackendOptions,
): Promise<RunningService & { anonKey: string }> {
  const { dataDir, log, siteOrigin, desktopOrigins, tileTokens, buildTags } = options;
  const signer = Signer.fromFolder(dataDir);
  const functions = await loadFunctions();
  // A copy, because the token-life order writes into it and readLives still needs LIVES for its
  // defaults.
  const lives = { ...LIVES };
  const letters = { pauseSeconds: LETTER_PAUSE_SECONDS };
  const origins = new Set([siteOrigin, ...desktopOrigins]);
  const faults = new Faults({
    pageOrigins: [...origins],
    orders: {
      'token-life': (input) => Object.assign(lives, readLives(input)),
      'letter-pause': ({ seconds }) => {
        if (typeof seconds !== 'number') throw new RangeError('"seconds" must be a number');
        letters.pauseSeconds = seconds;
      },
      // What a console is for a hosted project's database.
      sql: async ({ text, values = [] }) => {
        if (typeof text !== 'string' || !Array.isArray(values)) {
          throw new RangeError('"text" must be a statement, "values" the list of its values');
        }
        // database is assigned further down; an order comes in through serve, which takes requests
        // only after that.
        const answer = await database
          .own((sql) => sql.query(text, values))
          .catch((error) => {
            throw isDatabaseError(error) ? new RangeError(error.message) : error;
          });
        return answer.rows;
      },
    },
  });

  // A taken port fails before the database is touched.
  const server = createServer(notYet);
  const { url: localUrl, close } = await listen(server, options.port);
  const url = options.publicUrl ?? localUrl;
  let database: Database;
  try {
    database = await Database.open(join(dataDir, 'backend', 'database'), log);
    await loadTideStations(database);
  } catch (error) {
    // Without this the port would stay taken by a server that answers nothing but 503.
    await close();
    throw error;
  }
  const accounts = new Accounts(database, signer, lives);
  let index: Promise<ChartIndex> | null = null;
  const charts = () => {
    // Questions that come in while the index is being read share one promise. A failed read clears
    // it, so the next question reads again instead of getting the old error.
    index ??= readChartIndex(options.chartedFeatures()).catch((error: unknown) => {
      index = null;
      throw error;
    });
    return index;
  };
  const devicePasses = DevicePasses.fromFolder(dataDir);
  const tokens = { tileTokens, devicePasses, buildTags, offlineToken: options.offlineToken };
  const backend: Backend = { database, accounts, lives, ...tokens, charts, log };
  const rest = new Rest(database, signer);
  const redirects = new Redirects(siteOrigin);
  const auth = new Auth(database, accounts, new Mailbox(dataDir, log), redirects, {
    url,
    siteOrigin,
    letters,
  });
  const parts: Readonly<Record<string, Part>> = {
    '/auth/v1/': (call) => auth.answer(call),
    '/rest/v1/': (call) => rest.answer(call),
    '/storage/v1/': (call) => answerStorage(call, backend),
    '/functions/v1/': async (call) => {
      // The rest of the path must be a whole key of functions: /functions/v1/poi-mirl looks up
      // "poi-mirl".
      const run = functions.get(call.path);
      if (run) return run(call, backend);
      throw new Refusal(404, { code: 'NOT_FOUND', message: 'Requested function was not found' });
    },
  };

  const serve = async (req: IncomingMessage, res: ServerResponse) => {
    // Any web site may give its own name this machine's address, and call us its own.
    const { host = '' } = req.headers;
    // The public host must match exactly, its port included. This runs before the page headers are
    // set, so a page can't read an answer under a wrong name.
    if (!OWN_HOST.test(host) && host !== new URL(url).host) {
      throw new Refusal(421, { message: 'This service answers under its own name only' });
    }
    // Set before the later checks, so that the site's pages can read their refusals too.
    allowPage(req, res, origins);
    if (await faults.handle(req, res)) return;
    // A preflight ends here, before the key is checked, because browsers send it without the
    // page's own headers.
    if (req.method === 'OPTIONS') return void res.writeHead(204).end();
    const { pathname, searchParams } = new URL(req.url ?? '/', url);
    // /rest/v1/stations gives the prefix "/rest/v1/" and the path "stations". A path without such
    // a start gives an empty prefix, which is no key of parts.
    const prefix = /^\/[a-z]+\/v1\//.exec(pathname)?.[0] ?? '';
    const part = Object.hasOwn(parts, prefix) ? parts[prefix] : undefined;
    if (!part) throw new Refusal(404, { message: 'no Route matched with those values' });
    const keyed = prefix === '/auth/v1/' || prefix === '/rest/v1/';
    // With no key at all this reads the text "null"; the outcome matters only for the keyed
    // prefixes.
    const key = signer.read(String(req.headers.apikey ?? searchParams.get('apikey')));
    if (keyed && !KEYLESS.test(pathname) && key.kind !== 'valid') {
      throw new Refusal(401, {
        message: 'Invalid API key',
        hint: 'Send the anon key as "apikey".',
      });
    }
    // Taken out so that the part doesn't meet the key among its own query values.
    searchParams.delete('apikey');
    const reply = await part({
      method: req.method ?? 'GET',
      path: decodePath(pathname.slice(prefix.length)),
      query: searchParams,
      headers: req.headers,
      body: await readBody(req),
    });
    send(res, reply);
  };
  // Both steps run in one turn, so no request finds the server without a listener.
  server.off('request', notYet).on('request', (req, res) => {
    serve(req, res).catch((error) => {
      if (error instanceof Refusal) return send(res, error.reply);
      // Once headers are out, a 400 can no longer be sent, so such an error goes on to
      // answerFailure.
      if (isUnfitValue(error) && !res.headersSent) {
        const body = { code: 'validation_failed', message: 'A value cannot be stored as it is' };
        return send(res, { status: 400, body });
      }
      answerFailure('Backend', req, res, error, log);
    });
  });

  return {
    url,
    anonKey: signer.anonKey,
    async close() {
      // The server goes before the database, which its requests still use.
      await close();
      await database.close();
    },
  };
}

function notYet(_req: IncomingMessage, res: ServerResponse): void {
  res.writeHead(503, { 'retry-after': '1' }).end();
}

/** Lets the site and the desktop's pages read the answer, and no other page. */
function allowPage(req: IncomingMessage, res: ServerResponse, origins: ReadonlySet<string>): void {
  // Set for every caller, as the answer differs by origin and a cache must not hand one page's
  // answer to another.
  res.setHeader('vary', 'origin');
  const { origin } = req.headers;
  if (!origin || !origins.has(origin)) return;
  res.setHeader('access-control-allow-origin', origin);
  res.setHeader('access-control-expose-headers', 'etag, retry-after, x-supabase-api-version');
  if (req.method !== 'OPTIONS') return;
  res.setHeader('access-control-allow-methods', 'GET, POST, PUT, PATCH, DELETE');
  res.setHeader(
    'access-control-allow-headers',
    req.headers['access-control-request-headers'] ?? 'authorization, apikey, content-type',
  );
  res.setHeader('access-control-max-age', '600');
}

async function readBody(req: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let bytes = 0;
  for await (const part of req as AsyncIterable<Buffer>) {
    bytes += part.length;
    // Counted while the parts come in, so that no more than the limit is kept in memory; a body of
    // exactly 20,000,000 bytes still passes.
    if (bytes > LONGEST_BODY_BYTES) {
      throw new Refusal(413, { code: 'too_large', message: 'The request is too large' });
    }
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/**
 * A broken escape such as "%zz" makes decodeURIComponent throw, which becomes a 400 here.
 */
function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    throw new Refusal(400, { message: 'The address is not readable' });
  }
}

function send(res: ServerResponse, reply: Reply): void {
  const { status, headers, body } = reply;
  // With this version the client library looks for its error code in "code".
  res.setHeader('x-supabase-api-version', '2024-01-01');
  for (const [name, value] of Object.entries(headers ?? {})) res.setHeader(name, value);
  res.statusCode = status;
  // Text and buffers go out as they are, with the content type from the reply's own headers;
  // anything else, null too, becomes JSON.
  if (body === undefined) res.end();
  else if (typeof body === 'string' || Buffer.isBuffer(body)) res.end(body);
  else {
    res.setHeader('content-type', 'application/json; charset=utf-8');
    res.end(JSON.stringify(body));
  }
}

function readLives(input: Record<string, unknown>): TokenLives {
  const read = (name: keyof TokenLives) => {
    // A name left out falls back to the default, not to the value in force: {tileSeconds: 5} also
    // sets sessions back to 3600.
    const seconds = input[name] ?? LIVES[name];
    if (typeof seconds === 'number' && Number.isInteger(seconds) && seconds > 0) return seconds;
    throw new RangeError(`"${name}" must be a whole number of seconds above 0`);
  };
  return { sessionSeconds: read('sessionSeconds'), tileSeconds: read('tileSeconds') };
}
