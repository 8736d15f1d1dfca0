import { createServer, type Server } from 'node:http';
import type { StateFile } from '../profile/state-file.ts';

const BIND_ADDRESS = '127.0.0.1';
const PRESENCE_PORT = 17_843;
const PRESENCE_PATH = '/presence';

/** In the profile folder while the user allows the site to ask. */
export const PRESENCE_MARKER = 'presence-allowed';

export type PresenceVerdict =
  | { kind: 'answer'; origin: string }
  | { kind: 'preflight'; origin: string }
  | { kind: 'deny'; why: string };

/** Any page and any program can ask; only the maker's own site is answered. */
export function decidePresenceRequest(
  request: { method?: string; url?: string; origin?: string },
  allowedOrigins: readonly string[],
): PresenceVerdict {
  const { method, url = '/', origin } = request;
  const deny = (why: string) => ({ kind: 'deny', why }) as const;
  if (!origin) return deny('no origin');
  if (!allowedOrigins.includes(origin)) return deny('another origin');
  const base = `http://${BIND_ADDRESS}`;
  if (!URL.canParse(url, base) || new URL(url, base).pathname !== PRESENCE_PATH)
    return deny('another path');
  if (method === 'OPTIONS') return { kind: 'preflight', origin };
  return method === 'GET' || method === 'HEAD'
    ? { kind: 'answer', origin }
    : deny('another method');
}

const answerHeaders = (origin: string) => ({
  'content-type': 'application/json; charset=utf-8',
  'access-control-allow-origin': origin,
  vary: 'Origin',
  'cache-control': 'no-store',
});

const preflightHeaders = (origin: string) => ({
  'access-control-allow-origin': origin,
  'access-control-allow-methods': 'GET, HEAD, OPTIONS',
  'access-control-allow-private-network': 'true',
  'access-control-max-age': '600',
  vary: 'Origin',
});

/** Answers the site's question whether the application runs; fails when the port is taken. */
function startPresenceServer(
  version: string,
  allowedOrigins: readonly string[],
  port: number,
): Promise<Server> {
  const server = createServer((request, response) => {
    const { method, url, headers } = request;
    const verdict = decidePresenceRequest({ method, url, origin: headers.origin }, allowedOrigins);
    if (verdict.kind === 'deny') response.writeHead(404).end();
    else if (verdict.kind === 'preflight')
      response.writeHead(204, preflightHeaders(verdict.origin)).end();
    else
      response
        .writeHead(200, answerHeaders(verdict.origin))
        .end(method === 'GET' ? JSON.stringify({ app: 'dudariva', version }) : undefined);
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject).listen(port, BIND_ADDRESS, () => resolve(server));
  });
}

/** Lets the site, open in a browser on this computer, see that the application runs: if the user allows it. */
export class Presence {
  /** The site that may ask, as the menu names it. */
  readonly siteHost: string | null;
  readonly #marker: StateFile;
  readonly #start: () => Promise<Server>;
  #allowed = false;
  #server: Server | null = null;
  /** Starts and stops follow each other in the order in which they were wanted. */
  #settled: Promise<void> = Promise.resolve();

  /** The public site's own origin comes first; a build without a site answers nobody. */
  constructor(
    marker: StateFile,
    version: string,
    origins: readonly string[],
    port = PRESENCE_PORT,
  ) {
    const [site] = origins;
    this.#marker = marker;
    this.siteHost = site === undefined ? null : new URL(site).host;
    this.#start = () => startPresenceServer(version, origins, port);
  }

  get allowed(): boolean {
    return this.#allowed;
  }

  /** Takes up the user's choice from an earlier launch. */
  async restore(): Promise<void> {
    this.#allowed = (await this.#marker.read()) !== null;
    await this.#sync();
  }

  async toggle(): Promise<void> {
    this.#allowed = !this.#allowed;
    try {
      await this.#marker.write(this.#allowed ? '1' : null);
    } catch {
      this.#allowed = false;
    }
    await this.#sync();
  }

  stop(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = null;
  }

  #sync(): Promise<void> {
    this.#settled = this.#settled.then(async () => {
      if (!this.#allowed) this.stop();
      // Another program may have the port; the site then sees no application.
      else this.#server ??= await this.#start().catch(() => null);
    });
    return this.#settled;
  }
}
