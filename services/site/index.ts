import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { createGzip } from 'node:zlib';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
  '.xml': 'application/xml; charset=utf-8',
};

const COMPRESSED = /^(text|application\/(json|xml|manifest)|image\/svg)/;

/** The web site as a static host serves it: its files, and the client's page for every route. */
export async function startSite(options: {
  port: number;
  folder: string;
}): Promise<RunningService> {
  const server = createServer((request, response) => {
    answer(options.folder, request, response).catch(() => {
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  return listen(server, options.port);
}

async function answer(folder: string, request: IncomingMessage, response: ServerResponse) {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405, { allow: 'GET, HEAD' }).end();
    return;
  }
  const path = pathOf(request.url ?? '/');
  const wanted = path === null ? null : await findFile(folder, path);
  const isRoute = path !== null && extname(path) === '';
  const file = wanted ?? (isRoute ? join(folder, 'index.html') : null);
  if (!file) {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end('not found');
    return;
  }
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const zipped = COMPRESSED.test(type) && /\bgzip\b/.test(`${request.headers['accept-encoding']}`);
  response.writeHead(200, {
    'content-type': type,
    'x-content-type-options': 'nosniff',
    // Names under /assets/ carry a hash of their content.
    'cache-control': path?.startsWith('/assets/')
      ? 'public, max-age=31536000, immutable'
      : 'no-cache',
    vary: 'accept-encoding',
    ...(zipped ? { 'content-encoding': 'gzip' } : {}),
  });
  if (request.method === 'HEAD') {
    response.end();
    return;
  }
  const bytes = createReadStream(file);
  bytes.on('error', () => response.destroy());
  (zipped ? bytes.pipe(createGzip()) : bytes).pipe(response);
}

function pathOf(url: string): string | null {
  try {
    const path = normalize(decodeURIComponent(new URL(url, 'http://site').pathname));
    return path.includes('\0') || path.split(sep).includes('..') ? null : path;
  } catch {
    return null;
  }
}

async function findFile(folder: string, path: string): Promise<string | null> {
  for (const candidate of [join(folder, path), join(folder, path, 'index.html')]) {
    const found = await stat(candidate).catch(() => null);
    if (found?.isFile()) return candidate;
  }
  return null;
}
