import { createReadStream } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import { createGzip } from 'node:zlib';
import { contentType, resolveAsset } from '../../src/node/served-files.ts';
import { answerFailure } from '../answer-failure.ts';
import { listen } from '../listen.ts';
import type { RunningService } from '../service.ts';

const COMPRESSED = /^(text|application\/(json|xml|manifest)|image\/svg)/;

/** The web site as a static host serves it: its files, and the client's page for every route. */
export async function startSite(options: {
  port: number;
  folder: string;
}): Promise<RunningService> {
  const server = createServer((request, response) => {
    answer(options.folder, request, response).catch((error: unknown) =>
      answerFailure('Site', request, response, error),
    );
  });
  return listen(server, options.port);
}

async function answer(folder: string, request: IncomingMessage, response: ServerResponse) {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    response.writeHead(405, { allow: 'GET, HEAD' }).end();
    return;
  }
  const path = (request.url ?? '/').replace(/[?#].*/s, '');
  const file =
    resolveAsset(folder, path) ??
    resolveAsset(folder, `${path}/index.html`) ??
    (extname(path) === '' ? join(folder, 'index.html') : null);
  if (!file) {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end('not found');
    return;
  }
  const type = contentType(file);
  const zipped = COMPRESSED.test(type) && /\bgzip\b/.test(`${request.headers['accept-encoding']}`);
  response.writeHead(200, {
    'content-type': type,
    'x-content-type-options': 'nosniff',
    // Names under /assets/ carry a hash of their content.
    'cache-control': path.startsWith('/assets/')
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
  bytes.on('error', (error) => {
    console.error(`Site: ${file} can't be read: ${error.message}`);
    response.destroy();
  });
  (zipped ? bytes.pipe(createGzip()) : bytes).pipe(response);
}
