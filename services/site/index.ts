import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { basename, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { SITE_POLICY } from '../../src/node/page-policy.ts';
import { contentType, resolveAsset } from '../../src/node/served-files.ts';
import { answerFailure } from '../answer-failure.ts';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';
import { newestRelease, systemOfDownload } from '../updates/releases.ts';

export interface SiteOptions {
  port: number;
  folder: string;
  /** The one host that search engines may index. */
  productionHost?: string;
  /** The folder of the desktop application's releases, for the download buttons. */
  releases?: string;
}

const COMPRESSED = /^(text|application\/(json|xml|manifest)|image\/svg)/;

/** Programs ask for these. An answer is the file itself; a page in its place would be taken for it. */
const FOR_MACHINES = /^\/(\.well-known\/.*|(robots|llms)\.txt|(sitemap|feed)\.xml)$/;

/** The editor of notes can change the site's repository, so no script but the site's own runs there. */
const EDITOR = /^\/admin(\/|$)/;

/** The web site as a static host serves it: its files, its pages' kept texts, and one page for every other route. */
export async function startSite(options: SiteOptions): Promise<RunningService> {
  const server = createServer((request, response) => {
    answer(options, request, response).catch((error: unknown) =>
      answerFailure('Site', request, response, error),
    );
  });
  return listen(server, options.port);
}

async function answer(
  { folder, productionHost, releases }: SiteOptions,
  request: IncomingMessage,
  response: ServerResponse,
) {
  if (request.headers.host !== productionHost) {
    response.setHeader('x-robots-tag', 'noindex, nofollow');
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405, { allow: 'GET, HEAD' }).end();
    return;
  }
  const path = (request.url ?? '/').replace(/[?#].*/s, '');
  const system = releases && systemOfDownload(path);
  if (system) return answerDownload(join(releases, system), request, response);
  const file = findFile(folder, path);
  if (!file) {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end('not found');
    return;
  }
  // Apple's file has no ending.
  const isLinkFile = path.startsWith('/.well-known/') && extname(path) === '';
  const type = isLinkFile ? 'application/json' : contentType(file);
  const zipped = COMPRESSED.test(type) && /\bgzip\b/.test(`${request.headers['accept-encoding']}`);
  response.writeHead(200, {
    'content-type': type,
    'x-content-type-options': 'nosniff',
    // Names under /assets/ carry a hash of their content.
    'cache-control': path.startsWith('/assets/')
      ? 'public, max-age=31536000, immutable'
      : 'no-cache',
    vary: 'accept-encoding',
    'content-security-policy': EDITOR.test(path) ? "script-src 'self'" : SITE_POLICY,
    ...(zipped ? { 'content-encoding': 'gzip' } : {}),
  });
  if (request.method === 'HEAD') {
    response.end();
    return;
  }
  const bytes = createReadStream(file);
  bytes.on('error', (error) => {
    console.error(`Site: ${file} can't be read: ${error.message}`);
    response.destroy();
  });
  (zipped ? bytes.pipe(createGzip()) : bytes).pipe(response);
}

const NO_DOWNLOAD =
  'There is no DUDAriva for this system here yet. On a Linux machine, "npm run package" makes one.';

async function answerDownload(
  folder: string,
  { method }: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const newest = await newestRelease(folder);
  if (!newest) {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end(NO_DOWNLOAD);
    return;
  }
  const { file } = newest;
  const { size } = await stat(file);
  response.writeHead(200, {
    'content-type': 'application/octet-stream',
    'content-length': size,
    'content-disposition': `attachment; filename="${basename(file).replace(/["\\]/g, '_')}"`,
    'cache-control': 'no-cache',
  });
  if (method === 'HEAD') response.end();
  else await pipeline(createReadStream(file), response);
}

/** The file at a path, the page that was kept for it, or the one document that draws every page. */
function findFile(folder: string, path: string): string | null {
  const own = resolveAsset(folder, path);
  if (own || FOR_MACHINES.test(path)) return own;
  const kept = resolveAsset(folder, `${path}/index.html`);
  return kept ?? (extname(path) === '' ? join(folder, 'index.html') : null);
}
